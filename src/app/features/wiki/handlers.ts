import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModWikiIndexComponent;

/** A wiki's row in its course. */
export const wikiRow: CoreCourseModuleHandler = {
  name: 'AddonModWiki',
  modName: 'wiki',
  isEnabled: () => true,
  page: 'AddonModWikiIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a wiki on the device. */
export const wikiDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModWiki',
  modName: 'wiki',
  component: 'mod_wiki',
  isEnabled: () => true,
  download: async ({ id }, courseId, options) =>
    (await import('./services/wiki-download')).downloadWiki(id, courseId, options),
};

/** Addresses of pages, of their list, of their forms, and of pages that nobody has written yet. */
export const pageLinks: CoreContentLinksHandler = {
  name: 'AddonModWikiPages',
  priority: 1,
  handles: (url) => /\/mod\/wiki\/(view|map|edit|create)\.php/.test(url),
  isEnabled: (_siteId, url, { pageid, wid, swid, title }) =>
    url.includes('/create.php') ? Number(wid || swid) > 0 && !!title : Number(pageid) > 0,
  getActions: (_siteIds, url, _params, courseId) => [
    {
      action: async (siteId, pages) => {
        const { findTarget } = await import('./services/links');
        const { name, params: place } = await findTarget(url, siteId, courseId);
        await pages.push(name, place);
      },
    },
  ],
};

/** Sends what was written without a network. */
export const wikiSync = outboxJob(
  'AddonModWiki',
  async () => (await import('./services/wiki-sync')).AddonModWikiSync.instance,
);
