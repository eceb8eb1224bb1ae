import { Injectable } from '@angular/core';
import { CoreWSError, CoreWSErrorSource } from '@/classes/errors';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreOutboxPlace, CoreOutboxSync } from '@/services/sync/outbox-sync';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { readItemRatings } from './item-ratings';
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

/** Milliseconds in which nobody rates the same on another device. */
const JUST_NOW = 60_000;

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

  /**
   * One rates on several devices: what waited here mustn't replace a later rating. Only the list of all ratings tells,
   * for those who may read it.
   */
  protected override async readPlace(
    entry: CoreOutboxEntry<CoreRatingChange>,
    siteId: string,
  ): Promise<CoreOutboxPlace | undefined> {
    const { itemId, scaleId, former } = entry.data;
    if (former === undefined || Date.now() - entry.time < JUST_NOW) {
      return undefined;
    }
    const options = { siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    const item = { ...readItemSetKey(entry.item), itemId, scaleId };
    const [ratings, me] = await Promise.all([
      readItemRatings(item, options).catch((error: unknown) => {
        if (isWebServiceError(error)) {
          return undefined;
        }
        throw error;
      }),
      CoreSites.instance.getSite(siteId).then((site) => site.getUserId()),
    ]);
    const mark = markOf(scaleId, ratings?.find(({ userid }) => userid === me)?.rating);
    // One that was sent without an answer is the user's own.
    const known = [former, ...entry.earlier.map(({ data }) => data.name)];
    return ratings && { mark, isUntouched: known.some((rating) => mark === markOf(scaleId, rating)) };
  }

  protected override async markOf({ data }: CoreOutboxEntry<CoreRatingChange>): Promise<string> {
    return markOf(data.scaleId, data.name);
  }

  protected override getConflict(): string {
    return Translate.instance.instant('core.changedonsite');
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

/** Some sites write points as "9 / 10". */
function markOf(scaleId: number, rating = ''): string {
  return scaleId > 0 && rating ? String(parseFloat(rating)) : rating.trim();
}

export class CoreRatingSync extends makeSingleton(CoreRatingSyncProvider) {}
