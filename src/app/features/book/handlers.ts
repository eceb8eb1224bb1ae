/*
 * Describes books to the delegates for courses, downloads and links. The screen and the service
 * are fetched by dynamic imports when first needed, so registering these handlers doesn't load
 * them.
 */
import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import { CoreCourseModules, type CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { CoreSites } from '@/singletons/companions';

/**
 * Shared by the route and by the row, so both lead to the same component.
 */
export const indexScreen = async () => (await import('./components/index/index')).AddonModBookIndexComponent;

/** A book's row in its course. */
export const bookRow: CoreCourseModuleHandler = {
  name: 'AddonModBook',
  modName: 'book',
  isEnabled: () => true,
  page: 'AddonModBookIndexPage',
  getMainComponent: indexScreen,
};

/** Links to one chapter. Those to the whole book open like those of all types. */
export const chapterLinks: CoreContentLinksHandler = {
  name: 'AddonModBookChapter',
  priority: 1,
  // The word boundary accepts "&chapterid=3" but not a longer name that merely ends in chapterid.
  // A link with only the id of the book doesn't match.
  handles: (url) => /\/mod\/book\/view\.php\?.*\bchapterid=/.test(url),
  // A missing or unreadable number becomes NaN, which is not greater than 0, so such links are
  // declined.
  isEnabled: async (siteId, _url, { id, chapterid }) =>
    Number(id) > 0 &&
    Number(chapterid) > 0 &&
    // Else the page opens that says so.
    !CoreCourseModules.instance.isModuleTypeDisabled('book', await CoreSites.instance.getSite(siteId)),
  getActions: (_siteIds, _url, { id, chapterid }) => [
    {
      action: (_siteId, pages) =>
        pages.push('AddonModBookIndexPage', { cmId: Number(id), chapterId: Number(chapterid) }),
    },
  ],
};

/** Keeps a book on the device. */
export const bookDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModBook',
  modName: 'book',
  component: 'mod_book',
  isEnabled: () => true,
  hasContents: true,
  // Reads the book's record with the caller's options and returns the files of its introduction;
  // the texts of the chapters are not fetched here.
  download: async ({ id }, courseId, options) => {
    const [{ AddonModBook }, { introFilesOf }] = await Promise.all([
      import('./services/book'),
      import('@/core/courses/services/activity-records'),
    ]);
    return introFilesOf(await AddonModBook.instance.getBook(courseId, id, options));
  },
};
