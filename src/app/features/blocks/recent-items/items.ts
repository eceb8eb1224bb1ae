import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';

const MAX_ITEMS = 12;

/** An activity that the user has opened. Names are HTML. */
export interface RecentItem {
  id: number;
  name: string;
  modname: string;
  iconUrl?: string;
  cmid: number;
  courseid: number;
  coursename: string;
}

export async function getRecentItems({ siteId, readingStrategy }: CoreReadOptions = {}): Promise<RecentItem[]> {
  const site = await CoreSites.instance.getSite(siteId);
  const items = await site.read<(Omit<RecentItem, 'iconUrl'> & { icon?: string })[]>(
    'block_recentlyaccesseditems_get_recent_items',
    { limit: MAX_ITEMS },
    // Visits change it, and nobody notes each of them as a change.
    getReadingStrategyPreSets(readingStrategy ?? ReadingStrategy.PreferNetwork),
  );
  return items.map(({ icon, ...item }) => ({ ...item, iconUrl: sourceOf(icon) }));
}

/** The site sends a whole element. It is read without becoming part of the page. */
function sourceOf(icon = ''): string | undefined {
  const picture = new DOMParser().parseFromString(icon, 'text/html').querySelector('img');
  return picture?.getAttribute('src') ?? undefined;
}
