import { Injectable } from '@angular/core';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { isTitle } from './titles';
import { AddonModWiki, AddonModWikiProvider } from './wiki';
import { AddonModWikiOfflinePage, WIKI_OUTBOX } from './wiki-offline';

type Entry = CoreOutboxEntry<AddonModWikiOfflinePage>;

/** Sends the new pages of wikis. Pages that the site has are only changed while it can be reached. */
@Injectable({ providedIn: 'root' })
export class AddonModWikiSyncProvider extends CoreActivityOutboxSync<AddonModWikiOfflinePage> {
  constructor() {
    super(WIKI_OUTBOX, AddonModWikiProvider.COMPONENT, 'addon_mod_wiki_auto_synced');
  }

  protected getEventData(item: string): object {
    return { wikiId: Number(item) };
  }

  protected placeOf({ data: { courseId, cmId } }: Entry): { courseId: number; cmId: number } {
    return { courseId, cmId };
  }

  protected async send({ data }: Entry, siteId: string): Promise<void> {
    await AddonModWiki.instance.addPage(data, siteId);
  }

  /** A title stands only once in a subwiki: the page is the one that was sent, if it says the same. */
  protected override async hasArrived({ data }: Entry, siteId: string): Promise<boolean> {
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    const place = { id: data.wikiId, coursemodule: data.cmId };
    const pages = await AddonModWiki.instance.getPages(place, data, options);
    const id = pages.find(({ title }) => isTitle(title, data.title))?.id;
    if (!id) {
      return false;
    }
    const { cachedcontent } = await AddonModWiki.instance.getPage(id, { cmId: data.cmId, ...options });
    return wordsOf(cachedcontent).includes(wordsOf(data.content));
  }

  protected override async getWarning({ data }: Entry, reason: string): Promise<string> {
    const name = CoreTextUtils.instance.escapeHTML(data.title);
    return Translate.instance.instant('addon.mod_wiki.pagerefused', { name, reason });
  }
}

export class AddonModWikiSync extends makeSingleton(AddonModWikiSyncProvider) {}

/** The site cleans the markup, and makes links of names in brackets. */
function wordsOf(html: string): string {
  return CoreTextUtils.instance
    .cleanTags(html, true)
    .replace(/\[\[|\]\]|\s+/g, '')
    .trim();
}
