import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModPageIndexComponent;

/** A page's row in its course. */
export const pageRow: CoreCourseModuleHandler = {
  name: 'AddonModPage',
  modName: 'page',
  isEnabled: () => true,
  page: 'AddonModPageIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a page on the device. */
export const pageDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModPage',
  modName: 'page',
  component: 'mod_page',
  isEnabled: () => true,
  hasContents: true,
  download: async ({ id }, courseId, options) => {
    const [{ AddonModPage }, { introFilesOf }] = await Promise.all([
      import('./services/page'),
      import('@/core/courses/services/activity-records'),
    ]);
    return introFilesOf(await AddonModPage.instance.getPage(courseId, id, options));
  },
};
