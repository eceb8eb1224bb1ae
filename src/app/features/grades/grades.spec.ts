/*
 * Runs the gradebook in a browser against a demo site, with the real routes and handlers. The
 * tests cover the way from the courses to one item, the choice of another person, the links of the
 * site that lead to these screens, and what remains of those links when a feature is switched off.
 * Each test signs in before it opens pages or asks for link actions.
 */
import { page } from 'vitest/browser';
import { CoreUserModule } from '@/features/user/user.module';
import { CoreContentLinks } from '@/core/content-links/services/delegate';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { GRADES_ROUTES } from './grades-routes';
import { CoreGradesModule } from './grades.module';

const COURSE = 2;

describe('grades on screen', () => {
  setUpClient(
    withFeatures(CoreUserModule, CoreGradesModule),
    ...providePages([{ path: 'home', children: GRADES_ROUTES }]),
  );

  it('lead from the courses to a table, and from there to one item in the same pane', async () => {
    await page.viewport(1024, 768);
    await signIn(demoSite());
    await openPages('/home/grades');
    await page.getByText('Life between the tides').click();
    await page.getByRole('button', { name: 'Food webs' }).click();
    // The table below has the same words.
    await expect.element(page.getByRole('heading', { name: 'Feedback' })).toBeVisible();
    // Several elements may hold this sentence, and a locator that matches more than one is
    // refused, so the last is picked.
    await expect.element(page.getByText('Look again at question 4.').last()).toBeVisible();
    await expect.element(page.getByText('Log book of the Petrel')).toBeVisible();
  });

  it('are those of the person who was asked for, and their items too', async () => {
    await signIn(demoSite(), 'teacher');
    const omar = 7;
    // The person travels as a matrix parameter of the path. The item opened next must carry it on,
    // or it would show the grades of the signed-in teacher.
    await openPages(`/home/grade-table/${COURSE};userId=${omar}`);
    await expect.element(page.getByRole('row', { name: 'Food webs 95.00' })).toBeVisible();
    await page.getByRole('button', { name: 'Food webs' }).click();
    await expect.element(page.getByRole('heading', { name: 'Percentage' })).toBeVisible();
    await expect.element(page.getByText('95.00 %').last()).toBeVisible();
  });

  it('open from links of the site', async () => {
    const demo = demoSite();
    await signIn(demo);
    // Stands in for the navigator, so the test sees which page a link asks for without opening it.
    const push = vi.fn();
    const follow = async (path: string) => {
      const [action] = await CoreContentLinks.instance.getActionsFor(demo.url + path);
      await action.action(undefined, { push });
    };
    await follow(`/grade/report/user/index.php?id=${COURSE}`);
    await follow('/grade/report/overview/index.php');
    // The course is a string because it comes from the query of the link. No `userid` was in it,
    // so the page is left to fall back to the signed-in user.
    expect(push.mock.calls).toEqual([
      ['CoreGradesCoursePage', { courseId: `${COURSE}`, userId: undefined }],
      ['CoreGradesCoursesPage'],
    ]);
  });

  // Each pair gives the expected state of the course report first, then of the overview. With the
  // menu entry off, only the course report still opens: `[true, false]`.
  it.each([
    ['CoreMainMenuDelegate_CoreGrades', [true, false]],
    ['CoreCourseOptionsDelegate_CoreGrades', [false, true]],
  ])('are reached by links as by their entries when %s is switched off', async (tool_mobile_disabledfeatures, open) => {
    const demo = demoSite();
    // Set before signing in, so that the session starts with the feature already switched off.
    await demo.control({ settings: { config: { tool_mobile_disabledfeatures } } });
    await signIn(demo);
    const paths = [`/grade/report/user/index.php?id=${COURSE}`, '/grade/report/overview/index.php'];
    const actions = await Promise.all(paths.map((path) => CoreContentLinks.instance.getActionsFor(demo.url + path)));
    // A link that is switched off shows as an empty list of actions.
    expect(actions.map(({ length }) => length > 0)).toEqual(open);
  });
});
