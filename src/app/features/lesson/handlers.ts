import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

const loadDownload = () => import('./services/lesson-download');

export const indexScreen = async () => (await import('./components/index/index')).AddonModLessonIndexComponent;

/** A lesson's row in its course. */
export const lessonRow: CoreCourseModuleHandler = {
  name: 'AddonModLesson',
  modName: 'lesson',
  isEnabled: () => true,
  page: 'AddonModLessonIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a lesson on the device, to be played there. */
export const lessonDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModLesson',
  modName: 'lesson',
  component: 'mod_lesson',
  isEnabled: () => true,
  isDownloadable: async ({ id }, courseId) => (await loadDownload()).isDownloadable(courseId, id),
  download: async ({ id }, courseId, options) => (await loadDownload()).downloadLesson(id, courseId, options),
};

/** Sends what was played without a network. */
export const lessonSync = outboxJob(
  'AddonModLesson',
  async () => (await import('./services/lesson-sync')).AddonModLessonSync.instance,
);
