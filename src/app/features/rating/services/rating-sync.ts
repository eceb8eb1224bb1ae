import { Injectable } from '@angular/core';
import { CoreWSError, CoreWSErrorSource } from '@/classes/errors';
import type { CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreOutboxSync } from '@/services/sync/outbox-sync';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import {
  CoreRatingChange,
  CoreRatingOffline,
  CoreRatingPlace,
  RATING_OUTBOX,
  itemSetKey,
  readItemSetKey,
} from './rating-offline';

interface AddRatingReply {
  success: boolean;
  /** All ratings of the item as one, where the user may see it. */
  aggregate?: string;
  count?: number;
  warnings?: CoreWSErrorSource[];
}

/** The site has a new rating of an item. */
export interface CoreRatingAggregateChangedData {
  contextLevel: string;
  instanceId: number;
  itemId: number;
  aggregate?: string;
  count?: number;
}

/** Sends ratings. */
@Injectable({ providedIn: 'root' })
export class CoreRatingSyncProvider extends CoreOutboxSync<CoreRatingChange> {
  /** Ratings of a set were sent or refused. Carries the `CoreRatingItemSet`. */
  static readonly SYNCED_EVENT = 'core_rating_synced';
  static readonly AGGREGATE_CHANGED_EVENT = 'core_rating_aggregate_changed';

  constructor() {
    // Screens follow SYNCED_EVENT, which comes after every synchronisation.
    super(RATING_OUTBOX, 'CoreRating', 'core_rating_auto_synced');
  }

  /** Sends the ratings of a set or of a whole activity, and gives what the user should know. */
  async syncRatings(place: CoreRatingPlace, siteId?: string, retryRefused = false): Promise<string[]> {
    const sets = await CoreRatingOffline.instance.getItemSets(place, siteId);
    const results = await Promise.all(
      sets.map(itemSetKey).map((item) => (retryRefused ? this.syncNow(item, siteId) : this.sync(item, siteId))),
    );
    return results.flatMap(({ warnings }) => warnings);
  }

  protected getEventData(item: string): object {
    return readItemSetKey(item);
  }

  protected async send({ item, data }: CoreOutboxEntry<CoreRatingChange>, siteId: string): Promise<void> {
    const { component, ratingArea, contextLevel, instanceId } = readItemSetKey(item);
    const site = await CoreSites.instance.getSite(siteId);
    const { success, aggregate, count, warnings } = await site.write<AddRatingReply>('core_rating_add_rating', {
      contextlevel: contextLevel,
      instanceid: instanceId,
      component,
      ratingarea: ratingArea,
      itemid: data.itemId,
      scaleid: data.scaleId,
      rating: data.rating,
      rateduserid: data.ratedUserId,
      aggregation: data.aggregateMethod,
    });
    if (!success) {
      throw new CoreWSError({ warningcode: 'notrated', ...warnings?.[0] });
    }
    const changed: CoreRatingAggregateChangedData = { contextLevel, instanceId, itemId: data.itemId, aggregate, count };
    CoreEvents.trigger(CoreRatingSyncProvider.AGGREGATE_CHANGED_EVENT, changed, siteId);
  }

  protected override async synchronise(item: string, siteId: string): Promise<CoreSyncResult> {
    const result = await super.synchronise(item, siteId);
    if (result.updated || result.warnings.length) {
      CoreEvents.trigger(CoreRatingSyncProvider.SYNCED_EVENT, readItemSetKey(item), siteId);
    }
    return result;
  }
}

export class CoreRatingSync extends makeSingleton(CoreRatingSyncProvider) {}
