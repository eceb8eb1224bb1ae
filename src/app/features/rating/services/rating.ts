import { Injectable } from '@angular/core';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreRatingGiven } from './rating-info';
import { CoreRatingChange, CoreRatingItemSet, CoreRatingPlace, itemSetKey } from './rating-offline';
import { CoreRatingSync } from './rating-sync';

/** An item whose ratings are listed. */
export interface CoreRatedItem extends Omit<CoreRatingPlace, 'itemSetId'> {
  itemId: number;
  scaleId: number;
}

/** What people think of posts and entries. */
@Injectable({ providedIn: 'root' })
export class CoreRatingProvider {
  /** A rating waits on the device. Carries the `CoreRatingItemSet`. */
  static readonly RATING_SAVED_EVENT = 'core_rating_saved';

  /** Whether the current site lets the app show ratings. */
  isAvailable(): boolean {
    return !CoreSites.instance.getCurrentSite()?.isFeatureDisabled('NoDelegate_CoreRating');
  }

  /**
   * Rates an item: at once, or when the site can be reached. Fails when the site refuses.
   *
   * @returns Whether the site has it.
   */
  async addRating(
    set: CoreRatingItemSet,
    change: CoreRatingChange,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<boolean> {
    const wasSent = await CoreRatingSync.instance.save(
      {
        item: itemSetKey(set),
        key: change.itemId,
        data: change,
        about: { cmId: set.instanceId, written: [], isWhole: true },
      },
      siteId,
    );
    if (!wasSent) {
      CoreEvents.trigger(CoreRatingProvider.RATING_SAVED_EVENT, { ...set }, siteId);
    }
    return wasSent;
  }

  /** Who gave what, the oldest first. */
  async getItemRatings(item: CoreRatedItem, options: CoreReadOptions = {}): Promise<CoreRatingGiven[]> {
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
        cacheKey: cacheKey(item),
        component: item.component,
        componentId: item.instanceId,
        ...getReadingStrategyPreSets(options.readingStrategy),
      },
    );
    return ratings;
  }
}

export class CoreRating extends makeSingleton(CoreRatingProvider) {}

function cacheKey({ component, ratingArea, contextLevel, instanceId, itemId }: CoreRatedItem): string {
  return `CoreRating:${component}:${ratingArea}:${contextLevel}:${instanceId}:${itemId}`;
}
