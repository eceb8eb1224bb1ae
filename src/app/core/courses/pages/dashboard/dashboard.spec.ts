/*
 * Opens the dashboard in a real browser against a demo site and checks what a user would find
 * there. Each test calls start with the settings it needs, which configures the site and signs in,
 * and then opens '/home'. Most expectations wait for elements by role and name, since the blocks
 * come in one after another. The last two tests also go past the screen, to the network state and
 * to the events of the page.
 */
import { page } from 'vitest/browser';
import { AddonBlocksModule } from '@/features/blocks/blocks.module';
import { CoreApp } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPage, openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { initCoreCourseDB } from '../../services/course-status';
import { CoreCourse } from '../../services/course';
import { CoreCoursesProvider } from '../../services/courses';
import { CoreCourseViews } from '../../services/module-views';
import { CoreCoursesDashboardPage } from './dashboard';

const COURSE = 20;
const DAY_AT_THE_STATION = 2010;

describe('the dashboard', () => {
  setUpClient(
    withFeatures(AddonBlocksModule),
    ...providePages([{ path: 'home', component: CoreCoursesDashboardPage }]),
  );

  // The download states of courses.
  beforeEach(initCoreCourseDB);

  // The settings are in place before the sign-in, so that the client meets the site as the test
  // wants it from then on.
  async function start(settings: object = {}): Promise<DemoSite> {
    const demo = demoSite();
    await demo.control({ settings });
    await signIn(demo);
    return demo;
  }

  const heading = (name: string) => page.getByRole('heading', { name, exact: true });
  // The name is a pattern and may match part of a longer label, or several buttons, of which the
  // first is taken. Characters with a meaning in regular expressions would need escaping.
  const card = (name: string) => page.getByRole('button', { name: new RegExp(name) }).first();

  it('shows the blocks of the site, each with what the user has there', async () => {
    await start();
    await openPages('/home');
    await expect.element(card('Life between the tides')).toBeVisible();
    await expect.element(page.getByRole('button', { name: 'Search courses' })).toBeVisible();
    await expect.element(heading('Timeline')).toBeVisible();
    await expect.element(page.getByRole('button', { name: 'Your first transect is due' })).toBeVisible();
    await expect.element(heading('Starred courses')).toBeInTheDocument();
    await expect.element(heading('Recently opened activities')).toBeInTheDocument();
  });

  it('has the activity at hand that was just opened', async () => {
    await start();
    await openPages('/home');
    const latest = () => document.querySelector('addon-block-recentlyaccesseditems .item')?.textContent;
    // The list has to be there first: before that, latest gives undefined and the next check would
    // say nothing about its content.
    await eventually(() => expect(latest()).toBeTruthy());
    expect(latest()).not.toContain('A day at the field station');
    const module = await CoreCourse.instance.getModule(DAY_AT_THE_STATION, COURSE);
    // Logged through the service and not by opening the activity. The page isn't opened again, so
    // the block has to notice the view by itself.
    await CoreCourseViews.instance.logModuleView('mod_page_view_page', { pageid: module.instance }, module, COURSE);
    await eventually(() => expect(latest()).toContain('A day at the field station'));
  });

  it('shows courses and timeline where the site has no dashboard, and the list of courses without site home too', async () => {
    await start({
      withoutFunctions: ['core_block_get_dashboard_blocks'],
      config: { tool_mobile_disabledfeatures: 'CoreMainMenuDelegate_CoreSiteHome' },
    });
    await openPages('/home');
    await expect.element(heading('Timeline')).toBeVisible();
    await eventually(() => expect(page.getByRole('tab', { name: 'Dashboard' }).elements()).toHaveLength(2));
  });

  it('is there at once without a network', async () => {
    const demo = await start();
    const fixture = await openPages('/home');
    await expect.element(page.getByRole('button', { name: 'Your first transect is due' })).toBeVisible();
    // The first visit has left its answers with the client. The page is destroyed so that the
    // second visit can't live on its components.
    fixture.destroy();
    await demo.control({ faults: [{ kind: 'refuse', times: 0 }] });
    CoreApp.instance.setForceOffline(true);

    await openPages('/home');
    await expect.element(card('Life between the tides')).toBeVisible();
    await expect.element(page.getByRole('button', { name: 'Your first transect is due' })).toBeVisible();
  });

  it('offers downloads only where the site allows them, and says each time what the switch is', async () => {
    await start({
      config: { tool_mobile_disabledfeatures: 'NoDelegate_CoreCourseDownload,NoDelegate_CoreCoursesDownload' },
    });
    const fixture = await openPages('/home');
    await expect.element(card('Life between the tides')).toBeVisible();
    const heard: unknown[] = [];
    const observer = CoreEvents.on(CoreCoursesProvider.EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED, (data) =>
      heard.push(data),
    );
    // The method is protected in the page, so the type argument describes it for the call.
    // Downloads are disabled here: true is asked for, canDownload is false, and the event must
    // carry false.
    openPage<{ switchDownload(enable: boolean): void }>(fixture).switchDownload(true);
    observer.off();
    expect(heard).toEqual([{ enabled: false }]);
  });
});
