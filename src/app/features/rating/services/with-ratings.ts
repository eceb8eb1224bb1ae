import type { CoreActivitySync } from '@/core/courses/frame/activity-frame';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { CoreRatingOffline, CoreRatingPlace } from './rating-offline';
import { CoreRatingSync } from './rating-sync';

/** The synchronisation of an activity whose entries people rate: the ratings go with what they wrote. */
export function withRatings(sync: CoreActivitySync, place: () => CoreRatingPlace): CoreActivitySync {
  const both = async (own: Promise<CoreSyncResult | undefined>): Promise<CoreSyncResult> => {
    const hadRatings = CoreRatingOffline.instance.hasRatings(place());
    const [result, warnings] = await Promise.all([
      own,
      hadRatings.then((had) => (had ? CoreRatingSync.instance.syncRatings(place()) : [])),
    ]);
    return {
      updated: !!result?.updated || (await hadRatings),
      warnings: [...(result?.warnings ?? []), ...warnings],
    };
  };
  return {
    autoSynced: sync.autoSynced,
    sync: (activityId) => both(sync.sync(activityId)),
    syncNow: (activityId) => both(sync.syncNow(activityId)),
    syncIfNeeded: (activityId) => both(sync.syncIfNeeded(activityId)),
  };
}
