/*
 * Runs the plugin feature in a browser against a demo site whose plugins bring activities, pages,
 * course formats and question types. Most tests first sign in through `start`, then open a route
 * or call a service, and wait for the screen to settle. `demo.control` steers the site: it changes
 * settings before the sign-in, or makes requests slow, refused or unanswered. Where content has to
 * come from the device, the order counts: download first, then cut the network, then open the
 * page.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import type { CoreSite } from '@/classes/site';
import type { CoreBlockHandler } from '@/core/block/services/block-delegate';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseSectionPage } from '@/core/courses/pages/section/section';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { initCoreCourseDB } from '@/core/courses/services/course-status';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreCourseModules } from '@/core/courses/services/module-delegate';
import type { CoreCourseOptionsHandler } from '@/core/courses/services/options-delegate';
import type { CoreCourseRecord } from '@/core/courses/services/records';
import type { CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { leaveGuard } from '@/guards/leave';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreApp, CoreInit, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPage, openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { CoreSitePluginsModuleIndexComponent } from './components/module-index/module-index';
import { CoreSitePluginsPluginContentComponent } from './components/plugin-content/plugin-content';
import { makeHandler } from './handlers/make-handler';
import { CoreSitePluginsPluginPage } from './pages/plugin/plugin';
import { getPermission } from './services/permission';
import { CoreSitePlugins } from './services/site-plugins';
import { CoreSitePluginsModule } from './siteplugins.module';

const COURSE = 20;
/**
 * The id of the activity in course 20 that the plugin `mod_boat` serves. Tests find it in the
 * sections and put it in the route, so `/home/siteplugin/2220` opens it.
 */
const BOOKING = 2220;
const LOG_BOOK = 14;
const FLEET = '/home/siteplugin/local_boat/fleet';

/**
 * Two contents of different plugins on one screen, so that a single answer to the question about
 * permission has to serve both of them.
 */
@Component({
  selector: 'app-two-parts',
  imports: [CoreSitePluginsPluginContentComponent],
  template: `
    <core-site-plugins-plugin-content component="local_boat" method="fleet" />
    <core-site-plugins-plugin-content component="block_boat" method="today" />
  `,
})
class TwoPartsComponent {}

describe('plugins of a site', () => {
  // Both plugin routes begin with `siteplugin` and differ in length: `/home/siteplugin/2220` has
  // one part after it and opens an activity, `/home/siteplugin/local_boat/fleet` has two and opens
  // a plugin's page. The guard stands on the parent, so it also covers the pages below `home`.
  setUpClient(
    withFeatures(CoreSitePluginsModule),
    ...providePages([
      {
        path: 'home',
        canActivateChild: [leaveGuard],
        children: [
          {
            path: '',
            pathMatch: 'full',
            loadComponent: () => import('@/core/mainmenu/pages/home/home').then((m) => m.CoreHomePage),
          },
          { path: 'siteplugin/:component/:method', component: CoreSitePluginsPluginPage },
          { path: 'course/:courseId', component: CoreCourseSectionPage },
          moduleRoute('siteplugin/:cmId', async () => CoreSitePluginsModuleIndexComponent),
        ],
      },
    ]),
  );

  // The settings reach the site before the sign-in, so what the app asks for while signing in is
  // already answered with them. Calling this twice in a test moves on to another account, which
  // some tests use on purpose.
  async function start(settings: object = {}): Promise<DemoSite> {
    const demo = demoSite();
    await demo.control({ settings });
    await signIn(demo);
    return demo;
  }

  it('bring types of activities, which open without a network once they were downloaded', async () => {
    const demo = await start();
    await CoreCourses.instance.getUserCourses();
    const sections = await CoreCourseHelper.instance.getSectionsToShow(COURSE);
    const module = sections.flatMap(({ modules }) => modules).find(({ id }) => id === BOOKING)!;
    // The class comes from the plugin's handler. Checking it here makes sure that the download
    // below goes through the plugin and not through a fallback for unknown types.
    expect(module.handlerData?.class).toBe('addon-mod-boat');
    await CoreCourseModulePrefetch.instance.downloadModule(module, COURSE);
    // From here on requests are refused, and the app is told that it is offline. This has to come
    // after the download; what the page then shows can only come from the device.
    await demo.control({ faults: [{ kind: 'refuse', times: 1000 }] });
    CoreApp.instance.setForceOffline(true);

    const fixture = await openPages(`/home/siteplugin/${BOOKING}`);
    await expect.element(page.getByText('Petrel: 3 of 6 seats taken')).toBeVisible();

    // The plugin leaves out the size, and its script the download.
    const screen = fixture.debugElement.query(
      ({ componentInstance }) => componentInstance instanceof CoreSitePluginsModuleIndexComponent,
    ).componentInstance as CoreSitePluginsModuleIndexComponent;
    await eventually(() => expect(screen.prefetchStatusIcon()).toBe('cloud-done'));
    // In this order: refreshing is offered, downloading and removing files are not, although the
    // icon already tells that the activity is on the device.
    expect([screen.canRefresh(), screen.canPrefetch(), screen.canRemoveFiles()]).toEqual([true, false, false]);
  });

  it('do not hide a course while one of them is stuck, and have their place in it later', async () => {
    const demo = demoSite();
    // The plugin's content comes 9 seconds late. The row has to be visible within 8 seconds and
    // still lack the plugin's class, so the course did not wait; the class must then follow on the
    // same row without opening the page again.
    await demo.control({ faults: [{ kind: 'slow', function: 'tool_mobile_get_content', delay: 9000 }] });
    await signIn(demo);
    await openPages(`/home/course/${COURSE};sectionNumber=4`);
    const row = page.getByTitle('Book a boat');
    await expect.element(row, { timeout: 8000 }).toBeVisible();
    await expect.element(row).not.toHaveClass('addon-mod-boat');
    await expect.element(row, { timeout: 10_000 }).toHaveClass('addon-mod-boat');
  });

  it('do not take along what is asked in the same moment when one of them breaks', async () => {
    const demo = await start();
    // A count of 0 does not turn the fault off: the request for the plugin's content is expected
    // to fail.
    await demo.control({ faults: [{ kind: 'refuse', function: 'tool_mobile_get_content', times: 0 }] });
    // Not awaited here, so that the request for the courses starts in the same moment.
    const broken = CoreSitePlugins.instance.getContent('local_boat', 'fleet', { day: 1 });
    // Without this the courses could come from the cache, and their success would say nothing
    // about the request.
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork };
    // `allSettled` waits for both and keeps both results. `Promise.all` would reject with the
    // first failure and hide what became of the courses.
    const [answer, courses] = await Promise.allSettled([broken, CoreCourses.instance.getUserCourses(options)]);
    expect([answer.status, courses.status]).toEqual(['rejected', 'fulfilled']);
  });

  it('bring activities that are done when they were opened', async () => {
    await start();
    // Reads the sections anew on each call. An activity that is missing or has no completion data
    // counts as not done, so it is the later `true` that proves something.
    const isDone = async () => {
      const modules = (await CoreCourse.instance.getSections(COURSE)).flatMap((section) => section.modules);
      return modules.find(({ id }) => id === BOOKING)?.completiondata?.state === 1;
    };
    expect(await isDone()).toBe(false);
    await openPages(`/home/siteplugin/${BOOKING}`);
    await expect.element(page.getByText(/Petrel: \d of 6 seats taken/)).toBeVisible();
    // Opening the page tells the site that the activity was viewed, and this may end after the
    // text is visible, hence the polling.
    await eventually(async () => expect(await isDone()).toBe(true));
  });

  it('bring the look of courses, which open without a network once they were downloaded', async () => {
    initCoreCourseDB();
    const demo = await start();
    await CoreCourseHelper.instance.downloadCourse(LOG_BOOK);
    await demo.control({ faults: [{ kind: 'refuse', times: 1000 }] });
    CoreApp.instance.setForceOffline(true);
    await openPages(`/home/course/${LOG_BOOK}`);
    await expect.element(page.getByRole('link', { name: 'To the island' })).toBeVisible();
  });

  it('are there as soon as the site can tell, and from then on at once', async () => {
    // Asks again on each call whether there is a handler for the type `boat`, since handlers come
    // and go with the account.
    const isKnown = async (): Promise<boolean> => !!(await CoreCourseModules.instance.findHandler('boat'));
    const list = 'tool_mobile_get_plugins_supporting_mobile';
    const demo = demoSite();
    // The list of plugins is refused three times, so the sign-in goes through without them. Once
    // the faults are cleared, the `online` event has to be enough to fetch the list, without a new
    // sign-in.
    await demo.control({ faults: [{ kind: 'refuse', function: list, times: 3 }] });
    await signIn(demo);
    expect(await isKnown()).toBe(false);
    await demo.control({ clearFaults: true });
    window.dispatchEvent(new Event('online'));
    await eventually(async () => expect(await isKnown()).toBe(true));

    // Now the site gives no answer at all. After another `LOGIN` event the type has to be known
    // without waiting for the list.
    await demo.control({ faults: [{ kind: 'silence', times: 0 }] });
    const site = CoreSites.instance.getCurrentSite()!;
    CoreEvents.trigger(CoreEvents.LOGIN, {}, site.getId());
    await eventually(async () => expect(await isKnown()).toBe(true));
  });

  it.each([
    { settings: { sitePlugins: false }, why: 'the site has none' },
    {
      settings: { config: { tool_mobile_disabledfeatures: 'sitePlugin_mod_boat_mod_boat' } },
      why: 'it is switched off',
    },
  ])('leave no trace when $why', async ({ settings }) => {
    const isKnown = async (): Promise<boolean> => !!(await CoreCourseModules.instance.findHandler('boat'));
    await start();
    // The first account must know the type before the second one signs in. Otherwise the `false`
    // below could just mean that nothing had been loaded yet.
    await eventually(async () => expect(await isKnown()).toBe(true));
    await start(settings);
    await eventually(async () => expect(await isKnown()).toBe(false));
    // The course itself has to stay readable when the plugin for one of its activities is absent.
    const sections = await CoreCourse.instance.getSections(COURSE);
    expect(sections.length).toBeGreaterThan(0);
  });

  // The parameter arrives as text in the address. Without it pulling down works; both `0` and
  // `false` switch it off, so the text `false` must not count as true merely because it isn't
  // empty.
  it.each([
    ['', false],
    [';ptrEnabled=0', true],
    [';ptrEnabled=false', true],
    [';ptrEnabled=true', false],
  ])('say whether their pages can be pulled down (%s)', async (parameter, disabled) => {
    await start();
    await openPages(FLEET + parameter);
    await expect.element(page.getByRole('heading', { name: 'Our fleet' })).toBeVisible();
    // With no refresher on the page the value is `undefined`, which equals neither `true` nor
    // `false`, so a missing element fails in each of the four cases.
    await eventually(() => {
      const refresher = document.querySelector<HTMLIonRefresherElement>('page-core-site-plugins-plugin ion-refresher');
      expect(refresher?.disabled).toBe(disabled);
    });
  });

  it('have on all their screens what they have prepared at the start', async () => {
    await start();
    await openPages(FLEET);
    await expect.element(page.getByText('Petrel lies at the north pier.')).toBeVisible();
  });

  it('have their parts of other screens on the device, for a quiz without a network', async () => {
    await start();
    // They come once there is something to look at.
    CoreInit.instance.executeInitProcesses();
    // Reading from the cache alone fails until the content was stored in the background.
    // `eventually` repeats the call until it resolves, so no further expectation is needed.
    const options = { readingStrategy: ReadingStrategy.OnlyCache };
    await eventually(() => CoreSitePlugins.instance.getContent('qtype_boat', 'question', {}, options));
  });

  it('can keep their page open', async () => {
    await start();
    // Opened first so that there is a page to go back to.
    const fixture = await openPages('/home');
    await CoreNavigator.instance.push('CoreSitePluginsPluginPage', { component: 'local_boat', method: 'fleet' });
    await expect.element(page.getByRole('heading', { name: 'Our fleet' })).toBeVisible();
    const { content } = openPage<{ content: CoreSitePluginsPluginPage['content'] }>(fixture);
    // The live instance of the component made from the plugin's template. The test sets
    // `isCounting` on it just as the plugin's own script could.
    const fleet = content()?.compileComponent()?.componentInstance ?? {};

    fleet['isCounting'] = true;
    await CoreNavigator.instance.back();
    // The first step back was refused while `isCounting` was true, so the plugin's page is still
    // the open one. After it turns false, the same step leads away.
    expect(openPage(fixture)).toBeInstanceOf(CoreSitePluginsPluginPage);
    fleet['isCounting'] = false;
    await CoreNavigator.instance.back();
    await eventually(() => expect(openPage(fixture)).not.toBeInstanceOf(CoreSitePluginsPluginPage));
  });

  it('lead from one page to the next, though both have the same title', async () => {
    await start();
    await CoreCourseModules.instance.allHandlersKnown();
    const fixture = await openPages(FLEET);
    // Looks up the open page on each call, because every step of the loop puts another page in
    // front.
    const live = () => openPage<CoreSitePluginsPluginPage>(fixture).content()?.compileComponent()?.componentInstance;
    for (const boat of ['Petrel', 'Kittiwake']) {
      await eventually(() => expect(live()).toBeDefined());
      // Taken off its object and called alone, so it has to work without `this`.
      const { openContent } = live() as unknown as { openContent(title: string, args: object): void };
      // Both pages are called "A boat" and differ only in their arguments. Comparing the page
      // instances is what shows that Kittiwake opened a new page after Petrel.
      const before = openPage(fixture);
      openContent('A boat', { boat });
      await eventually(() => expect(openPage(fixture)).not.toBe(before));
    }
  });

  // The expected values stand for menu entry, course tab and block. The signed-in user passes
  // `users: [3]` and fails `users: [4]`. A restriction to course 2 leaves the menu entry, which
  // belongs to no course, but takes tab and block away from course 20.
  it.each([
    [{}, [true, true, true]],
    [{ users: [3] }, [true, true, true]],
    [{ users: [4] }, [false, false, false]],
    [{ courses: [COURSE] }, [true, true, true]],
    [{ courses: [2] }, [true, false, false]],
  ])('are there only for those whom they want: %j', async (restrict, expected) => {
    await start();
    // Makes a real handler from a minimal description and takes the first one. The cast to `never`
    // lets the description leave out the fields that do not matter here.
    const make = async <Handler>(delegate: string): Promise<Handler> => {
      const served = {
        delegate,
        name: 'a',
        component: 'local_a',
        servedType: 'a',
        title: 'A',
        initResult: { restrict },
      };
      return (await makeHandler(served as never))[0].handler as Handler;
    };
    const menu = await make<CoreMainMenuHandler>('CoreMainMenuDelegate');
    const tab = await make<CoreCourseOptionsHandler>('CoreCourseOptionsDelegate');
    const block = await make<CoreBlockHandler>('CoreBlockDelegate');
    const course = { id: COURSE } as CoreCourseRecord;
    // Tab and block are asked twice: whether they are enabled at all, and whether they have
    // something for this course. A refusal at either step counts as not there.
    expect([
      await menu.isEnabled(),
      (await tab.isEnabled()) && (await tab.isEnabledForCourse?.(course)),
      (await block.isEnabled()) && !!(await block.getDisplayData({ name: 'a' }, 'course', COURSE)),
    ]).toEqual(expected);
  });

  it('ask whether they may run once for all that is on a screen', async () => {
    await start();
    // An account of another site: they could read it.
    await start();
    TestBed.createComponent(TwoPartsComponent);
    // `nth(1)` is the second notice, so both parts are waiting for an answer. Only the first
    // button is pressed, and the contents of both must appear.
    await expect.element(page.getByText(/could also read/).nth(1)).toBeVisible();
    await userEvent.click(page.getByRole('button', { name: 'Show it here' }).first());
    await expect.element(page.getByText('Our fleet')).toBeVisible();
    await expect.element(page.getByText(/out until five/)).toBeVisible();
  });

  it('run nothing that others on the way could have changed', async () => {
    // Only the address matters for the answer, so nothing else of a site is filled in.
    const site = (url: string): CoreSite => ({ getURL: () => url }) as CoreSite;
    expect(await getPermission(site('http://school.example'))).toBe('insecure');
    // This host merely begins with `localhost`. It has to get the same answer as the plain `http`
    // address above, so comparing the beginning of the address would not do.
    expect(await getPermission(site('http://localhost.evil.example'))).toBe('insecure');
    expect(await getPermission(site('https://school.example'))).toBe('allowed');
  });
});
