import type { CoreSiteRequestPreSets } from '@/classes/site/types';

/** Where a reader of site data wants it from. */
export enum ReadingStrategy {
  OnlyCache = 0,
  /** A stored answer of any age; the site when there is none. */
  PreferCache = 1,
  OnlyNetwork = 2,
  /** A stored answer only when the site can't be asked. */
  PreferNetwork = 3,
}

/** What every operation that reads from a site takes. */
export interface CoreReadOptions {
  readingStrategy?: ReadingStrategy;
  /** The current site when absent. */
  siteId?: string;
}

/** The options of a request for a strategy; a new record each time, since requests change theirs. */
export function getReadingStrategyPreSets(strategy?: ReadingStrategy): CoreSiteRequestPreSets {
  switch (strategy) {
    case ReadingStrategy.OnlyCache:
      return { omitExpires: true, forceOffline: true };
    case ReadingStrategy.PreferCache:
      return { omitExpires: true };
    case ReadingStrategy.OnlyNetwork:
      return { getFromCache: false, emergencyCache: false };
    case ReadingStrategy.PreferNetwork:
      return { getFromCache: false };
    default:
      return {};
  }
}
