import { Injectable } from '@angular/core';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreSites, CoreSync, CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { filesOf, rulesOf } from '../fields/rules';
import { AddonModDataProvider } from './data';
import type { AddonModDataContent, AddonModDataEntry, AddonModDataField } from './data-records';

/** What an entry is to hold for a field. */
export interface AddonModDataStoredContent extends Omit<AddonModDataContent, 'files'> {
  type: string;
  /** How many of the change's files are its own; missing where they stay as they are on the site. */
  files?: number;
  /** Of an entry that the site has: the user has left it alone, so what others make of it stays. */
  isTheirs?: boolean;
  /** The mark of what the site had there before the user changed it. */
  before?: string;
}

/** Everything that the user has done to one entry since the site heard of it. */
export interface AddonModDataChange {
  courseId: number;
  cmId: number;
  /** Below 0 for an entry that the site doesn't have. */
  entryId: number;
  /** Of a new entry. */
  groupId: number;
  /** All of its fields, or none where they stay. */
  contents?: AddonModDataStoredContent[];
  /** The entry on the site that the user changed: its time. */
  basedOn?: number;
  approve?: boolean;
  deleted?: boolean;
}

export type AddonModDataPending = CoreOutboxEntry<AddonModDataChange>;

export const DATA_OUTBOX = new CoreOutbox<AddonModDataChange>('AddonModData');

/** What users did to entries and the site doesn't know. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class AddonModDataOfflineProvider {
  private lastId = 0;

  hasOfflineData(dataId: number, siteId?: string): Promise<boolean> {
    return DATA_OUTBOX.has(dataId, siteId);
  }

  /** What waits in a database, by the numbers of the entries. */
  async getChanges(dataId: number, siteId?: string): Promise<Map<number, AddonModDataPending>> {
    return new Map((await DATA_OUTBOX.list(dataId, siteId)).map((entry) => [entry.data.entryId, entry]));
  }

  getChange(dataId: number, entryId: number, siteId?: string): Promise<AddonModDataPending | undefined> {
    return DATA_OUTBOX.get(dataId, entryId, siteId);
  }

  /** A number that no other new entry has, nor had. */
  getFreeId(): number {
    return (this.lastId = Math.min(-Date.now(), this.lastId - 1));
  }

  /** The contents of a change, with its files; those that it doesn't touch are the entry's own. */
  async getContents(
    pending: AddonModDataPending,
    entry?: Pick<AddonModDataEntry, 'contents'>,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<Record<number, AddonModDataContent>> {
    const contents: Record<number, AddonModDataContent> = {};
    let first = 0;
    for (const { type: _type, files: count, isTheirs, before: _before, ...content } of pending.data.contents ?? []) {
      if (isTheirs && entry) {
        continue;
      }
      const own = { ...pending, files: pending.files.slice(first, first + (count ?? 0)) };
      const files =
        count === undefined ? (entry?.contents[content.fieldid]?.files ?? []) : await DATA_OUTBOX.getFiles(own, siteId);
      contents[content.fieldid] = { ...content, files };
      first += count ?? 0;
    }
    return contents;
  }

  /** The user doesn't want it any more. What is being sent can't be held back. */
  async discard(dataId: number, entryId: number, siteId?: string): Promise<void> {
    await CoreSync.instance.waitForSync(AddonModDataProvider.COMPONENT, dataId, siteId);
    const pending = await this.getChange(dataId, entryId, siteId);
    if (pending) {
      await DATA_OUTBOX.remove(pending, siteId);
    }
  }
}

export class AddonModDataOffline extends makeSingleton(AddonModDataOfflineProvider) {}

/** A later change of an entry takes the place of the one before, and has to hold all of it. */
export function toOutboxChange(
  dataId: number,
  data: AddonModDataChange,
  files?: CoreFileUploaderFile[],
): CoreOutboxChange<AddonModDataChange> {
  const { courseId, cmId, entryId, contents = [] } = data;
  const written = data.deleted ? [] : contents.filter(({ isTheirs }) => !isTheirs).flatMap(describe);
  return { item: dataId, key: entryId, data, about: { courseId, cmId, written }, files };
}

/** What somebody has entered, as the outbox keeps it. */
export function toStoredContents(
  fields: readonly AddonModDataField[],
  contents: Readonly<Record<number, AddonModDataContent>>,
  hasNewFiles: (field: AddonModDataField) => boolean,
): { contents: AddonModDataStoredContent[]; files: CoreFileUploaderFile[] } {
  const files: CoreFileUploaderFile[] = [];
  return {
    files,
    contents: fields.map((field) => {
      const { files: _files, ...content } = contents[field.id] ?? { fieldid: field.id, content: null };
      const own = rulesOf(field).filesPart && hasNewFiles(field) ? filesOf(contents[field.id]) : undefined;
      files.push(...(own ?? []));
      return { ...content, type: field.type, files: own?.length };
    }),
  };
}

/** HTML of what only the user can say again: a date or a choice is told without its field. */
function describe({ type, content, content1 }: AddonModDataStoredContent): string[] {
  if (!content && !content1) {
    return [];
  }
  switch (type) {
    case 'textarea':
      return [content ?? ''];
    case 'date':
    case 'file':
      return [];
    case 'picture':
      return content1 ? [CoreTextUtils.instance.plainToHtml(content1)] : [];
    case 'checkbox':
    case 'multimenu':
      return [CoreTextUtils.instance.plainToHtml(content!.replaceAll('##', ', '))];
    default:
      return [CoreTextUtils.instance.plainToHtml([content, content1].filter(Boolean).join(', '))];
  }
}
