export { CoreRatingAggregateComponent } from './components/aggregate/aggregate';
export { CoreRatingRateComponent } from './components/rate/rate';
export { CoreRating, CoreRatingProvider } from './services/rating';
export type { CoreRatingInfo, CoreRatingItem } from './services/rating-info';
export { CoreRatingOffline, CoreRatingOfflineProvider } from './services/rating-offline';
export type { CoreRatingItemSet, CoreRatingPlace } from './services/rating-offline';
export { CoreRatingSync, CoreRatingSyncProvider } from './services/rating-sync';
export { withRatings } from './services/with-ratings';
