/*
 * Runs the profile and participants pages in a browser against a demo site, through the real
 * routes and the user module. Each test signs in first, opens a page by its path and then checks
 * what is visible. Failures of the site are ordered from the demo site by function name, and
 * changes from outside are made by events or by direct requests. Waiting is left to the retrying
 * expectations, since pages load their data and entries one after the other.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { CoreUserDelegate, CoreUserProfileHandlerData } from '@/core/user/services/user-delegate';
import { CoreUserProvider } from '@/features/user';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPage, openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { CoreUserProfilePage } from './pages/profile/profile';
import { USER_ROUTES } from './user-routes';
import { CoreUserModule } from './user.module';

/**
 * The tests rely on the demo data behind these ids: the teacher has that role in the first course,
 * and the archivist isn't enrolled in the open one at the start.
 */
const COURSE = 2;
const TEACHER = 4;
const ARCHIVIST = 35;
const OPEN_COURSE = 8;

describe('people on screen', () => {
  setUpClient(withFeatures(CoreUserModule), ...providePages([{ path: 'home', children: USER_ROUTES }]));

  async function start(username?: string): Promise<DemoSite> {
    const demo = demoSite();
    await signIn(demo, username);
    return demo;
  }

  // The method is protected, hence the cast. The stub has only `complete`, the one member of the
  // refresher that the page calls.
  const refresh = (shown: object) =>
    (shown as { refreshUser(event: unknown): Promise<void> }).refreshUser({ target: { complete: () => undefined } });

  it('have what features offer about them, which may change while it is shown', async () => {
    await start();
    const data: CoreUserProfileHandlerData = { title: 'core.settings.about', action: vi.fn() };
    const handler = { name: 'Test', group: 'action', isEnabled: () => true, getDisplayData: () => data } as const;
    const delegate = TestBed.inject(CoreUserDelegate);
    // Applies to one person in one course and compares strictly, so the button also proves that
    // both ids arrive as numbers.
    delegate.registerHandler({ ...handler, appliesTo: ({ id }, courseId) => id === TEACHER && courseId === COURSE });
    // A handler that rejects must not keep the working one from being shown.
    delegate.registerHandler({ ...handler, name: 'Broken', appliesTo: () => Promise.reject(new Error()) });

    await openPages(`/home/user/${TEACHER};courseId=${COURSE}`);
    await expect.element(page.getByText('Roles: Teacher')).toBeVisible();
    const button = page.getByRole('button', { name: 'About' });
    await button.click();
    expect(data.action).toHaveBeenCalledWith(expect.anything(), expect.objectContaining({ id: TEACHER }), COURSE);

    // Changes the very object that `getDisplayData` returned. Nothing is refreshed, so the button
    // has to go by the page's live subscription.
    data.hidden = true;
    await expect.element(button).not.toBeInTheDocument();
  });

  it('are seen from the site where the course is its home page', async () => {
    await start();
    // Its answer doesn't matter here, only the arguments it is called with.
    const appliesTo = vi.fn(() => false);
    const handler = { name: 'Test', group: 'action', isEnabled: () => true, appliesTo } as const;
    TestBed.inject(CoreUserDelegate).registerHandler({
      ...handler,
      getDisplayData: () => ({ title: '', action: vi.fn() }),
    });
    await openPages(`/home/user/${TEACHER};courseId=${CoreSites.instance.getCurrentSiteHomeId()}`);
    await expect.element(page.getByRole('heading', { name: 'Daniel Weiss', level: 2 })).toBeVisible();
    // The entries are asked for after the profile is there, so the call may come later than the
    // heading. The course has to arrive as undefined, not as the id of the home page.
    await eventually(() => expect(appliesTo).toHaveBeenCalledWith(expect.anything(), undefined));
  });

  it('who left the course are there again after a refresh, when they have come back', async () => {
    const demo = await start('admin');
    const pages = await openPages(`/home/user/${ARCHIVIST};courseId=${OPEN_COURSE}`);
    await expect.element(page.getByText("This person isn't enrolled in the course.")).toBeVisible();
    // The page instance is needed to call its refresh directly, without a pull gesture.
    const shown = openPage<CoreUserProfilePage>(pages);

    // The person enrols with their own token, past the client. The open page learns of it only
    // through the refresh that follows.
    const { token } = await demo.signIn('archivist');
    const body = new URLSearchParams({
      wstoken: token,
      wsfunction: 'enrol_self_enrol_user',
      courseid: `${OPEN_COURSE}`,
    });
    await fetch(`${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json`, { method: 'POST', body });
    await refresh(shown);
    await expect.element(page.getByRole('heading', { name: 'Edda Lind', level: 2 })).toBeVisible();
  });

  it('keep the roles of their course when their details are read again for another one', async () => {
    await start();
    await openPages(`/home/user/${TEACHER};courseId=${COURSE}`);
    await expect.element(page.getByText('Roles: Teacher')).toBeVisible();

    // Sends what the details page sends after its refresh, with a course of choice. The page takes
    // the user over only if that course is its own.
    const tell = (courseId: number, fullname: string) =>
      CoreEvents.trigger(
        CoreUserProvider.PROFILE_REFRESHED,
        { userId: TEACHER, courseId, user: { id: TEACHER, fullname, address: 'Pier 3', city: 'Bristol' } },
        CoreSites.instance.getCurrentSiteId(),
      );
    tell(20, 'Wrong');
    tell(COURSE, 'Daniel W.');
    await expect.element(page.getByRole('heading', { name: 'Daniel W.', level: 2 })).toBeVisible();
    // The address and the city come from the event alone and are joined by a comma.
    await expect.element(page.getByText('Pier 3, Bristol', { exact: true })).toBeVisible();
  });

  it('of a course are never "nobody" because the site failed, and a failed search leaves them there', async () => {
    const demo = await start();
    // The fault hits one call, so the first read fails and "Try again" succeeds.
    await demo.control({ faults: [{ kind: 'error', function: 'core_enrol_get_enrolled_users' }] });
    await openPages(`/home/participants/${COURSE}`);
    // The error itself has to be seen, as an empty list would wrongly say that the course has
    // nobody.
    await expect.element(page.getByText('This fault was asked for')).toBeVisible();
    await page.getByRole('button', { name: 'Try again' }).click();
    await expect.element(page.getByText('Sam Li')).toBeVisible();

    await demo.control({ faults: [{ kind: 'error', function: 'core_enrol_search_users' }] });
    await page.getByRole('button', { name: 'Search' }).click();
    await expect.element(page.getByRole('searchbox')).toHaveFocus();
    await page.getByRole('searchbox').fill('weis');
    await page.getByRole('search').getByRole('button', { name: 'Search' }).click();
    // This failure comes as a dialog over the list. Once it is closed, the participants from
    // before are still there.
    await page.getByRole('button', { name: 'OK' }).click();
    await expect.element(page.getByText('Sam Li')).toBeVisible();
  });

  it('are found among the participants, also after a refresh, and open beside them', async () => {
    // Wide enough for the split view to show the list and a profile side by side.
    await page.viewport(1024, 768);
    const demo = await start();
    await openPages(`/home/participants/${COURSE}`);
    await expect.element(page.getByText('Sam Li')).toBeVisible();
    // This person comes with a later batch, so their absence shows that the list isn't read in one
    // go.
    await expect.element(page.getByText('由紀 田中')).not.toBeInTheDocument();
    await eventually(async () => {
      // The list may not listen yet when it is scrolled for the first time.
      document.querySelector('core-user-participants ion-item')!.scrollIntoView();
      // Waits for a frame between the two positions, so that each attempt really scrolls and the
      // list can notice it.
      await new Promise(requestAnimationFrame);
      document.querySelector('core-user-participants core-infinite-loading')!.scrollIntoView();
      expect(page.getByText('由紀 田中').query()).not.toBeNull();
    });
    await expect.element(page.getByText('由紀 田中')).toBeVisible();

    await page.getByRole('button', { name: 'Search' }).click();
    // The field takes the focus by itself, and then shows what was searched before.
    await expect.element(page.getByRole('searchbox')).toHaveFocus();
    await page.getByRole('searchbox').fill('weis');
    await page.getByRole('search').getByRole('button', { name: 'Search' }).click();
    await expect.element(page.getByText('Sam Li')).not.toBeInTheDocument();

    const found = page.getByTitle('Daniel Weiss');
    await found.click();
    await expect.element(page.getByText('Roles: Teacher')).toBeVisible();
    // The profile opened beside the list, so the row is still there and marked as the selected
    // one.
    await expect.element(found).toHaveClass('core-split-item-selected');

    await demo.control({ faults: [{ kind: 'error', function: 'core_enrol_search_users' }] });
    await page.getByRole('searchbox').fill('nobody');
    await page.getByRole('search').getByRole('button', { name: 'Search' }).click();
    await expect.element(page.getByText('This fault was asked for')).toBeVisible();
    // Results of the former search must not remain under a new word, even though the new search
    // failed.
    await expect.element(found).not.toBeInTheDocument();
    // The same word again: the fault is used up, and the site now answers that nobody matches.
    // Error and empty result have to look different.
    await page.getByRole('search').getByRole('button', { name: 'Search' }).click();
    await expect.element(page.getByText('No results')).toBeVisible();
    // Leaves the search and brings back the full list, which the searches in between must not have
    // lost.
    await page.getByRole('button', { name: 'Clear search' }).click();
    await expect.element(page.getByText('Sam Li')).toBeVisible();
  });
});
