/*
 * Runs the competency pages in a browser against a demo site, with the real routes and module. The
 * first tests open pages and check the text that people see in them. The later ones skip the pages
 * and ask the delegates directly which profile entries and links they offer. Each test signs in
 * for itself, as a student or a teacher, because what is shown depends on who looks.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { PAGES_BESIDE_LISTS } from '@/components/split-view/routes';
import { CoreContentLinks } from '@/core/content-links/services/delegate';
import { CoreUserDelegate } from '@/core/user/services/user-delegate';
import { CoreUser } from '@/features/user';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { COMPETENCY_ROUTES } from './competency-routes';
import { AddonCompetencyModule } from './competency.module';

/**
 * Numbers from the demo site. The account "student" is user 3, so a profile with that number is
 * the student's own.
 */
const COURSE = 2;
const MAYA = 3;
const YUKI = 6;

describe('competencies', () => {
  // The same routes are given twice: as children of "home", where the tests open them, and as the
  // pages that can stand beside a list.
  setUpClient(
    withFeatures(AddonCompetencyModule),
    { provide: PAGES_BESIDE_LISTS, useValue: COMPETENCY_ROUTES },
    ...providePages([{ path: 'home', children: COMPETENCY_ROUTES }]),
  );

  it('of a learning plan open one beside the others, and what they refer to over both', async () => {
    // Wide enough for a list and a page side by side, which the clicks below depend on.
    await page.viewport(1024, 768);
    await signIn(demoSite());
    await openPages('/home/learning-plans');
    await page.getByText('Field assistant').click();
    await expect.element(page.getByText(/2 of 4 competencies achieved/)).toBeVisible();
    await page.getByRole('button', { name: /^Naming what lives here SEA-3/ }).click();
    await expect.element(page.getByText('Sixty species, by sight.')).toBeVisible();
    await expect.element(page.getByText('Waiting for review').last()).toBeVisible();

    // Clicked without going back first, so this works only while the list is still there beside
    // the open competency.
    await page.getByRole('button', { name: /^Counting in the field SEA-2/ }).click();
    await expect.element(page.getByText('Counted for three hours, in the rain.')).toBeVisible();

    await page.getByRole('button', { name: 'Naming what lives here - SEA-3' }).click();
    await page.getByRole('button', { name: 'Observing' }).click();
    await expect.element(page.getByText('Seeing what is there, not what one expects.')).toBeVisible();
  });

  it('of a course are those of the person who was asked for, without what is only for the teacher', async () => {
    await signIn(demoSite(), 'teacher');
    // The person is a matrix parameter, making the end of the path "2;userId=3".
    await openPages(`/home/course-competencies/${COURSE};userId=${MAYA}`);
    await expect.element(page.getByText('Maya Okafor')).toBeVisible();
    await expect.element(page.getByText('Not yet competent')).toBeVisible();
    // These look once and don't wait. They come after the visible texts, because on a page that is
    // still loading they would pass without proving anything.
    expect(document.body.textContent).not.toContain('Ratings given in this course');
    expect(document.body.textContent).not.toContain('Learning plans');
  });

  it('tell a teacher what most people have yet to reach', async () => {
    await signIn(demoSite(), 'teacher');
    await openPages(`/home/course-competencies/${COURSE}`);
    await expect
      .element(page.getByText('Ratings given in this course count in learning plans immediately.'))
      .toBeVisible();
    await expect.element(page.getByRole('button', { name: 'Counting in the field - SEA-2' })).toBeVisible();
    await expect.element(page.getByText(/Attach evidence/).first()).toBeVisible();
  });

  it.each([
    { who: 'their owner', username: 'student', userId: MAYA, entries: ['competencies', 'userplans'] },
    { who: 'a teacher', username: 'teacher', userId: YUKI, entries: ['competencies', 'userplans'] },
    { who: 'others who learn', username: 'student', userId: YUKI, entries: [] },
  ])('stand on profiles for $who: $entries', async ({ username, userId, entries }) => {
    await signIn(demoSite(), username);
    const user = (await CoreUser.instance.findUser(userId))!;
    // Asks for the profile as seen within the course and outside any course, as the entries can
    // differ.
    const offered = [COURSE, undefined].map(
      (courseId) =>
        new Promise<string[]>((resolve) =>
          TestBed.inject(CoreUserDelegate)
            .observeProfileHandlers(user, courseId)
            .subscribe(({ handlers, loaded }) => loaded && resolve(handlers.map(({ title }) => title))),
        ),
    );
    // The site's plugins may have added theirs.
    const own = (await Promise.all(offered)).flat().filter((title) => title.startsWith('addon.competency.'));
    expect(own).toEqual(entries.map((entry) => `addon.competency.${entry}`));
  });

  it.each([
    ['plans.php?userid=3', 'AddonCompetencyPlanListPage', { userId: '3' }],
    ['plan.php?id=1', 'AddonCompetencyPlanPage', { planId: '1' }],
    ['coursecompetencies.php?courseid=2', 'AddonCompetencyCourseCompetenciesPage', { courseId: '2' }],
    [
      'user_competency_in_plan.php?userid=3&competencyid=5&planid=1',
      'AddonCompetencyCompetencyPage',
      { userId: '3', competencyId: '5', planId: '1' },
    ],
  ])('open from %s', async (address, name, params) => {
    const demo = demoSite();
    await signIn(demo);
    const push = vi.fn();
    // Takes the first action alone, the one this test is about.
    const [link] = await CoreContentLinks.instance.getActionsFor(`${demo.url}/admin/tool/lp/${address}`);
    await link.action(undefined, { push });
    // Further parameters are allowed. The expected numbers are strings, as they are taken from the
    // query of the link.
    expect(push).toHaveBeenCalledWith(name, expect.objectContaining(params));
  });
});
