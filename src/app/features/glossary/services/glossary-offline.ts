import { Injectable } from '@angular/core';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModGlossaryEntryOptions } from './glossary-records';

/** An entry that the site doesn't have yet. */
export interface AddonModGlossaryOfflineEntry {
  glossaryId: number;
  cmId: number;
  courseId: number;
  /** In seconds: tells the entries of a glossary apart, also when their concept changes. */
  timecreated: number;
  /** Plain text. */
  concept: string;
  definition: string;
  options: Partial<AddonModGlossaryEntryOptions>;
}

export type AddonModGlossaryStoredEntry = CoreOutboxEntry<AddonModGlossaryOfflineEntry>;

/** By glossary. */
export const GLOSSARY_OUTBOX = new CoreOutbox<AddonModGlossaryOfflineEntry>('AddonModGlossary');

/** Entries that the site lacks. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class AddonModGlossaryOfflineProvider {
  /** Those of a glossary, the oldest first. */
  getEntries(glossaryId: number, siteId?: string): Promise<AddonModGlossaryStoredEntry[]> {
    return GLOSSARY_OUTBOX.list(glossaryId, siteId);
  }

  getEntry(glossaryId: number, timeCreated: number, siteId?: string): Promise<AddonModGlossaryStoredEntry | undefined> {
    return GLOSSARY_OUTBOX.get(glossaryId, timeCreated, siteId);
  }

  /** A time that no other entry of the glossary has. */
  async getFreeTime(glossaryId: number, siteId?: string): Promise<number> {
    const taken = (await this.getEntries(glossaryId, siteId)).map(({ data }) => data.timecreated);
    return Math.max(Math.floor(Date.now() / 1000), ...taken.map((time) => time + 1));
  }
}

export class AddonModGlossaryOffline extends makeSingleton(AddonModGlossaryOfflineProvider) {}

/** A later one with the same time takes the place of an entry. */
export function entryChange(
  entry: AddonModGlossaryOfflineEntry,
  files?: CoreFileUploaderFile[],
): CoreOutboxChange<AddonModGlossaryOfflineEntry> {
  const { glossaryId: item, timecreated: key, courseId, cmId, concept, definition } = entry;
  const written = [`<p>${CoreTextUtils.instance.escapeHTML(concept)}</p>`, definition];
  return { item, key, data: entry, about: { courseId, cmId, written }, files };
}
