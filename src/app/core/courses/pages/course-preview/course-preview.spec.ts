/*
 * Checks when the preview offers the way into a course and when it offers to enrol. Each test
 * signs in to a demo site, opens the preview by its address and looks for "Contents" as the sign
 * that the user may enter. The cases differ in how the app learns of that: from its own enrolment,
 * from one whose answer got lost, or from a change made outside the app.
 */
import { page } from 'vitest/browser';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { InAppBrowser } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { initCoreCourseDB } from '../../services/course-status';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesCoursePreviewPage } from './course-preview';

const TIDES = 2;
const ROWING_CLUB = 8;
const CHOIR = 12;

describe('the preview of a course', () => {
  setUpClient(...providePages([{ path: 'course/:courseId', component: CoreCoursesCoursePreviewPage }]));
  beforeEach(initCoreCourseDB);

  async function start(settings = {}): Promise<DemoSite> {
    const demo = demoSite();
    // Before the sign-in, so that the app meets the site with these settings from its first
    // request on.
    await demo.control({ settings });
    await signIn(demo);
    return demo;
  }

  const button = (name: string) => page.getByRole('button', { name });

  it('has no way into the course where only its description is wanted', async () => {
    await start();
    await openPages(`/course/${TIDES};avoidOpenCourse=true`);
    // The two entries that must be there come first: they wait until the page is drawn. Otherwise
    // the checks for absence below could pass on a page that is still empty.
    await expect.element(page.getByText('Open in browser')).toBeVisible();
    await expect.element(page.getByText('Download course')).toBeVisible();
    await expect.element(page.getByText('Contents')).not.toBeInTheDocument();
    await expect.element(button('Enrol me')).not.toBeInTheDocument();
  });

  it('leads into the course also on sites that tell little about courses', async () => {
    await start({
      withoutFunctions: ['core_course_get_courses_by_field', 'core_course_get_user_navigation_options'],
    });
    const [course] = (await CoreCourses.instance.search('rowing')).courses;
    // The record comes from the search, as from a page that lists its results, because this site
    // lacks the function that finds a course by a field.
    vi.spyOn(CoreNavigator.instance, 'getRecords').mockReturnValue({ course });
    await openPages(`/course/${ROWING_CLUB}`);
    await button('Enrol me').click();
    await button('OK').click();
    await expect.element(page.getByText('Contents')).toBeVisible();
    // Joining must not end in an error message either, though the site lacks two functions.
    await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument();
  });

  it('knows who has joined it, also when the answer of the site was lost', async () => {
    const demo = await start();
    await openPages(`/course/${ROWING_CLUB}`);
    // Only after the page is open, so that the fault hits nothing but the enrolment itself.
    await demo.control({ faults: [{ kind: 'lost', function: 'enrol_self_enrol_user' }] });
    await button('Enrol me').click();
    await button('OK').click();
    await expect.element(page.getByText('Contents')).toBeVisible();
    await expect.element(button('Enrol me')).not.toBeInTheDocument();
  });

  it.each([
    ['Pay with PayPal', `enrol/index.php?id=${CHOIR}`],
    ['Open in browser', `course/view.php?id=${CHOIR}`],
  ])('sees that the user has joined after "%s"', async (name, address) => {
    await start();
    const opened = vi.fn();
    // Both ways out of the app report to the same `opened`, so the test needn't know which of them
    // an entry takes. Nothing is really opened.
    vi.spyOn(InAppBrowser.instance, 'create').mockImplementation((url) => {
      opened(url);
      return { on: vi.fn(), close: vi.fn() };
    });
    vi.spyOn(window, 'open').mockImplementation((url) => opened(url));
    await openPages(`/course/${CHOIR}`);
    await page.getByText(name).click();
    await vi.waitUntil(() => opened.mock.calls.length);
    // The address may be wrapped in another one as a parameter, where `?id=12` reads `%3Fid%3D12`;
    // decoding makes both forms comparable.
    expect(decodeURIComponent(opened.mock.calls[0][0])).toContain(address);

    // The site lets them in; the app hears nothing of that.
    const site = CoreSites.instance.getCurrentSite()!;
    // Written straight to the site, past `CoreCourses`, so that the page isn't told.
    await site.write('enrol_self_enrol_user', { courseid: CHOIR, password: 'alto', instanceid: 0 });
    // Still the old state: this shows that it is the focus below that brings the change.
    await expect.element(page.getByText('Contents')).not.toBeInTheDocument();
    // Stands for the user's return to the app from the browser.
    window.dispatchEvent(new Event('focus'));
    await expect.element(page.getByText('Contents')).toBeVisible();
    await expect.element(button('Pay with PayPal')).not.toBeInTheDocument();
  });
});
