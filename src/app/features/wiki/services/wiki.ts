import { Injectable } from '@angular/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreActivityAnswers, CoreActivityReadOptions } from '@/core/courses/services/activity-answers';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type {
  AddonModWikiOwner,
  AddonModWikiPage,
  AddonModWikiPageEntry,
  AddonModWikiPageSource,
  AddonModWikiRecord,
  AddonModWikiSubwiki,
} from './wiki-records';

/** By which the site and the course know a wiki. */
export type AddonModWikiPlace = Pick<AddonModWikiRecord, 'id' | 'coursemodule'>;

/** A new page as the site takes it. */
export interface AddonModWikiPageToAdd extends AddonModWikiOwner {
  wikiId: number;
  /** Plain text. */
  title: string;
  content: string;
}

/** Wikis on the site. New pages that wait on the device: `wiki-offline.ts`. */
@Injectable({ providedIn: 'root' })
export class AddonModWikiProvider {
  /** Of files, drafts and the synchronisation. */
  static readonly COMPONENT = 'mod_wiki';
  /** The user has written in a page. Carries the number of the module, `cmId`. */
  static readonly PAGE_SAVED = 'addon_mod_wiki_page_saved';

  private readonly wikis = new CoreActivityRecords<AddonModWikiRecord>('mod_wiki_get_wikis_by_courses', 'wikis');
  private readonly answers = new CoreActivityAnswers(AddonModWikiProvider.COMPONENT);

  getWiki(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModWikiRecord> {
    return this.wikis.get(courseId, cmId, options);
  }

  /** The wikis of a course. */
  getWikis(courseId: number, options?: CoreReadOptions): Promise<AddonModWikiRecord[]> {
    return this.wikis.getAll(courseId, options);
  }

  /** Those that the user may read. */
  async getSubwikis(
    { id, coursemodule: cmId }: AddonModWikiPlace,
    options?: CoreReadOptions,
  ): Promise<AddonModWikiSubwiki[]> {
    const { subwikis } = await this.answers.read<{ subwikis: AddonModWikiSubwiki[] }>(
      'mod_wiki_get_subwikis',
      { wikiid: id },
      { cmId, ...options },
    );
    return subwikis;
  }

  async getPages(
    { id, coursemodule: cmId }: AddonModWikiPlace,
    { groupid, userid }: AddonModWikiOwner,
    options?: CoreReadOptions,
  ): Promise<AddonModWikiPageEntry[]> {
    const { pages } = await this.answers.read<{ pages: AddonModWikiPageEntry[] }>(
      'mod_wiki_get_subwiki_pages',
      { wikiid: id, groupid, userid, options: { includecontent: 0 } },
      { cmId, ...options },
    );
    return pages;
  }

  /** @param options `cmId`: 0 while nobody knows to which wiki the page belongs. */
  async getPage(pageId: number, options: CoreActivityReadOptions): Promise<AddonModWikiPage> {
    const { page } = await this.answers.read<{ page: AddonModWikiPage }>(
      'mod_wiki_get_page_contents',
      { pageid: pageId },
      options,
    );
    return page;
  }

  /** Those that the pages of a subwiki embed. */
  async getFiles(
    { id, coursemodule: cmId }: AddonModWikiPlace,
    { groupid, userid }: AddonModWikiOwner,
    options?: CoreReadOptions,
  ): Promise<CoreWSFileRecord[]> {
    const { files } = await this.answers.read<{ files: CoreWSFileRecord[] }>(
      'mod_wiki_get_subwiki_files',
      { wikiid: id, groupid, userid },
      { cmId, ...options },
    );
    return files;
  }

  // Writing. While somebody has a page open for it, the site refuses others.

  /** Fails while somebody else is writing. */
  getPageForEditing(pageId: number, section?: string): Promise<AddonModWikiPageSource> {
    return this.lock<AddonModWikiPageSource>({ pageid: pageId, section });
  }

  /** Goes on keeping others out. Gives the version that the page has by now. */
  async renewLock(pageId: number, section?: string): Promise<number> {
    return (await this.lock<{ version: number }>({ pageid: pageId, section, lockonly: 1 })).version;
  }

  /** Lets others in again. */
  async savePage(pageId: number, content: string, section?: string, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write('mod_wiki_edit_page', { pageid: pageId, content, section });
  }

  /** Gives the page's number. */
  async addPage({ wikiId, groupid, userid, title, content }: AddonModWikiPageToAdd, siteId?: string): Promise<number> {
    const site = await CoreSites.instance.getSite(siteId);
    const { pageid } = await site.write<{ pageid: number }>('mod_wiki_new_page', {
      title,
      content,
      contentformat: 'html',
      wikiid: wikiId,
      groupid,
      userid,
    });
    return pageid;
  }

  private async lock<Section>(args: Record<string, unknown>): Promise<Section> {
    const site = await CoreSites.instance.getSite();
    const { pagesection } = await site.write<{ pagesection: Section }>('mod_wiki_get_page_for_editing', args, {
      changesNothing: true,
      filter: false,
      rewriteurls: false,
    });
    return pagesection;
  }
}

export class AddonModWiki extends makeSingleton(AddonModWikiProvider) {}
