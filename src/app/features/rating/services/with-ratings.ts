/*
 * Wraps the synchronisation of an activity so that waiting ratings are sent along with its own
 * data. Each call runs both side by side and merges their outcome into one result.
 */
import type { CoreActivitySync } from '@/core/courses/frame/activity-frame';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { CoreRatingOffline, CoreRatingPlace } from './rating-offline';
import { CoreRatingProvider } from './rating';
import { CoreRatingSync, CoreRatingSyncProvider } from './rating-sync';

/** The synchronisation of an activity whose entries people rate: the ratings go with what they wrote. */
export function withRatings(sync: CoreActivitySync, place: () => CoreRatingPlace): CoreActivitySync {
  const both = async (own: Promise<CoreSyncResult | undefined>, retryRefused = false): Promise<CoreSyncResult> => {
    // Asked before anything is sent, because afterwards the outbox may be empty and `updated`
    // would miss the ratings.
    const hadRatings = CoreRatingOffline.instance.hasRatings(place());
    const [result, warnings] = await Promise.all([
      own,
      hadRatings.then((had) => (had ? CoreRatingSync.instance.syncRatings(place(), undefined, retryRefused) : [])),
    ]);
    return {
      updated: !!result?.updated || (await hadRatings),
      warnings: [...(result?.warnings ?? []), ...warnings],
    };
  };
  return {
    autoSynced: [sync.autoSynced, CoreRatingSyncProvider.SYNCED_EVENT, CoreRatingProvider.RATING_SAVED_EVENT].flat(),
    sync: (activityId) => both(sync.sync(activityId)),
    // Only this one also tries ratings again that the site has refused.
    syncNow: (activityId) => both(sync.syncNow(activityId), true),
    syncIfNeeded: (activityId) => both(sync.syncIfNeeded(activityId)),
  };
}
