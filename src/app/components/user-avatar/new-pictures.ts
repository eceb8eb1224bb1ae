import { signal } from '@angular/core';
import { CoreSites } from '@/singletons/companions';

const pictures = signal<ReadonlyMap<string, string>>(new Map());

/** From now on every avatar of the person shows this picture, also those of records that name an older one. */
export function showNewPicture(userId: number, url: string, siteId = CoreSites.instance.getCurrentSiteId()): void {
  pictures.update((all) => new Map(all).set(`${siteId} ${userId}`, url));
}

/** The newest picture of a person of the current site, if it changed since the app was opened. */
export function newPictureOf(userId: number | undefined): string | undefined {
  return pictures().size ? pictures().get(`${CoreSites.instance.getCurrentSiteId()} ${userId}`) : undefined;
}
