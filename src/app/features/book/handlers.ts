import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';

export const indexScreen = async () => (await import('./components/index/index')).AddonModBookIndexComponent;

/** A book's row in its course. */
export const bookRow: CoreCourseModuleHandler = {
  name: 'AddonModBook',
  modName: 'book',
  isEnabled: () => true,
  page: 'AddonModBookIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a book on the device. */
export const bookDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModBook',
  modName: 'book',
  component: 'mod_book',
  isEnabled: () => true,
  hasContents: true,
  download: async ({ id }, courseId, options) => {
    const { AddonModBook } = await import('./services/book');
    return (await AddonModBook.instance.getBook(courseId, id, options)).introfiles;
  },
};
