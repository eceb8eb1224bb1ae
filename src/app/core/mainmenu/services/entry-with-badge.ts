import { CoreInit } from '@/singletons/companions';
import type { CoreMainMenuHandlerData } from './mainmenu-delegate';

/** Keeps the number of an entry true. */
export interface CoreMainMenuCounter {
  follow(entry: CoreMainMenuHandlerData): void;
}

/**
 * For `getDisplayData` of an entry that has a number.
 *
 * @param load Loads what counts, once the first screen is there.
 */
export function entryWithBadge(
  describe: () => CoreMainMenuHandlerData,
  load: () => Promise<CoreMainMenuCounter>,
): () => CoreMainMenuHandlerData {
  // The menu asks again whenever something about the site changes, and shows only the last entry.
  let latest: CoreMainMenuHandlerData;
  return () => {
    latest = { ...describe(), showBadge: true, badge: '', loading: true };
    void CoreInit.instance.firstScreenShown.then(load).then((counter) => counter.follow(latest));
    return latest;
  };
}
