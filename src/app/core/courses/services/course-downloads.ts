import { CoreCanceledError } from '@/classes/errors';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { allPromises, ignoreErrors } from '@/services/utils/utils/promises';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus, determinePackagesStatus } from '@/singletons/constants';
import { CoreCourse } from './course';
import { CoreCourses } from './courses';
import { CoreCourseFormats } from './format-delegate';
import { CoreCourseModuleDownloadState, CoreCourseModulePrefetch } from './module-prefetch-delegate';
import type { CoreCourseModuleRecord, CoreCourseSectionRecord } from './records';

/** How many modules, or courses, of a download are done. */
export interface CoreCourseDownloadProgress {
  count: number;
  total: number;
}

export interface CoreCourseDownloadStates {
  course: CoreCourseModuleDownloadState;
  /** By their ids. */
  sections: Map<number, CoreCourseModuleDownloadState>;
  modules: Map<number, CoreCourseModuleDownloadState>;
}

export type CoreCourseDownloadProgressCallback = (progress: CoreCourseDownloadProgress) => void;

/** Under which the texts and pictures of a course itself are stored, with its id. */
export const COURSE_COMPONENT = 'core_course';

/** Modules of one download that are fetched side by side: their requests travel together. */
const PARALLEL_MODULES = 5;

/** The user went into another account, which must not get the rest. It follows when they are back. */
class AccountLeftError extends CoreCanceledError {
  protected static override readonly kind: string = 'AccountLeftError';
}

/** Downloads whole courses, and parts of them. It asks nothing and shows nothing. */
export class CoreCourseDownloads {
  /** The courses that are being downloaded, by site and id. */
  private readonly running = new Map<string, Promise<void>>();
  private end = new AbortController();

  /** Tells those that are under way now when they must not go on. */
  get ending(): AbortSignal {
    return this.end.signal;
  }

  stop(): void {
    this.end.abort();
    this.end = new AbortController();
  }

  isRunning(courseId: number, siteId = CoreSites.instance.getCurrentSiteId()): boolean {
    return this.running.has(`${siteId} ${courseId}`);
  }

  /**
   * What a download would have to fetch of the modules.
   *
   * @param refresh Also what is there, where the site can't tell whether it has changed.
   */
  async getMissing(
    modules: readonly CoreCourseModuleRecord[],
    courseId: number,
    refresh = false,
  ): Promise<CoreCourseModuleRecord[]> {
    const states = await CoreCourseModulePrefetch.instance.getModulesDownloadStates(modules, courseId);
    const missing: (CoreDownloadStatus | undefined)[] = [CoreConstants.NOT_DOWNLOADED, CoreConstants.OUTDATED];
    return modules.filter(({ id }) => {
      const state = states.get(id);
      const isUncertain = state?.status === CoreConstants.DOWNLOADED && !state.canCheckUpdates;
      return missing.includes(state?.status) || (refresh && isUncertain);
    });
  }

  /** All of them, also when some fail; then fails with the first failure. */
  async downloadModules(
    modules: readonly CoreCourseModuleRecord[],
    courseId: number,
    onProgress?: CoreCourseDownloadProgressCallback,
    refresh = false,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    const { ending } = this;
    const { CoreQueueRunner } = await import('@/classes/queue-runner');
    const runner = new CoreQueueRunner(PARALLEL_MODULES);
    const total = modules.length;
    let count = 0;
    onProgress?.({ count, total });
    await allPromises(
      modules.map((module) =>
        runner.run(String(module.id), async () => {
          if (ending.aborted) {
            throw new CoreCanceledError();
          }
          assertInAccount(siteId);
          await CoreCourseModulePrefetch.instance.downloadModule(module, courseId, refresh);
          onProgress?.({ count: ++count, total });
        }),
      ),
    );
  }

  /** They will be downloaded one after the other: those that the end of the app prevents follow at its next start. */
  async announceCourses(courseIds: readonly number[]): Promise<void> {
    for (const courseId of courseIds) {
      // A copy that is there already stays known as such if its download fails.
      if ((await CoreCourse.instance.getCourseStatus(courseId)) === CoreConstants.NOT_DOWNLOADED) {
        await CoreCourse.instance.setCourseStatus(courseId, CoreConstants.DOWNLOADING);
      }
    }
  }

  /** Joins a download of the course that is under way. */
  downloadCourse(courseId: number, onProgress?: CoreCourseDownloadProgressCallback, refresh = false): Promise<void> {
    const siteId = CoreSites.instance.getCurrentSiteId();
    const key = `${siteId} ${courseId}`;
    let run = this.running.get(key);
    if (!run) {
      run = this.fetchCourse(courseId, siteId, onProgress, refresh).finally(() => this.running.delete(key));
      this.running.set(key, run);
    }
    return run;
  }

  /** Goes on with what the end of the app, or of the session, has interrupted. Nobody waits: the states tell the end. */
  async resume(): Promise<void> {
    if (!CoreSites.instance.isLoggedIn() || !CoreApp.instance.isOnline()) {
      return;
    }
    const siteId = CoreSites.instance.getCurrentSiteId();
    const isHere = (): boolean => CoreSites.instance.getCurrentSiteId() === siteId;
    for (const courseId of (await CoreCourse.instance.getStoredCourses(siteId)).keys()) {
      // One that was interrupted may still be ending.
      await ignoreErrors(this.running.get(`${siteId} ${courseId}`) ?? Promise.resolve());
      const status = await CoreCourse.instance.getCourseStatus(courseId, siteId);
      if (status === CoreConstants.DOWNLOADING && isHere()) {
        await ignoreErrors(this.downloadCourse(courseId));
        if (isHere()) {
          // Otherwise a site that refuses every new session would ask for the password again and again.
          await this.endDownload(courseId, CoreConstants.NOT_DOWNLOADED, siteId);
        }
      }
    }
    const { CoreFilepool } = await import('@/services/filepool');
    for (const { component, componentId } of await CoreFilepool.instance.takeInterruptedPackages(siteId)) {
      if (isHere()) {
        await ignoreErrors(this.resumeModule(component, Number(componentId)));
      }
    }
  }

  /** All sections must be given: the course's own state follows theirs. */
  async getStates(sections: readonly CoreCourseSectionRecord[], courseId: number): Promise<CoreCourseDownloadStates> {
    const modules = sections.flatMap((section) => section.modules);
    const states = await CoreCourseModulePrefetch.instance.getModulesDownloadStates(modules, courseId);
    const course = stateOfModules(modules, states);
    await this.updateCourseStatus(courseId, course.status);
    return {
      course,
      sections: new Map(sections.map(({ id, modules }) => [id, stateOfModules(modules, states)])),
      modules: states,
    };
  }

  /** Also a course that was downloaded whole gets new modules, and others change. */
  private async updateCourseStatus(courseId: number, current: CoreDownloadStatus): Promise<void> {
    const { DOWNLOADED, OUTDATED, NOT_DOWNLOADABLE } = CoreConstants;
    const stored = await CoreCourse.instance.getCourseStatus(courseId);
    if (stored === DOWNLOADED || stored === OUTDATED) {
      const isCurrent = current === DOWNLOADED || current === NOT_DOWNLOADABLE;
      await CoreCourse.instance.setCourseStatus(courseId, isCurrent ? DOWNLOADED : OUTDATED);
    }
  }

  private async resumeModule(component: string, cmId: number): Promise<void> {
    const { courseId, modName } = await CoreCourse.instance.getModulePlace(cmId);
    if (CoreCourseModulePrefetch.instance.getHandler(modName)?.component === component) {
      const module = await CoreCourse.instance.getModule(cmId, courseId);
      await CoreCourseModulePrefetch.instance.downloadModule(module, courseId);
    }
  }

  private async fetchCourse(
    courseId: number,
    siteId: string,
    onProgress?: CoreCourseDownloadProgressCallback,
    refresh = false,
  ): Promise<void> {
    const stored = await CoreCourse.instance.getCourseStatus(courseId, siteId);
    // A download that was interrupted has nothing to go back to.
    const previous = stored === CoreConstants.DOWNLOADING ? CoreConstants.NOT_DOWNLOADED : stored;
    await CoreCourse.instance.setCourseStatus(courseId, CoreConstants.DOWNLOADING, siteId);
    try {
      const options = { siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
      const [sections, course] = await Promise.all([
        CoreCourse.instance.getSections(courseId, options),
        CoreCourses.instance.getCourse(courseId, { siteId, readingStrategy: ReadingStrategy.PreferNetwork }),
      ]);
      await CoreCourseModulePrefetch.instance.invalidateCourseUpdates(courseId);
      const modules = sections.flatMap((section) => section.modules);
      // Of labels, the course page is all there is.
      const described = [course, ...sections].map(({ summary }) => summary);
      const texts = [...described, ...modules.map(({ description }) => description)].join('');
      const { CoreFilepool } = await import('@/services/filepool');
      const pictures = CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(texts);
      const ofFormat = await CoreCourseFormats.instance.download(course, options);
      const files = [...pictures, ...ofFormat, ...(course.courseImage ? [{ fileurl: course.courseImage }] : [])];
      const missing = await this.getMissing(modules, courseId, refresh);
      // Otherwise it is the other account that lacks them, or doesn't.
      assertInAccount(siteId);
      await allPromises([
        CoreFilepool.instance.addFilesToQueue(siteId, files, COURSE_COMPONENT, courseId),
        this.downloadModules(missing, courseId, onProgress, refresh, siteId),
      ]);
    } catch (error) {
      // Also the account itself may be gone: whatever fails then is of no interest.
      assertInAccount(siteId);
      if (error instanceof AccountLeftError) {
        throw error;
      }
      if (errorCodeOf(error) === 'invalidtoken') {
        // The user is asked to sign in again, and then it goes on.
        throw new CoreCanceledError();
      }
      await this.endDownload(courseId, previous, siteId);
      throw error;
    }
    await this.endDownload(courseId, CoreConstants.DOWNLOADED, siteId);
  }

  private async endDownload(courseId: number, status: CoreDownloadStatus, siteId: string): Promise<void> {
    // Otherwise its data was deleted meanwhile.
    if ((await CoreCourse.instance.getCourseStatus(courseId, siteId)) === CoreConstants.DOWNLOADING) {
      await CoreCourse.instance.setCourseStatus(courseId, status, siteId);
    }
  }
}

function assertInAccount(siteId: string): void {
  if (CoreSites.instance.getCurrentSiteId() !== siteId) {
    throw new AccountLeftError();
  }
}

/** When the user leaves the account meanwhile, this ends without a word, and so does what would have followed. */
export async function inThisAccount<T>(work: () => Promise<T>): Promise<T> {
  const siteId = CoreSites.instance.getCurrentSiteId();
  try {
    return await work();
  } finally {
    assertInAccount(siteId);
  }
}

/** The state of modules as one; "notdownloadable" when there is nothing to download. */
export function stateOfModules(
  modules: readonly CoreCourseModuleRecord[],
  states: ReadonlyMap<number, CoreCourseModuleDownloadState>,
): CoreCourseModuleDownloadState {
  const known = modules.flatMap(({ id }) => states.get(id) ?? []);
  return {
    status: known.reduce<string>(
      (status, state) => determinePackagesStatus(status, state.status),
      CoreConstants.NOT_DOWNLOADABLE,
    ) as CoreDownloadStatus,
    canCheckUpdates: known.every(
      ({ status, canCheckUpdates }) => canCheckUpdates || status === CoreConstants.NOT_DOWNLOADABLE,
    ),
  };
}
