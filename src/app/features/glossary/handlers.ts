import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModGlossaryIndexComponent;

/** A glossary's row in its course. */
export const glossaryRow: CoreCourseModuleHandler = {
  name: 'AddonModGlossary',
  modName: 'glossary',
  isEnabled: () => true,
  page: 'AddonModGlossaryIndexPage',
  getMainComponent: indexScreen,
};

const download = () => import('./services/glossary-download');

/** Keeps a glossary on the device. */
export const glossaryDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModGlossary',
  modName: 'glossary',
  component: 'mod_glossary',
  isEnabled: () => true,
  getDownloadSize: async ({ id }, courseId) => (await download()).getDownloadSize(id, courseId),
  download: async ({ id }, courseId, options) => (await download()).downloadGlossary(id, courseId, options),
};

/** Addresses of entries: sites put them under every word that a glossary explains. */
export const entryLinks: CoreContentLinksHandler = {
  name: 'AddonModGlossaryEntryLinks',
  handles: (url) => url.includes('/mod/glossary/showentry.php'),
  isEnabled: (_siteId, _url, { eid }) => Number(eid) > 0,
  getActions: (_siteIds, _url, { eid }, courseId) => [
    { action: (_siteId, pages) => pages.push('AddonModGlossaryEntryPage', { entryId: Number(eid), courseId }) },
  ],
};

/** Sends what was written without a network. */
export const glossarySync = outboxJob(
  'AddonModGlossary',
  async () => (await import('./services/glossary-sync')).AddonModGlossarySync.instance,
);
