import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('../components/index/index')).AddonModWorkshopIndexComponent;

/** A workshop's row in its course. */
export const workshopRow: CoreCourseModuleHandler = {
  name: 'AddonModWorkshop',
  modName: 'workshop',
  isEnabled: () => true,
  page: 'AddonModWorkshopIndexPage',
  getMainComponent: indexScreen,
};

const download = () => import('../services/workshop-download');

/** Keeps a workshop on the device. */
export const workshopDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModWorkshop',
  modName: 'workshop',
  component: 'mod_workshop',
  isEnabled: () => true,
  getDownloadSize: async (module, courseId) => (await download()).getDownloadSize(module, courseId),
  download: async (module, courseId, options) => (await download()).downloadWorkshop(module, courseId, options),
};

/** Addresses of what was handed in, and of what somebody found. */
export const workLinks: CoreContentLinksHandler = {
  name: 'AddonModWorkshopWork',
  handles: (url) => /\/mod\/workshop\/(submission|assessment)\.php/.test(url),
  isEnabled: (_siteId, url, { cmid, asid }) => Number(url.includes('/submission.php') ? cmid : asid) > 0,
  getActions: (_siteIds, _url, query) => [
    {
      action: async (siteId, pages) => {
        const { findTarget } = await import('../services/links');
        const { name, params } = await findTarget(query, siteId);
        await pages.push(name, params);
      },
    },
  ],
};

/** Sends what was written and judged without a network. */
export const workshopSync = outboxJob(
  'AddonModWorkshop',
  async () => (await import('../services/workshop-sync')).AddonModWorkshopSync.instance,
);
