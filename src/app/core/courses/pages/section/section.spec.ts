/*
 * Runs the course page against a demo site, mostly around one activity, "Find your way", which
 * starts as done. The tests tap its completion button while the network is off, an answer is lost
 * or a read is slow, then compare what the page shows with what the site holds. They guard one
 * rule: the user's last mark wins over older answers. The last test follows a user who isn't in
 * the course yet through the preview and back. Faults are set on the demo site only after the page
 * has opened, so that the first load goes through.
 */
import { ComponentFixture } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { page } from 'vitest/browser';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { AddonModPageModule } from '@/features/page/page.module';
import { indexScreen } from '@/features/page/handlers';
import { CoreApp, CoreNavigator, CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { CoreCourseModuleCompletionComponent } from '../../components/module-completion/module-completion';
import { CoreCourseCompletionSync } from '../../services/completion-sync';
import { CoreCourse } from '../../services/course';
import { CoreCourseOptions } from '../../services/options-delegate';
import { CoreCoursesCoursePreviewPage } from '../course-preview/course-preview';
import { CoreCourseSectionPage } from './section';

/**
 * The demo course that most of these tests open; the module ids 2010 and 2022 below are passed
 * along with it or belong to its activities.
 */
const COURSE = 20;

describe('the page of a course', () => {
  setUpClient(
    withFeatures(AddonModPageModule),
    ...providePages([
      {
        path: 'home',
        children: [
          { path: 'course/:courseId', component: CoreCourseSectionPage },
          { path: 'course/:courseId/preview', component: CoreCoursesCoursePreviewPage },
          moduleRoute('page/:cmId', indexScreen),
        ],
      },
    ]),
  );

  let fixture: ComponentFixture<unknown>;

  // Waits for a heading from the contents, so that a test starts on a drawn page and not in the
  // middle of the first load.
  async function open(): Promise<DemoSite> {
    const demo = demoSite();
    await signIn(demo);
    fixture = await openPages(`/home/course/${COURSE}`);
    await expect.element(page.getByRole('heading', { name: 'Before we leave' })).toBeVisible();
    return demo;
  }

  // Drops the stored sections first, so that the result doesn't rest on what the app remembered. A
  // name that isn't found gives false, like one that isn't done.
  const isDone = async (name: string): Promise<boolean> => {
    await CoreCourse.instance.invalidateSections(COURSE);
    const modules = (await CoreCourse.instance.getSections(COURSE)).flatMap((section) => section.modules);
    return modules.find((module) => module.name === name)?.completiondata?.state === 1;
  };

  it('shows its activities, and a tap opens one', async () => {
    await open();
    await page.getByRole('button', { name: 'A day at the field station, Page' }).click();
    await expect.element(page.getByRole('heading', { name: 'Morning' })).toBeVisible();
  });

  it('what is marked as done without a network is sent later', async () => {
    const demo = await open();
    expect(await isDone('Find your way')).toBe(true);
    // Set along with the forced offline state, so that a request sent regardless fails as well.
    // Both have to be undone before the sync below.
    await demo.control({ faults: [{ kind: 'refuse', times: 1000 }] });
    CoreApp.instance.setForceOffline(true);
    // The label tells the present state, so tapping "Done" takes the mark away. The pattern
    // doesn't match "Not done yet: Find your way", because of its capital D and the colon.
    await page.getByRole('button', { name: /Done: Find your way/ }).click();
    await expect.element(page.getByText('Not sent yet')).toBeVisible();

    await demo.control({ clearFaults: true });
    CoreApp.instance.setForceOffline(false);
    await CoreCourseCompletionSync.instance.syncAll();
    expect(await isDone('Find your way')).toBe(false);
    await expect.element(page.getByText('Not sent yet')).not.toBeInTheDocument();
    await expect.element(page.getByRole('button', { name: /Not done yet: Find your way/ })).toBeVisible();
  });

  // The first tap takes the mark away and its answer is lost; the second, made offline, sets it
  // again. The site must therefore end where it began, at done.
  it('what was marked last counts, also after the answer to the mark before was lost', async () => {
    const demo = await open();
    const lost = { kind: 'lost', function: 'core_completion_update_activity_completion_status_manually' } as const;
    await demo.control({ faults: [lost] });
    await page.getByRole('button', { name: /Done: Find your way/ }).click();
    await expect.element(page.getByText('Not sent yet')).toBeVisible();

    CoreApp.instance.setForceOffline(true);
    await page.getByRole('button', { name: /Not done yet: Find your way/ }).click();
    await expect.element(page.getByRole('button', { name: /Done: Find your way/ })).toBeVisible();
    CoreApp.instance.setForceOffline(false);
    await CoreCourseCompletionSync.instance.syncAll();
    expect(await isDone('Find your way')).toBe(true);
  });

  // The first mark waits offline, then its sync is held up for a second, and the opposite mark is
  // made in that gap.
  it('what was marked last counts, also while the mark before is being sent', async () => {
    const demo = await open();
    CoreApp.instance.setForceOffline(true);
    await page.getByRole('button', { name: /Done: Find your way/ }).click();
    await expect.element(page.getByText('Not sent yet')).toBeVisible();

    const asked = 'core_completion_get_activities_completion_status';
    await demo.control({ faults: [{ kind: 'slow', function: asked, delay: 1000 }] });
    CoreApp.instance.setForceOffline(false);
    // Not awaited here: the next tap has to fall into the running sync.
    const syncing = CoreCourseCompletionSync.instance.syncAll();
    // Once the demo site has seen the slowed request, the sync is surely under way. Tapping
    // earlier could come before it.
    await eventually(async () => expect(JSON.stringify(await demo.requests())).toContain(asked));
    await page.getByRole('button', { name: /Not done yet: Find your way/ }).click();
    await syncing;
    await expect.element(page.getByRole('button', { name: /Done: Find your way/ })).toBeVisible();
    // Asked repeatedly, as the second mark may reach the site only after the first sync has ended.
    await eventually(async () => expect(await isDone('Find your way')).toBe(true));
  });

  it('shows without a network what the site was told', async () => {
    await open();
    await page.getByRole('button', { name: /Done: Find your way/ }).click();
    await expect.element(page.getByRole('button', { name: /Not done yet: Find your way/ })).toBeVisible();
    // Reads the sections the app already knows, not a fresh answer, so it shows whether the mark
    // got into the stored data.
    const known = async () => {
      const modules = (await CoreCourse.instance.getKnownSections(COURSE)).flatMap((section) => section.modules);
      return modules.find(({ name }) => name === 'Find your way')?.completiondata?.state;
    };
    await eventually(async () => expect(await known()).toBe(0));
  });

  it('keeps what was marked while an older answer was on its way', async () => {
    const demo = await open();
    const site = await CoreSites.instance.getSite();
    const byHand = 'core_completion_update_activity_completion_status_manually';
    const wasDone = await isDone('The bay from above');
    // Changes another activity behind the page's back. The page can learn of it only by reading
    // the site, which proves below that the slowed answer was really taken in.
    await site.write(byHand, { cmid: 2022, completed: !wasDone });
    await demo.control({ faults: [{ kind: 'slow', function: 'core_course_get_contents', delay: 1500 }] });
    await CoreCourse.instance.moduleMayBeDone(COURSE, 2010);
    // Falls within the 1500 milliseconds of the slowed read. The page counts this change and reads
    // again when the count has moved meanwhile, so the older answer isn't shown over the mark.
    await page.getByRole('button', { name: /Done: Find your way/ }).click();

    const news = wasDone ? /Not done yet: The bay/ : /Done: The bay/;
    // Leaves room for the slowed read and one repeat, 2 times 1500 = 3000 milliseconds.
    await expect.element(page.getByRole('button', { name: news }), { timeout: 5000 }).toBeVisible();
    await expect.element(page.getByRole('button', { name: /Not done yet: Find your way/ })).toBeVisible();
  });

  it('keeps what was marked in the moment in which an older answer came', async () => {
    await open();
    const [mark] = fixture.debugElement
      .queryAll(By.directive(CoreCourseModuleCompletionComponent))
      .map(({ componentInstance }) => componentInstance as CoreCourseModuleCompletionComponent)
      .filter(({ moduleName }) => moduleName() === 'Find your way');
    // Asked for when the page has the answer and hasn't drawn it.
    vi.spyOn(CoreCourseOptions.instance, 'getCourseTabs').mockImplementationOnce(() => {
      // The page sets the new sections and then asks for the tabs in the same run, so this mark
      // comes between the two. The component still holds the module of the former answer; the page
      // must find the module by its id in the new sections. The copy keeps the old record
      // unchanged, so the result can't come from there.
      mark.completionChanged.emit({ cmId: mark.moduleId(), completion: { ...mark.completion()!, state: 0 } });
      return Promise.resolve([]);
    });
    await CoreCourse.instance.moduleMayBeDone(COURSE, 2010);
    await expect.element(page.getByRole('button', { name: /Not done yet: Find your way/ })).toBeVisible();
  });

  it('leads who may not enter it to what it is about, and lets them in once they have joined it', async () => {
    await signIn(demoSite());
    // The page opens the preview by its name, so the names need their routes here.
    CoreNavigator.instance.registerPages({
      CoreCourseSectionPage: 'course/:courseId',
      CoreCoursesCoursePreviewPage: 'course/:courseId/preview',
    });
    await openPages('/home/course/8');
    await page.getByRole('button', { name: 'About this course' }).click();
    await page.getByRole('button', { name: 'Enrol me' }).click();
    await page.getByRole('button', { name: 'OK' }).click();
    // Goes back to the contents, which the page has to load anew after its earlier refusal.
    await page.getByRole('button', { name: 'Contents' }).click();
    await expect.element(page.getByText('Who is coming?')).toBeVisible();
  });
});
