import { Injectable } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { makeSingleton } from '@/singletons/singleton';
import { CoreCourse } from './course';
import { CoreCourseModulePrefetch } from './module-prefetch-delegate';
import type { CoreCourseModuleRecord } from './records';

/** How screens show the download state of a course. */
export interface CoreCourseStatusDisplay {
  /** "spinner" while it is being downloaded. */
  icon: string;
  /** The key of a text. */
  title: string;
}

const displays: Readonly<Record<CoreDownloadStatus, CoreCourseStatusDisplay>> = {
  downloaded: { icon: 'cloud-done', title: 'core.course.refreshcourse' },
  downloading: { icon: 'spinner', title: 'core.downloading' },
  notdownloaded: { icon: 'cloud-download', title: 'core.course.downloadcourse' },
  outdated: { icon: 'refresh', title: 'core.course.refreshcourse' },
  notdownloadable: { icon: '', title: '' },
};

/** What several screens do with courses. */
@Injectable({ providedIn: 'root' })
export class CoreCourseHelperProvider {
  getCourseStatusIconAndTitleFromStatus(status: CoreDownloadStatus): CoreCourseStatusDisplay {
    return displays[status];
  }

  /**
   * Downloads a module, after a question when that is much data. Rejects when the user says no.
   *
   * @param refresh Also when it is on the device already.
   */
  async downloadModule(module: CoreCourseModuleRecord, courseId: number, refresh = false): Promise<void> {
    const downloads = CoreCourseModulePrefetch.instance;
    await CoreDomUtils.instance.confirmDownloadSize(await downloads.getDownloadSize([module], courseId));
    await downloads.downloadModule(module, courseId, refresh);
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

  /** Removes all that a course has on the device, apart from what the user wrote. */
  async deleteCourseFiles(courseId: number): Promise<void> {
    const sections = await CoreCourse.instance.getSections(courseId);
    const modules = sections.flatMap((section) => section.modules);
    await Promise.all(modules.map((module) => CoreCourseModulePrefetch.instance.deleteModuleData(module, courseId)));
    await CoreCourse.instance.setCourseStatus(courseId, CoreConstants.NOT_DOWNLOADED);
  }
}

export class CoreCourseHelper extends makeSingleton(CoreCourseHelperProvider) {}
