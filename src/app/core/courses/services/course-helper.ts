import { Injectable } from '@angular/core';
import { CoreCanceledError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import type { CorePageParams } from '@/services/navigator';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors, timeoutPromise } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { makeSingleton } from '@/singletons/singleton';
import { addUnsentCompletion } from './completion';
import { CoreCourse } from './course';
import {
  COURSE_COMPONENT,
  CoreCourseDownloadProgressCallback,
  CoreCourseDownloadStates,
  CoreCourseDownloads,
  inThisAccount,
} from './course-downloads';
import { CoreCourses } from './courses';
import { PATIENCE_WITH_PLUGINS } from './format-delegate';
import { CoreCourseModules } from './module-delegate';
import { CoreCourseModulePrefetch } from './module-prefetch-delegate';
import type { CoreCourseModuleRecord, CoreCourseRecord, CoreCourseSectionRecord } from './records';

/** How screens show the download state of a course. */
export interface CoreCourseStatusDisplay {
  /** "spinner" while it is being downloaded. */
  icon: string;
  /** The key of a text. */
  title: string;
}

/** What a download would fetch of one course. */
interface DownloadPart {
  courseId: number;
  missing: readonly CoreCourseModuleRecord[];
}

const displays: Readonly<Record<CoreDownloadStatus, CoreCourseStatusDisplay>> = {
  downloaded: { icon: 'cloud-done', title: 'core.course.refreshcourse' },
  downloading: { icon: 'spinner', title: 'core.downloading' },
  notdownloaded: { icon: 'cloud-download', title: 'core.course.downloadcourse' },
  outdated: { icon: 'refresh', title: 'core.course.refreshcourse' },
  notdownloadable: { icon: '', title: '' },
};

/** What several screens do with courses and their parts: open, download, remove. */
@Injectable({ providedIn: 'root' })
export class CoreCourseHelperProvider {
  private readonly downloads = new CoreCourseDownloads();

  // Opening

  /** Opens the page of a course that the user may enter, at a section or a module when `params` name one. */
  async openCourse(course: CoreCourseRecord, params: CorePageParams = {}): Promise<void> {
    await CoreNavigator.instance.push('CoreCourseSectionPage', { ...params, courseId: course.id, course });
  }

  /**
   * The same for who knows only its id, in the account that is given. Who may not enter the course sees what it is about,
   * and how to get in.
   */
  async getAndOpenCourse(courseId: number, params: CorePageParams = {}, siteId?: string): Promise<void> {
    if (siteId && siteId !== CoreSites.instance.getCurrentSiteId()) {
      const { CoreLoginHelper, CoreLoginHelperProvider } = await import('@/core/login/services/helper');
      await CoreLoginHelper.instance.redirect(CoreLoginHelperProvider.OPEN_COURSE, { ...params, courseId }, siteId);
      return;
    }
    const site = CoreSites.instance.getCurrentSite();
    if (courseId === site?.getSiteHomeId() && !site.isFeatureDisabled('CoreMainMenuDelegate_CoreSiteHome')) {
      await CoreNavigator.instance.push('CoreSiteHomeIndexPage');
      return;
    }
    const loading = await CoreDomUtils.instance.showModalLoading();
    let course: CoreCourseRecord;
    let isOpen: boolean;
    try {
      course = await CoreCourses.instance.getCourse(courseId);
      isOpen = await this.mayEnter(course);
    } finally {
      void loading.dismiss();
    }
    await (isOpen
      ? this.openCourse(course, params)
      : CoreNavigator.instance.push('CoreCoursesCoursePreviewPage', { courseId, course }));
  }

  /** Opens the page of a module as a tap on its row does. */
  async openModule(module: CoreCourseModuleRecord, courseId: number, modParams?: CorePageParams): Promise<void> {
    await CoreCourseModules.instance.findHandler(module.modname);
    await CoreCourseModules.instance.getModuleRowData(module, courseId).action?.(modParams);
  }

  /** The contents of a course, with what the rows of its modules show. */
  async getSectionsToShow(courseId: number, options?: CoreReadOptions): Promise<CoreCourseSectionRecord[]> {
    const sections = await CoreCourse.instance.getSections(courseId, options);
    const modules = sections.flatMap((section) => section.modules);
    const types = new Set(modules.map(({ modname }) => modname));
    const handlers = Promise.all(Array.from(types, (type) => CoreCourseModules.instance.findHandler(type)));
    await ignoreErrors(timeoutPromise(handlers, PATIENCE_WITH_PLUGINS));
    for (const module of modules) {
      module.handlerData = CoreCourseModules.instance.getModuleRowData(module, courseId);
    }
    await addUnsentCompletion(modules, courseId, options?.siteId);
    return sections;
  }

  // Downloading

  getCourseStatusIconAndTitleFromStatus(status: CoreDownloadStatus): CoreCourseStatusDisplay {
    return displays[status];
  }

  /**
   * Downloads a module, after a question when that is much data. Rejects when the user says no.
   *
   * @param refresh Also when it is on the device already.
   */
  async downloadModule(module: CoreCourseModuleRecord, courseId: number, refresh = false): Promise<void> {
    await this.confirmDownload(async () => [{ courseId, missing: [module] }]);
    await inThisAccount(() => CoreCourseModulePrefetch.instance.downloadModule(module, courseId, refresh));
  }

  /** Removes what a module has on the device, after a question. Rejects when the user says no. */
  async removeModuleData(module: CoreCourseModuleRecord, courseId: number): Promise<void> {
    const downloads = CoreCourseModulePrefetch.instance;
    const { status } = await downloads.getModuleDownloadState(module, courseId);
    if (status === CoreConstants.DOWNLOADING) {
      throw translatedError('core.course.cannotdeletewhiledownloading');
    }
    const name = CoreTextUtils.instance.cleanTags(module.name, true);
    await CoreDomUtils.instance.showDeleteConfirm('core.course.confirmdeletemodulefiles', { name });
    await downloads.deleteModuleData(module, courseId);
  }

  /**
   * Downloads what is missing of some modules of a course: those of a section, for example. Asks before much data.
   *
   * @param refresh Also what is there, where the site can't tell whether it has changed.
   */
  async downloadModules(
    modules: readonly CoreCourseModuleRecord[],
    courseId: number,
    onProgress?: CoreCourseDownloadProgressCallback,
    refresh = false,
  ): Promise<void> {
    const [{ missing }] = await this.confirmDownload(async () => [
      { courseId, missing: await this.downloads.getMissing(modules, courseId, refresh) },
    ]);
    await inThisAccount(() => this.downloads.downloadModules(missing, courseId, onProgress, refresh));
  }

  /** Downloads a course, or what has changed in it. Asks before much data; joins a download that is under way. */
  async downloadCourse(
    courseId: number,
    onProgress?: CoreCourseDownloadProgressCallback,
    refresh?: boolean,
  ): Promise<void> {
    await this.confirmCourses([courseId]);
    const isUpdate = refresh ?? (await isStored(courseId));
    await this.downloads.downloadCourse(courseId, onProgress, isUpdate);
  }

  /**
   * Downloads several courses after one question, one after the other. Goes on when one fails; then fails with the first
   * failure.
   *
   * @param onProgress Hears how many courses are done.
   */
  async downloadCourses(courseIds: readonly number[], onProgress?: CoreCourseDownloadProgressCallback): Promise<void> {
    await this.confirmCourses(courseIds);
    const siteId = CoreSites.instance.getCurrentSiteId();
    const { ending } = this.downloads;
    const stored = new Set<number>();
    for (const courseId of courseIds) {
      if (await isStored(courseId)) {
        stored.add(courseId);
      }
    }
    await this.downloads.announceCourses(courseIds);
    const total = courseIds.length;
    const failures: unknown[] = [];
    for (const [count, courseId] of courseIds.entries()) {
      if (ending.aborted || CoreSites.instance.getCurrentSiteId() !== siteId) {
        // Another account must not get them. The rest follows when the user is back.
        throw new CoreCanceledError();
      }
      onProgress?.({ count, total });
      const download = this.downloads.downloadCourse(courseId, undefined, stored.has(courseId));
      await download.catch((error: unknown) => failures.push(error));
    }
    onProgress?.({ count: total, total });
    if (failures.length) {
      throw failures[0];
    }
  }

  /** Goes on with downloads that the end of the app has interrupted. */
  resumeDownloads(): Promise<void> {
    return this.downloads.resume();
  }

  /** Begins nothing more of the downloads that are under way: their data is about to be deleted. */
  stopDownloads(): void {
    this.downloads.stop();
  }

  /** The download states of all sections of a course, by their ids, and of the whole. The course's own state follows. */
  getDownloadStates(sections: readonly CoreCourseSectionRecord[], courseId: number): Promise<CoreCourseDownloadStates> {
    return this.downloads.getStates(sections, courseId);
  }

  /** Removes all that a course has on the device, apart from what the user wrote. */
  async deleteCourseFiles(courseId: number): Promise<void> {
    if (this.downloads.isRunning(courseId)) {
      throw translatedError('core.course.cannotdeletewhiledownloading');
    }
    const { CoreFilepool } = await import('@/services/filepool');
    const sections = await CoreCourse.instance.getSections(courseId);
    const modules = sections.flatMap((section) => section.modules);
    await Promise.all([
      ...modules.map((module) => CoreCourseModulePrefetch.instance.deleteModuleData(module, courseId)),
      CoreFilepool.instance.removeFilesByComponent(CoreSites.instance.getCurrentSiteId(), COURSE_COMPONENT, courseId),
    ]);
    await CoreCourse.instance.setCourseStatus(courseId, CoreConstants.NOT_DOWNLOADED);
  }

  /** Also people who aren't in a course may be let in. Without an answer its page tells what is wrong. */
  private async mayEnter({ id, isEnrolled }: CoreCourseRecord): Promise<boolean> {
    const state = isEnrolled === false ? await ignoreErrors(CoreCourses.instance.getEnrolmentState(id)) : undefined;
    return !state || state.isEnrolled || state.canAccessCourse;
  }

  private async confirmCourses(courseIds: readonly number[]): Promise<void> {
    await this.confirmDownload(() =>
      Promise.all(
        courseIds
          .filter((id) => !this.downloads.isRunning(id))
          .map(async (courseId) => {
            const sections = await CoreCourse.instance.getSections(courseId);
            const modules = sections.flatMap((section) => section.modules);
            return { courseId, missing: await this.downloads.getMissing(modules, courseId) };
          }),
      ),
    );
  }

  /** The site may take long to tell how much it is. Nobody is asked about a download of the account that they left. */
  private async confirmDownload(getParts: () => Promise<DownloadPart[]>): Promise<DownloadPart[]> {
    const { parts, sizes } = await inThisAccount(async () => {
      const parts = await getParts();
      const sizes = await Promise.all(
        parts.map(({ courseId, missing }) => CoreCourseModulePrefetch.instance.getDownloadSize(missing, courseId)),
      );
      return { parts, sizes };
    });
    await inThisAccount(() =>
      CoreDomUtils.instance.confirmDownloadSize({
        size: sizes.reduce((sum, { size }) => sum + size, 0),
        total: sizes.every(({ total }) => total),
      }),
    );
    return parts;
  }
}

export class CoreCourseHelper extends makeSingleton(CoreCourseHelperProvider) {}

/** Whether a download of the course is an update. Sites that can't tell what has changed are then asked for everything. */
async function isStored(courseId: number): Promise<boolean> {
  const status = await CoreCourse.instance.getCourseStatus(courseId);
  return status === CoreConstants.DOWNLOADED || status === CoreConstants.OUTDATED;
}
