import { Injectable } from '@angular/core';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { makeSingleton } from '@/singletons/singleton';
import { CoreCourse } from './course';
import { CoreCourseModulePrefetch } from './module-prefetch-delegate';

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

  /** Removes all that a course has on the device, apart from what the user wrote. */
  async deleteCourseFiles(courseId: number): Promise<void> {
    const sections = await CoreCourse.instance.getSections(courseId);
    const modules = sections.flatMap((section) => section.modules);
    await Promise.all(modules.map((module) => CoreCourseModulePrefetch.instance.deleteModuleData(module, courseId)));
    await CoreCourse.instance.setCourseStatus(courseId, CoreConstants.NOT_DOWNLOADED);
  }
}

export class CoreCourseHelper extends makeSingleton(CoreCourseHelperProvider) {}
