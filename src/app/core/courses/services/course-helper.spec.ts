/*
 * Runs downloads of whole courses against demo sites and checks what the device remembers
 * afterwards. The tests either start a download or write the state "downloading" by hand, which
 * stands for one that was interrupted, and then disturb it: by a restart, a stop, a change of
 * account, an ended session or a removed account. The stored states tell the outcome:
 * "downloading" means that a later resume goes on, while an empty map means that nothing is left
 * to do. Account changes are checked on both sides, so the first site's id is kept before the
 * second sign-in.
 */
import { TestBed } from '@angular/core/testing';
import { CoreCanceledError } from '@/classes/errors';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { AddonModPageModule } from '@/features/page/page.module';
import { CoreFilepool } from '@/services/filepool';
import { CoreSites } from '@/singletons/companions';
import { restartClient, setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { CoreCourse } from './course';
import { CoreCourseHelper } from './course-helper';
import { initCoreCourseDB } from './course-status';
import type { CoreCourseDownloadProgress } from './course-downloads';

const COURSE = 2;
/**
 * The number of a module, used as the `componentId` of its package; resuming turns it back into a
 * `cmId`.
 */
const PAGE_OF_ANOTHER = 2010;

describe('a whole course on the device', () => {
  // The page feature is added because the tests count on packages and requests of `mod_page`.
  setUpClient(withFeatures(AddonModPageModule));

  beforeEach(() => initCoreCourseDB());

  it('comes with all that can be downloaded, and is outdated once the site has changed it', async () => {
    const demo = demoSite();
    await signIn(demo);
    const progress: CoreCourseDownloadProgress[] = [];
    await CoreCourseHelper.instance.downloadCourse(COURSE, (step) => progress.push(step));
    expect(progress[0].count).toBe(0);
    // The first report comes before any module is begun, so its total is known from the start and
    // the last count must reach it.
    expect(progress.at(-1)).toEqual({ count: progress[0].total, total: progress[0].total });
    expect(await CoreCourse.instance.getCourseStatus(COURSE)).toBe('downloaded');

    const sections = await CoreCourse.instance.getSections(COURSE);
    const page = sections.flatMap(({ modules }) => modules).find(({ modname }) => modname === 'page')!;
    await demo.control({ advance: 60 });
    // The site wants the plain path behind "pluginfile.php": "…/pluginfile.php/12/a%20b.html"
    // gives "/12/a b.html".
    await demo.control({ changeFile: decodeURIComponent(page.contents![0].fileurl!.split('pluginfile.php')[1]) });
    const states = await CoreCourseHelper.instance.getDownloadStates(sections, COURSE);
    expect(states.course.status).toBe('outdated');
    // One file was changed, so only the section of its module may turn outdated, while the course
    // as a whole follows it.
    expect([...states.sections.values()].filter(({ status }) => status === 'outdated')).toHaveLength(1);
    // Working out the states also writes the course's own one, which was "downloaded" until then.
    expect(await CoreCourse.instance.getCourseStatus(COURSE)).toBe('outdated');
  });

  it('is read anew by an update, also where the site can’t tell what has changed', async () => {
    const demo = demoSite();
    // Without this function a downloaded module has no `canCheckUpdates`, and `getMissing` takes
    // it only when a refresh is wanted.
    await demo.control({ settings: { withoutFunctions: ['core_course_check_updates'] } });
    await signIn(demo);
    await CoreCourseHelper.instance.downloadCourse(COURSE);
    // Otherwise a request of the first download could pass for one of the second.
    await demo.control({ clearRequests: true });
    await CoreCourseHelper.instance.downloadCourse(COURSE);
    const names = (await demo.requests()).flatMap(({ functions }) => functions.map(({ name }) => name));
    expect(names).toContain('mod_page_get_pages_by_courses');
  });

  it('goes on being downloaded after the app was closed in the middle, as does a single module of another', async () => {
    const site = await signIn(demoSite());
    // Takes `CoreFilepool.instance` anew at each call, as the client is restarted between them; of
    // the old site only the id is used.
    const pageState = () => CoreFilepool.instance.getPackageStatus(site.getId(), 'mod_page', PAGE_OF_ANOTHER);
    await CoreCourse.instance.setCourseStatus(COURSE, 'downloading');
    await CoreFilepool.instance.storePackageStatus(site.getId(), 'downloading', 'mod_page', PAGE_OF_ANOTHER);

    await restartClient();
    await TestBed.inject(CoreEmulatorHelperProvider).load();
    await CoreSites.instance.restoreSession();
    // After the restart the package no longer reads as "downloading", so resuming must know by
    // other means that it was interrupted.
    expect(await pageState()).toBe('notdownloaded');
    await CoreCourseHelper.instance.resumeDownloads();
    expect(await CoreCourse.instance.getCourseStatus(COURSE)).toBe('downloaded');
    expect(await pageState()).toBe('downloaded');
  });

  it('is not deleted while it comes, unless everything is: then the rest does not come', async () => {
    await signIn(demoSite());
    let deletion: Promise<void> | undefined;
    const download = CoreCourseHelper.instance.downloadCourse(COURSE, () => {
      // The check is attached at once, so the refusal is never an unhandled rejection; it is
      // awaited further down.
      deletion = expect(CoreCourseHelper.instance.deleteCourseFiles(COURSE)).rejects.toThrow('being downloaded');
      // At the first report, with count 0, no module has begun: each one then finds the signal
      // aborted and is cancelled.
      CoreCourseHelper.instance.stopDownloads();
    });
    // Compared by name, since an `AccountLeftError` is a `CoreCanceledError` too and
    // `toBeInstanceOf` would accept it.
    await expect(download).rejects.toMatchObject({ name: 'CoreCanceledError' });
    await deletion;
    expect(await CoreCourse.instance.getStoredCourses()).toEqual(new Map());
  });

  it('stays with the account that wanted several, which go on when it is back', async () => {
    const demo = demoSite();
    const site = await signIn(demo);
    const other = demoSite();
    let change: Promise<unknown> | undefined;
    const changeAccount = async (): Promise<void> => {
      // Slowed before the other sign-in, so that the next course is still under way when the
      // account changes.
      await demo.control({ faults: [{ kind: 'slow', delay: 2000, times: 100 }] });
      await signIn(other);
    };
    const download = CoreCourseHelper.instance.downloadCourses([COURSE, 3, 7], ({ count }) => {
      // Here the count is of courses. At 0 `change` stays undefined; at 1 the first course is done
      // and the account changes, once only.
      change ??= count === 1 ? changeAccount() : undefined;
    });
    await expect(download).rejects.toThrow();
    await change;
    expect(await CoreCourse.instance.getStoredCourses()).toEqual(new Map());
    const stored = await CoreCourse.instance.getStoredCourses(site.getId());
    // The first course was finished in time. The last was announced but not begun, and keeps
    // "downloading" so that it can follow later.
    expect([stored.get(COURSE), stored.get(7)]).toEqual(['downloaded', 'downloading']);
  });

  it('goes only to the account that asked for it, however early the user leaves', async () => {
    const demo = demoSite();
    const site = await signIn(demo);
    await demo.control({ faults: [{ kind: 'slow', function: 'core_course_get_contents', delay: 1500, times: 2 }] });
    // The other account has nothing to fetch: it must not pass for the first one.
    await CoreCourse.instance.setCourseStatus(COURSE, 'downloading');
    await CoreCourse.instance.setCourseStatus(3, 'downloading');
    // Not awaited yet: the sign-in below has to happen while the contents of the first course are
    // still on their way.
    const resumed = CoreCourseHelper.instance.resumeDownloads();
    const other = demoSite();
    await signIn(other);
    await resumed;
    expect(await CoreCourse.instance.getStoredCourses()).toEqual(new Map());
    expect(await CoreFilepool.instance.getPackages(CoreSites.instance.getCurrentSiteId())).toEqual([]);
    const waiting = new Map([COURSE, 3].map((id) => [id, 'downloading']));
    // Both stay as they were: the first ends with an `AccountLeftError`, the second isn't begun,
    // and neither is set to "notdownloaded" once the account is another.
    expect(await CoreCourse.instance.getStoredCourses(site.getId())).toEqual(waiting);
  });

  it('goes on after the user signed in again, when the session ended in the middle', async () => {
    const demo = demoSite();
    await signIn(demo);
    const expiry = {
      kind: 'error' as const,
      function: 'mod_page_get_pages_by_courses',
      error: { errorcode: 'invalidtoken' },
    };
    await demo.control({ faults: [expiry] });
    const download = CoreCourseHelper.instance.downloadCourse(COURSE);
    await expect(download).rejects.toMatchObject({ name: 'CoreCanceledError' });
    // An "invalidtoken" error leaves the state alone, unlike other failures, which put the
    // previous one back. That is what lets the resume below find the course.
    expect(await CoreCourse.instance.getCourseStatus(COURSE)).toBe('downloading');
    await CoreCourseHelper.instance.resumeDownloads();
    expect(await CoreCourse.instance.getCourseStatus(COURSE)).toBe('downloaded');
  });

  it('is given up when the site refuses the new session too', async () => {
    const demo = demoSite();
    await signIn(demo);
    await CoreCourse.instance.setCourseStatus(COURSE, 'downloading');
    await demo.control({ expireTokens: true });
    // Doesn't fail, as errors of resumed downloads are ignored; the outcome shows only in the
    // state.
    await CoreCourseHelper.instance.resumeDownloads();
    // The same error as in a download that the user starts, but a resumed one is ended here, or
    // each new session would try it again.
    expect(await CoreCourse.instance.getCourseStatus(COURSE)).toBe('notdownloaded');
  });

  it('isn’t begun for the next account when the user leaves before the site has told its size', async () => {
    const demo = demoSite();
    const site = await signIn(demo);
    await demo.control({ faults: [{ kind: 'slow', function: 'core_course_get_contents', delay: 1000 }] });
    const download = CoreCourseHelper.instance.downloadCourse(COURSE);
    // Attached before the sign-in, during which the download may already fail.
    const refused = expect(download).rejects.toBeInstanceOf(CoreCanceledError);
    await signIn(demoSite());
    await refused;
    expect(await CoreCourse.instance.getStoredCourses()).toEqual(new Map());
    // Nothing was marked as "downloading" yet, so the first account has nothing to resume either.
    expect(await CoreCourse.instance.getStoredCourses(site.getId())).toEqual(new Map());
  });

  it('ends without a word when its account is removed from the device', async () => {
    const site = await signIn(demoSite());
    let removal: Promise<void> | undefined;
    const download = CoreCourseHelper.instance.downloadCourse(COURSE, () => {
      // Progress is reported repeatedly, but the account is to be removed once.
      removal ??= CoreSites.instance.deleteSite(site.getId());
    });
    // Whatever fails after the removal is replaced by the error for a left account, which is a
    // kind of `CoreCanceledError`.
    await expect(download).rejects.toBeInstanceOf(CoreCanceledError);
    await removal;
  });
});
