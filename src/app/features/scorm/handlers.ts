/*
 * Describes packages to the course, the download and the sync code without loading them at once:
 * services and screen are imported when a function here is first called.
 */
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

/**
 * Later calls get the same module, so only the first one loads it.
 */
const load = async () => (await import('./services/scorm')).AddonModScorm.instance;

export const indexScreen = async () => (await import('./components/index/index')).AddonModScormIndexComponent;

/** A package's row in its course. */
export const scormRow: CoreCourseModuleHandler = {
  name: 'AddonModScorm',
  modName: 'scorm',
  isEnabled: () => true,
  page: 'AddonModScormIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a package on the device. */
export const scormDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModScorm',
  modName: 'scorm',
  component: 'mod_scorm',
  isEnabled: () => true,
  // The service takes the course before the module, the other way round than here.
  isDownloadable: async ({ id }, courseId) => (await load()).isDownloadable(courseId, id),
  getDownloadSize: async ({ id }, courseId) => (await load()).getDownloadSize(courseId, id),
  download: async ({ id }, courseId, options) => (await load()).prepareDownload(courseId, id, options),
};

export const scormSync = outboxJob(
  'AddonModScorm',
  async () => (await import('./services/scorm-sync')).AddonModScormSync.instance,
);
