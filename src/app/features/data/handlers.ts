import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModDataIndexComponent;

/** A database's row in its course. */
export const databaseRow: CoreCourseModuleHandler = {
  name: 'AddonModData',
  modName: 'data',
  isEnabled: () => true,
  page: 'AddonModDataIndexPage',
  getMainComponent: indexScreen,
};

const download = () => import('./services/data-download');

/** Keeps a database on the device. */
export const databaseDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModData',
  modName: 'data',
  component: 'mod_data',
  isEnabled: () => true,
  getDownloadSize: async ({ id }, courseId) => (await download()).getDownloadSize(id, courseId),
  download: async ({ id }, courseId, options) => (await download()).downloadDatabase(id, courseId, options),
};

/** Addresses of entries and of their forms. They name the database by its own number. */
export const entryLinks: CoreContentLinksHandler = {
  name: 'AddonModDataEntryLinks',
  handles: (url) => /\/mod\/data\/(view|edit)\.php/.test(url),
  isEnabled: (_siteId, _url, { d }) => Number(d) > 0,
  getActions: (_siteIds, url, { d, rid, group }) => [
    {
      action: async (siteId, pages) => {
        const { CoreCourse } = await import('@/core/courses/services/course');
        const { cmId, courseId } = await CoreCourse.instance.getModulePlaceByInstance('data', Number(d), siteId);
        const place = { cmId, courseId, group: Number(group) || undefined };
        const entryId = Number(rid) || undefined;
        if (url.includes('/edit.php')) {
          pages.push('AddonModDataEditPage', { ...place, entryId });
        } else if (entryId || url.includes('mode=single')) {
          pages.push('AddonModDataEntryPage', { ...place, entryId });
        } else {
          pages.push('AddonModDataIndexPage', place);
        }
      },
    },
  ],
};

/** Sends what was done to entries without a network. */
export const databaseSync = outboxJob(
  'AddonModData',
  async () => (await import('./services/data-sync')).AddonModDataSync.instance,
);
