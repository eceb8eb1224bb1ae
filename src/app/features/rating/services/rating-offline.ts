import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxEntry } from '@/services/sync/outbox';
import { makeSingleton } from '@/singletons/singleton';

/** The items that are shown and synchronised together, such as the posts of a discussion. */
export interface CoreRatingItemSet {
  /** The activity: "mod_forum". */
  component: string;
  ratingArea: string;
  contextLevel: string;
  /** The number of the module. */
  instanceId: number;
  itemSetId: number;
}

/** All of them in an activity. */
export type CoreRatingPlace = Omit<CoreRatingItemSet, 'itemSetId'> & Partial<Pick<CoreRatingItemSet, 'itemSetId'>>;

/** What the site has to know of a rating, beside the place of its item. */
export interface CoreRatingChange {
  itemId: number;
  rating: number;
  ratedUserId: number;
  scaleId: number;
  aggregateMethod: number;
  /** The rating as people read it; empty when it takes one back. */
  name?: string;
  /** The user's rating before, as people read it: what was given on another device since isn't replaced. */
  former?: string;
}

export const RATING_OUTBOX = new CoreOutbox<CoreRatingChange>('CoreRating');

/** The ratings that the site doesn't have yet. */
@Injectable({ providedIn: 'root' })
export class CoreRatingOfflineProvider {
  async hasRatings(place: CoreRatingPlace, siteId?: string): Promise<boolean> {
    return (await this.getItemSets(place, siteId)).length > 0;
  }

  getRating(
    set: CoreRatingItemSet,
    itemId: number,
    siteId?: string,
  ): Promise<CoreOutboxEntry<CoreRatingChange> | undefined> {
    return RATING_OUTBOX.get(itemSetKey(set), itemId, siteId);
  }

  /** The sets of an activity, or the one, in which something waits. */
  async getItemSets(place: CoreRatingPlace, siteId?: string): Promise<CoreRatingItemSet[]> {
    const keys = new Set((await RATING_OUTBOX.list(undefined, siteId)).map(({ item }) => item));
    return Array.from(keys, readItemSetKey).filter((set) =>
      (Object.keys(set) as (keyof CoreRatingItemSet)[]).every(
        (name) => place[name] === undefined || place[name] === set[name],
      ),
    );
  }
}

export class CoreRatingOffline extends makeSingleton(CoreRatingOfflineProvider) {}

/** The set as an item of the outbox. */
export function itemSetKey(set: CoreRatingItemSet): string {
  return [set.component, set.ratingArea, set.contextLevel, set.instanceId, set.itemSetId].join('/');
}

export function readItemSetKey(key: string): CoreRatingItemSet {
  const [component, ratingArea, contextLevel, instanceId, itemSetId] = key.split('/');
  return { component, ratingArea, contextLevel, instanceId: Number(instanceId), itemSetId: Number(itemSetId) };
}
