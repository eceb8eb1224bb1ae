import { signal } from '@angular/core';
import { CoreSites } from '@/singletons/companions';

const pictures = signal<ReadonlyMap<string, string>>(new Map());

/** From now on every avatar of the person shows this picture, also those of records that name an older one. */
export function showNewPicture(userId: number, url: string, siteId = CoreSites.instance.getCurrentSiteId()): void {
  pictures.update((all) => new Map(all).set(`${siteId} ${userId}`, url));
}

/** The picture that a record of the current site names, or a newer one that was chosen since the app was opened. */
export function newestPicture(userId: number | undefined, url: string): string {
  const chosen = pictures().size && pictures().get(`${CoreSites.instance.getCurrentSiteId()} ${userId}`);
  return chosen && revisionOf(chosen) >= revisionOf(url) ? chosen : url;
}

/** Sites count the pictures of a person. */
function revisionOf(url: string): number {
  return Number(/[?&]rev=(\d+)/.exec(url)?.[1] ?? 0);
}
