/*
 * Describes to the course how a file is listed, opened and downloaded, and loads the screen and
 * the service only when they are needed.
 */
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';

/**
 * Shared by the course row and the route, so both lead to the same component.
 */
export const indexScreen = async () => (await import('./components/index/index')).AddonModResourceIndexComponent;

/** A file's row in its course. */
export const resourceRow: CoreCourseModuleHandler = {
  name: 'AddonModResource',
  modName: 'resource',
  isEnabled: () => true,
  page: 'AddonModResourceIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a file on the device. */
export const resourceDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModResource',
  modName: 'resource',
  component: 'mod_resource',
  isEnabled: () => true,
  hasContents: true,
  // `prepareDownload` takes the course before the module, the other way round from this handler.
  download: async (module, courseId, options) =>
    (await import('./services/resource')).AddonModResource.instance.prepareDownload(courseId, module, options),
};
