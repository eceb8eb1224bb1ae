/*
 * Holds what the module of folders registers: the loader of the screen, the row in a course and
 * the download. The code behind them is imported when one of the functions runs, so registering
 * them loads neither the screen nor the folder service.
 */
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';

export const indexScreen = async () => (await import('./components/index/index')).AddonModFolderIndexComponent;

/** A folder's row in its course. */
export const folderRow: CoreCourseModuleHandler = {
  name: 'AddonModFolder',
  modName: 'folder',
  isEnabled: () => true,
  page: 'AddonModFolderIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a folder on the device. */
export const folderDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModFolder',
  modName: 'folder',
  component: 'mod_folder',
  isEnabled: () => true,
  hasContents: true,
  download: async ({ id }, courseId, options) => {
    const [{ AddonModFolder }, { introFilesOf }] = await Promise.all([
      import('./services/folder'),
      import('@/core/courses/services/activity-records'),
    ]);
    // The result is drawn from the folder's record alone; this function doesn't read the folder's
    // contents.
    return introFilesOf(await AddonModFolder.instance.getFolder(courseId, id, options));
  },
};
