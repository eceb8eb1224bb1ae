import { Injectable } from '@angular/core';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { wordsOf } from '@/services/sync/content-marks';
import { CoreOutboxEntry, CoreUnsendableError } from '@/services/sync/outbox';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModGlossary, AddonModGlossaryProvider } from './glossary';
import { AddonModGlossaryOfflineEntry, GLOSSARY_OUTBOX } from './glossary-offline';

/** Sends the entries that people wrote without a network, glossary by glossary. */
@Injectable({ providedIn: 'root' })
export class AddonModGlossarySyncProvider extends CoreActivityOutboxSync<AddonModGlossaryOfflineEntry> {
  /** Something was sent that nobody had asked for. */
  static readonly AUTO_SYNCED = 'addon_mod_glossary_auto_synced';

  constructor() {
    super(GLOSSARY_OUTBOX, AddonModGlossaryProvider.COMPONENT, AddonModGlossarySyncProvider.AUTO_SYNCED);
  }

  /** The user gives up an entry. Gives whether the site has it all the same: nobody can delete it there by the app. */
  async discard(entry: CoreOutboxEntry<AddonModGlossaryOfflineEntry>, siteId: string): Promise<boolean> {
    const earlier = entry.maybeSent ? [...entry.earlier, entry] : entry.earlier;
    const arrived = await ignoreErrors(this.findEarlier({ ...entry, earlier }, siteId));
    await this.outbox.remove(entry, siteId);
    if (earlier.length) {
      (await CoreSites.instance.getSite(siteId)).noteChange();
    }
    return arrived !== undefined;
  }

  protected getEventData(item: string): object {
    return { glossaryId: Number(item) };
  }

  protected placeOf({ data }: CoreOutboxEntry<AddonModGlossaryOfflineEntry>): { courseId: number; cmId: number } {
    return { courseId: data.courseId, cmId: data.cmId };
  }

  protected async send(entry: CoreOutboxEntry<AddonModGlossaryOfflineEntry>, siteId: string): Promise<void> {
    const { glossaryId, concept, definition, options } = entry.data;
    const earlier = entry.earlier.length ? await this.findEarlier(entry, siteId) : undefined;
    if (earlier !== undefined) {
      // Saved again while nobody knew whether it had arrived. It did, and sites change no entries for the app.
      if ((await this.findSame(entry, { siteId })).includes(earlier)) {
        return;
      }
      throw new CoreUnsendableError(Translate.instance.instant('addon.mod_glossary.alreadysent'));
    }
    const attachmentsId = await this.outbox.uploadFiles(entry, siteId);
    try {
      const added = { glossaryId, concept, definition, options, attachmentsId };
      await AddonModGlossary.instance.addEntry(added, siteId);
    } catch (error) {
      // Others write too: the entry that stands in its way may not be in the list yet.
      (await CoreSites.instance.getSite(siteId)).noteChange();
      throw error;
    }
  }

  protected override async findSame(
    { data }: CoreOutboxEntry<AddonModGlossaryOfflineEntry>,
    options: CoreReadOptions,
  ): Promise<number[]> {
    const place = { id: data.glossaryId, coursemodule: data.cmId };
    const { entries } = await AddonModGlossary.instance.getEntries(place, { mode: 'newest' }, 0, options);
    const userId = (await CoreSites.instance.getSite(options.siteId)).getUserId();
    const wanted = [CoreTextUtils.instance.escapeHTML(data.concept), data.definition].map(wordsOf).join('\n');
    const isSame = ({ concept, definition }: { concept: string; definition: string }): boolean =>
      [concept, definition].map(wordsOf).join('\n') === wanted;
    return entries.filter((entry) => entry.userid === userId && isSame(entry)).map(({ id }) => id);
  }

  protected override async getWarning(
    { data }: CoreOutboxEntry<AddonModGlossaryOfflineEntry>,
    reason: string,
  ): Promise<string> {
    const name = CoreTextUtils.instance.escapeHTML(data.concept);
    return Translate.instance.instant('addon.mod_glossary.entryrefused', { name, reason });
  }
}

export class AddonModGlossarySync extends makeSingleton(AddonModGlossarySyncProvider) {}
