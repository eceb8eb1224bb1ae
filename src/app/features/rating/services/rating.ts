import { Injectable } from '@angular/core';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { CoreRatedItem, readItemRatings } from './item-ratings';
import type { CoreRatingGiven } from './rating-info';
import { CoreRatingChange, CoreRatingItemSet, itemSetKey } from './rating-offline';
import { CoreRatingSync } from './rating-sync';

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
    courseId?: number,
  ): Promise<boolean> {
    const label: string = Translate.instance.instant('core.rating.rating');
    const words = `${label}${Translate.instance.instant('core.labelsep')} ${change.name || Translate.instance.instant('core.none')}`;
    const about = {
      courseId,
      cmId: set.instanceId,
      written: [CoreTextUtils.instance.escapeHTML(words)],
      isWhole: true,
    };
    const wasSent = await CoreRatingSync.instance.save(
      { item: itemSetKey(set), key: change.itemId, data: change, about },
      siteId,
    );
    if (!wasSent) {
      CoreEvents.trigger(CoreRatingProvider.RATING_SAVED_EVENT, { ...set }, siteId);
    }
    return wasSent;
  }

  /** Who gave what, the oldest first. */
  getItemRatings(item: CoreRatedItem, options?: CoreReadOptions): Promise<CoreRatingGiven[]> {
    return readItemRatings(item, options);
  }
}

export class CoreRating extends makeSingleton(CoreRatingProvider) {}
