import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModWikiOwner, isOwnedBy } from './wiki-records';

/** A page that the site doesn't have yet. Its title tells it from the others of its subwiki. */
export interface AddonModWikiOfflinePage extends AddonModWikiOwner {
  wikiId: number;
  cmId: number;
  courseId: number;
  /** Plain text. */
  title: string;
  content: string;
}

export type AddonModWikiStoredPage = CoreOutboxEntry<AddonModWikiOfflinePage>;

/** By wiki. */
export const WIKI_OUTBOX = new CoreOutbox<AddonModWikiOfflinePage>('AddonModWiki');

const keyOf = ({ groupid, userid }: AddonModWikiOwner, title: string): string => `${groupid}/${userid}/${title}`;

/** The new pages that a site lacks. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class AddonModWikiOfflineProvider {
  /** Those of a subwiki, the oldest first. */
  async getPages(wikiId: number, owner: AddonModWikiOwner, siteId?: string): Promise<AddonModWikiStoredPage[]> {
    const isOwn = isOwnedBy(owner);
    return (await WIKI_OUTBOX.list(wikiId, siteId)).filter(({ data }) => isOwn(data));
  }

  getPage(
    wikiId: number,
    owner: AddonModWikiOwner,
    title: string,
    siteId?: string,
  ): Promise<AddonModWikiStoredPage | undefined> {
    return WIKI_OUTBOX.get(wikiId, keyOf(owner, title), siteId);
  }

  hasPages(wikiId: number, siteId?: string): Promise<boolean> {
    return WIKI_OUTBOX.has(wikiId, siteId);
  }
}

export class AddonModWikiOffline extends makeSingleton(AddonModWikiOfflineProvider) {}

/** A page as the outbox takes it. A later one with its title takes its place. */
export function pageChange(page: AddonModWikiOfflinePage): CoreOutboxChange<AddonModWikiOfflinePage> {
  const { wikiId: item, courseId, cmId, title, content } = page;
  const written = [`<p>${CoreTextUtils.instance.escapeHTML(title)}</p>`, content];
  return { item, key: keyOf(page, title), data: page, about: { courseId, cmId, written } };
}
