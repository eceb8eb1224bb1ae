/*
 * Tests the page activity in a real browser against a demo site, from opening it by its number to
 * reading it without a network. Each test starts a site, signs in and then opens the same page of
 * the same course. Faults, missing functions and changed files are set on the demo site, and the
 * results are checked on the screen or in what the site was asked.
 */
import { page } from 'vitest/browser';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { CoreCourseViews, moduleViewsOutbox } from '@/core/courses/services/module-views';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { indexScreen } from './handlers';
import { AddonModPageModule } from './page.module';
import { AddonModPage } from './services/page';

const COURSE = 20;
const DAY_AT_THE_STATION = 2010;

describe('a page', () => {
  // The route hangs below `home`, which is why the tests open `/home/page/2010`.
  setUpClient(
    withFeatures(AddonModPageModule),
    ...providePages([{ path: 'home', children: [moduleRoute('page/:cmId', indexScreen)] }]),
  );

  // The settings are made before signing in, so that the session begins with them already in
  // force.
  async function start(settings = {}): Promise<DemoSite> {
    const demo = demoSite();
    await demo.control({ settings });
    await signIn(demo);
    return demo;
  }

  it('opens by its number alone, and is done once it was seen', async () => {
    await start();
    // Asks for the sections anew each time, because the completion state changes at the site and
    // not on the screen. A module that isn't found counts as not done.
    const isDone = async (): Promise<boolean> => {
      const modules = (await CoreCourse.instance.getSections(COURSE)).flatMap((section) => section.modules);
      return modules.find(({ id }) => id === DAY_AT_THE_STATION)?.completiondata?.state === 1;
    };
    // Shows that the page wasn't done beforehand; otherwise the last check would prove nothing.
    expect(await isDone()).toBe(false);

    await openPages(`/home/page/${DAY_AT_THE_STATION}`);
    await expect.element(page.getByRole('heading', { name: 'Morning' })).toBeVisible();
    await expect.element(page.getByText('A day at the field station')).toBeVisible();
    await expect.element(page.getByText('From the first boat to the last cup of tea.')).toBeVisible();
    // The visit is reported apart from the display, so the state may follow a little after the
    // text is visible.
    await eventually(async () => expect(await isDone()).toBe(true));
  });

  it('opens with its pictures also on sites that have its text only as a file, and follows its changes', async () => {
    // Without this function the text has to come from the `index.html` among the module's
    // contents.
    const demo = await start({ withoutFunctions: ['mod_page_get_pages_by_courses'] });
    const module = await CoreCourse.instance.getModule(DAY_AT_THE_STATION, COURSE);
    await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE);
    await openPages(`/home/page/${DAY_AT_THE_STATION}`);
    await expect.element(page.getByRole('heading', { name: 'Morning' })).toBeVisible();
    await expect.element(page.getByText('From the first boat to the last cup of tea.')).toBeVisible();
    const picture = page.getByRole('img', { name: 'The field station' });
    // An image element is there even when its file can't be loaded; a natural width above 0 shows
    // that the picture really arrived.
    await eventually(() => expect((picture.element() as HTMLImageElement).naturalWidth).toBeGreaterThan(0));

    // The folder is 20000 plus the module's id, here 22010, so this changes the file behind the
    // very page that is open.
    await demo.control({ changeFile: `/${20_000 + DAY_AT_THE_STATION}/mod_page/content/0/index.html` });
    await page.getByRole('button', { name: 'More options' }).click();
    await page.getByRole('button', { name: 'Refresh' }).click();
    // The old heading has to go after the refresh, although the page had been downloaded before.
    await expect.element(page.getByText('Morning', { exact: true })).not.toBeInTheDocument();
  });

  it('shows at once what the device knows, while a slow site is asked', async () => {
    const demo = await start();
    // Fills the cache. The next line makes that answer outdated but leaves it in place, so there
    // is something to show.
    await AddonModPage.instance.getPage(COURSE, DAY_AT_THE_STATION);
    await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
    // The site holds its answer back for 60 seconds, so a heading that appears promptly can only
    // come from the device.
    await demo.control({ faults: [{ kind: 'slow', delay: 60_000, function: 'mod_page_get_pages_by_courses' }] });
    await openPages(`/home/page/${DAY_AT_THE_STATION}`);
    await expect.element(page.getByRole('heading', { name: 'Morning' })).toBeVisible();
  });

  it('is there without a network once it was downloaded, with its pictures, and the site hears of the visit later', async () => {
    const demo = await start();
    await CoreCourses.instance.getUserCourses();
    const sections = await CoreCourse.instance.getSections(COURSE);
    const module = sections.flatMap(({ modules }) => modules).find(({ id }) => id === DAY_AT_THE_STATION)!;
    await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE);
    // The site refuses requests and the app is told that it is offline, so whatever appears below
    // was kept on the device.
    await demo.control({ faults: [{ kind: 'refuse', times: 1000 }] });
    CoreApp.instance.setForceOffline(true);

    await openPages(`/home/page/${DAY_AT_THE_STATION}`);
    await expect.element(page.getByRole('heading', { name: 'Morning' })).toBeVisible();
    const picture = page.getByRole('img', { name: 'The field station' });
    await eventually(() => expect((picture.element() as HTMLImageElement).naturalWidth).toBeGreaterThan(0));

    // The visit waits in the outbox under its course. Checking this before the network returns
    // makes sure there is something to send.
    await eventually(async () => expect(await moduleViewsOutbox.has(COURSE)).toBe(true));
    // The list of requests is emptied too, so the name found below must come from the sync and not
    // from earlier.
    await demo.control({ clearFaults: true, clearRequests: true });
    CoreApp.instance.setForceOffline(false);
    await CoreCourseViews.instance.syncAll();
    const told = (await demo.requests()).flatMap(({ functions }) => functions.map(({ name }) => name));
    expect(told).toContain('mod_page_view_page');
  });
});
