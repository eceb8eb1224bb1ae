/*
 * Makes the tags of a site reachable: through an entry in the main menu, through links to its tag
 * pages, and by showing the courses that have a tag. Both link handlers recognise the index
 * address and share it by its parameters: with an id or a tag it opens that tag, without them it
 * becomes a search. Heavier code is imported only when a handler is used.
 */
import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import type { CoreTagAreaHandler } from '@/core/tag/services/tag-area-delegate';
import { CoreSites } from '@/singletons/companions';
import { areTagsAvailable } from './services/available';

/** The way to the tags of the site. */
export const tagMenuEntry: CoreMainMenuHandler = {
  name: 'CoreTag',
  priority: 300,
  isEnabled: () => areTagsAvailable(),
  getDisplayData: () => ({ icon: 'pricetags', title: 'core.tag.tags', page: 'tags', class: 'core-tag-search-handler' }),
};

/**
 * Parsing and component come from the same module, which the loader evaluates only once however
 * often this is called.
 */
const courseArea = () => import('@/core/courses/components/tag-area/tag-area');

/** Courses that have a tag. What belongs to features is shown by them. */
export const courseTagArea: CoreTagAreaHandler = {
  name: 'CoreCourseTagArea',
  type: 'core/course',
  isEnabled: () => true,
  parseContent: async (content) => (await courseArea()).parseTaggedCourses(content),
  getComponent: async () => (await courseArea()).CoreCourseTagAreaComponent,
};

/** /tag/index.php?tc=1&tag=crabs: what has a tag. */
export const tagLinks: CoreContentLinksHandler = {
  name: 'CoreTagIndexLink',
  handles: (url) => /\/tag\/index\.php/.test(url),
  // The parameters are checked first, so the site is looked up only for links that name a tag.
  isEnabled: async (siteId, _url, { id, tag }) => !!(id || tag) && areTagsShownIn(siteId),
  getActions: (_siteIds, url) => [
    {
      action: async (_siteId, pages) => {
        const { readTagUrl } = await import('./services/tag');
        await pages.push('CoreTagIndexPage', readTagUrl(url));
      },
    },
  ],
};

/** /tag/search.php?query=crabs: a search for tags. /tag/index.php without a tag leads there too. */
export const tagSearchLinks: CoreContentLinksHandler = {
  name: 'CoreTagSearchLink',
  handles: (url) => /\/tag\/(search|index)\.php/.test(url),
  // The exact opposite of the condition above, so an index address never gets both handlers:
  // "?tc=1" comes here, "?tc=1&tag=crabs" doesn't.
  isEnabled: (siteId, _url, { id, tag }) => !id && !tag && areTagsShownIn(siteId),
  // A missing, empty or zero collection becomes undefined, which also keeps NaN out of the page's
  // parameters.
  getActions: (_siteIds, _url, { query, tc }) => [
    { action: (_siteId, pages) => pages.push('CoreTagSearchPage', { query, collectionId: Number(tc) || undefined }) },
  ],
};

async function areTagsShownIn(siteId: string): Promise<boolean> {
  // Asks about the site of the link, which need not be the one in use.
  return areTagsAvailable(await CoreSites.instance.getSite(siteId));
}
