import { Injectable } from '@angular/core';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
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

  protected async send(entry: Entry, siteId: string): Promise<void> {
    // Written anew while nobody knew whether the site had the former text: a title stands only once in a subwiki.
    const former = entry.earlier.length ? await this.findEarlier(entry, siteId) : undefined;
    await (former === undefined
      ? AddonModWiki.instance.addPage(entry.data, siteId)
      : AddonModWiki.instance.savePage(former, entry.data.content, undefined, siteId));
  }

  protected override async findSame({ data }: Entry, options: CoreReadOptions): Promise<number[]> {
    const place = { id: data.wikiId, coursemodule: data.cmId };
    const pages = await AddonModWiki.instance.getPages(place, data, options);
    const id = pages.find(({ title }) => isTitle(title, data.title))?.id;
    if (!id) {
      return [];
    }
    const { cachedcontent } = await AddonModWiki.instance.getPage(id, { cmId: data.cmId, ...options });
    return wordsOf(cachedcontent) === wordsOf(data.content) ? [id] : [];
  }

  protected override async getWarning({ data }: Entry, reason: string): Promise<string> {
    const name = CoreTextUtils.instance.escapeHTML(data.title);
    return Translate.instance.instant('addon.mod_wiki.pagerefused', { name, reason });
  }
}

export class AddonModWikiSync extends makeSingleton(AddonModWikiSyncProvider) {}

/** Without what the site adds when it shows a page: contents, ways to edit sections, links of names in brackets. */
function wordsOf(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  body.querySelectorAll('.wiki-toc, .wiki_edit_section').forEach((element) => element.remove());
  return CoreTextUtils.instance.cleanTags(body.innerHTML, true).replace(/\[\[|\]\]|\s+/g, '');
}
