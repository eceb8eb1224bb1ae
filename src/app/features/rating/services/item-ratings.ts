import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import type { CoreRatingGiven } from './rating-info';
import type { CoreRatingPlace } from './rating-offline';

/** An item whose ratings are listed. */
export interface CoreRatedItem extends Omit<CoreRatingPlace, 'itemSetId'> {
  itemId: number;
  scaleId: number;
}

/** All ratings of an item, the oldest first. Sites refuse those who may only see their own. */
export async function readItemRatings(item: CoreRatedItem, options: CoreReadOptions = {}): Promise<CoreRatingGiven[]> {
  const site = await CoreSites.instance.getSite(options.siteId);
  const { ratings } = await site.read<{ ratings: CoreRatingGiven[] }>(
    'core_rating_get_item_ratings',
    {
      contextlevel: item.contextLevel,
      instanceid: item.instanceId,
      component: item.component,
      ratingarea: item.ratingArea,
      itemid: item.itemId,
      scaleid: item.scaleId,
      sort: 'timemodified',
    },
    {
      component: item.component,
      componentId: item.instanceId,
      ...getReadingStrategyPreSets(options.readingStrategy),
    },
  );
  return ratings;
}
