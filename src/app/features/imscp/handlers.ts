/*
 * Describes packages to the course and to its downloads. The screen and the service are imported
 * only when called for, so registering these handlers loads neither.
 */
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';

/**
 * Serves both the route in the module and the row below, so that they show the same component.
 */
export const indexScreen = async () => (await import('./components/index/index')).AddonModImscpIndexComponent;

/** A package's row in its course. */
export const imscpRow: CoreCourseModuleHandler = {
  name: 'AddonModImscp',
  modName: 'imscp',
  isEnabled: () => true,
  page: 'AddonModImscpIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a package on the device. */
export const imscpDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModImscp',
  modName: 'imscp',
  component: 'mod_imscp',
  isEnabled: () => true,
  hasContents: true,
  download: async ({ id }, courseId, options) =>
    (await import('./services/imscp')).AddonModImscp.instance.prepareDownload(courseId, id, options),
};
