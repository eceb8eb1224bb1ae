import { signal } from '@angular/core';
import { CoreError } from '@/classes/errors';
import type { SQLiteDBBatchStatement } from '@/classes/sqlitedb';
import { insertSql } from '@/classes/sqlitedb/sql';
import { CoreSites } from '@/singletons/companions';
import { CoreFileUploader, CoreFileUploaderFile, CoreUnsentFile, CoreUnsentItem } from '../file-uploader';
import { getErrorMessageFromError } from '../utils/text/errors';
import { KeyedLock } from '../utils/utils/promises';
import { OUTBOX_TABLE } from './outbox-table';

/** Rises when a site has refused something, and when that is sent again or gone. */
export const refusals = signal(0);

/** Where a change belongs, and what of it only the user can say again: shown when the site doesn't take it. */
export interface CoreOutboxAbout {
  courseId?: number;
  cmId?: number;
  /** What people call it, where it belongs to no course: with whom somebody talks. HTML. */
  place?: string;
  /** HTML. Escape what was typed as plain text. */
  written: readonly string[];
  /** It says something by itself, also without words: a rating, a tick. */
  isWhole?: boolean;
  /** What belongs together within an item, such as the answers of an attempt, is shown, copied and given up as one. */
  group?: string;
}

/** What the user did, for the outbox to keep. */
export interface CoreOutboxChange<Data> {
  /** What is synchronised in one go: a course, a forum, a discussion. */
  item: string | number;
  /** What the change is about. A later change with the same key takes its place; those without one add up. */
  key?: string | number;
  /** Kept as JSON. */
  data: Data;
  about: CoreOutboxAbout;
  /**
   * The files of its form. From now on they are kept on the device, for as long as the change. An empty list takes away
   * those on the site. Without a list nothing changes: the files of the change that this one replaces go on with it, and
   * those on the site stay.
   */
  files?: CoreFileUploaderFile[];
}

/** What a change said before the user wrote it anew. It was sent, but no answer came: the site may have it. */
export interface CoreOutboxVersion<Data> {
  readonly data: Data;
  readonly known: readonly number[];
  /** What the site says once it has arrived: see `CoreOutboxPlace`. */
  readonly mark?: string;
}

/** A change that the site doesn't have yet, or doesn't accept. */
export interface CoreOutboxEntry<Data> {
  readonly id: number;
  readonly item: string;
  readonly key?: string;
  readonly data: Data;
  readonly about: CoreOutboxAbout;
  /** When the user did it, in ms. */
  readonly time: number;
  /** See `getFiles` and `uploadFiles`. */
  readonly files: readonly CoreUnsentFile[];
  readonly filesId?: string;
  /** It was sent, but no answer came: the site may have it. */
  readonly maybeSent: boolean;
  /** The site has it. What stands there now, the device doesn't know yet. */
  readonly hasArrived: boolean;
  /** The numbers of what looked just like it on the site before it was sent. */
  readonly known: readonly number[];
  /** What the site says once it has arrived, as far as it was sent: see `CoreOutboxPlace`. */
  readonly mark?: string;
  /** The oldest first. */
  readonly earlier: readonly CoreOutboxVersion<Data>[];
  /** Why the site refused it. It isn't sent again until the user decides. */
  readonly refusal?: string;
}

/** A change can't be sent as it is. It is kept like one that the site refused. */
export class CoreUnsendableError extends CoreError {
  protected static override readonly kind: string = 'CoreUnsendableError';
}

interface OutboxRow {
  id: number;
  outbox: string;
  item: string;
  key: string | null;
  data: string;
  time: number;
  files: string;
  filesId: string | null;
  sending: number;
  refusal: string | null;
  about: string | null;
  known: string | null;
  mark: string | null;
  earlier: string | null;
}

const ARRIVED = 2;

/** The work of one feature that waits to be sent, in the database of each site. Sites are the current one by default. */
export class CoreOutbox<Data extends object> {
  /**
   * Files that go with a sent change must not be those of one that just took its place, and that one must know whether the
   * other was sent.
   */
  private readonly lock = new KeyedLock();

  constructor(readonly name: string) {}

  /**
   * Stores a change, and in the same batch what the feature writes beside it: a crash between the two would show
   * something that is never sent, or the reverse.
   */
  put(
    { item, key, data, about, files }: CoreOutboxChange<Data>,
    siteId = CoreSites.instance.getCurrentSiteId(),
    alongside: readonly SQLiteDBBatchStatement[] = [],
  ): Promise<void> {
    return this.lock.run(siteId, async () => {
      const db = await CoreSites.instance.getSiteDb(siteId);
      const former = key === undefined ? undefined : await this.get(item, key, siteId);
      const filesId = former?.filesId ?? (files && newId());
      const store = async (kept: readonly CoreUnsentFile[]) => {
        const { sql, params } = insertSql(OUTBOX_TABLE, {
          outbox: this.name,
          item: String(item),
          key: key === undefined ? null : String(key),
          data: JSON.stringify(data),
          about: JSON.stringify(about),
          time: Date.now(),
          files: JSON.stringify(kept),
          filesId: filesId ?? null,
          earlier: JSON.stringify(former ? versionsOf(former) : []),
        });
        await db.executeBatch([[sql, params], ...alongside]);
      };
      await (files && filesId
        ? CoreFileUploader.instance.keepFiles(this.ownerOfFiles(filesId, siteId), files, store)
        : store(former?.files ?? []));
    });
  }

  /** The changes of an item, or of all, in the order in which they were made. */
  async list(item?: string | number, siteId?: string): Promise<CoreOutboxEntry<Data>[]> {
    const conditions = { outbox: this.name, ...(item !== undefined && { item: String(item) }) };
    const db = await CoreSites.instance.getSiteDb(siteId);
    return (await db.getRecords<OutboxRow>(OUTBOX_TABLE, conditions, 'id')).map((row) => ({
      id: row.id,
      item: row.item,
      key: row.key ?? undefined,
      data: JSON.parse(row.data) as Data,
      about: row.about ? (JSON.parse(row.about) as CoreOutboxAbout) : wordsIn(row.data),
      time: row.time,
      files: JSON.parse(row.files) as CoreUnsentFile[],
      filesId: row.filesId ?? undefined,
      maybeSent: !!row.sending,
      hasArrived: row.sending === ARRIVED,
      known: JSON.parse(row.known ?? '[]') as number[],
      mark: row.mark ?? undefined,
      earlier: JSON.parse(row.earlier ?? '[]') as CoreOutboxVersion<Data>[],
      refusal: row.refusal ?? undefined,
    }));
  }

  async get(item: string | number, key: string | number, siteId?: string): Promise<CoreOutboxEntry<Data> | undefined> {
    return (await this.list(item, siteId)).find((entry) => entry.key === String(key));
  }

  /** Whether the site lacks something of the item, also something that it refused. */
  async has(item?: string | number, siteId?: string): Promise<boolean> {
    return (await this.list(item, siteId)).length > 0;
  }

  /** The items that have something to send. */
  async getWaitingItems(siteId?: string): Promise<string[]> {
    const waiting = (await this.list(undefined, siteId)).filter(({ refusal }) => refusal === undefined);
    return [...new Set(waiting.map(({ item }) => item))];
  }

  /**
   * Takes a change out, with its files: it was sent, or the user took it back. A newer change in its place stays. What
   * the feature writes beside it goes into the same batch.
   */
  remove(
    { id, filesId }: CoreOutboxEntry<Data>,
    siteId = CoreSites.instance.getCurrentSiteId(),
    alongside: readonly SQLiteDBBatchStatement[] = [],
  ): Promise<void> {
    return this.lock.run(siteId, async () => {
      const db = await CoreSites.instance.getSiteDb(siteId);
      await db.executeBatch([[`DELETE FROM ${OUTBOX_TABLE} WHERE id = ?`, [id]], ...alongside]);
      refusals.update((count) => count + 1);
      if (filesId && !(await db.countRecords(OUTBOX_TABLE, { filesId }))) {
        await CoreFileUploader.instance.removeKeptFiles(this.ownerOfFiles(filesId, siteId));
      }
    });
  }

  /**
   * Takes a change out that the site has never heard of. Gives whether it was one: otherwise the site may have it, and
   * the change stays, with what is known of its versions.
   */
  async takeBack(
    item: string | number,
    key: string | number,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<boolean> {
    const entry = await this.get(item, key, siteId);
    if (!entry || entry.earlier.length) {
      return false;
    }
    const db = await CoreSites.instance.getSiteDb(siteId);
    // Whoever is about to send it marks it first.
    const isGone = (await db.deleteRecords(OUTBOX_TABLE, { id: entry.id, sending: 0 })) > 0;
    if (isGone) {
      await this.remove(entry, siteId);
    }
    return isGone;
  }

  /** Takes a change out for a form that is still open: the files in its list stay on the device. */
  async giveBack(
    entry: CoreOutboxEntry<Data>,
    files: CoreFileUploaderFile[] = [],
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    if (entry.filesId) {
      await CoreFileUploader.instance.giveBackFiles(this.ownerOfFiles(entry.filesId, siteId), files);
    }
    await this.remove(entry, siteId);
  }

  /** The files of a change, for its form or a list. */
  async getFiles(
    { filesId, files }: CoreOutboxEntry<Data>,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<CoreFileUploaderFile[]> {
    return filesId ? CoreFileUploader.instance.getKeptFiles(this.ownerOfFiles(filesId, siteId), files) : [];
  }

  /** Uploads the files of a change into a draft area and gives its number; nothing when it isn't about files. */
  async uploadFiles(entry: CoreOutboxEntry<Data>, siteId: string): Promise<number | undefined> {
    const { filesId, files } = entry;
    if (!filesId) {
      return undefined;
    }
    try {
      return await CoreFileUploader.instance.uploadKeptFiles(this.ownerOfFiles(filesId, siteId), files);
    } catch (error) {
      if ((await this.getFiles(entry, siteId)).length < files.length) {
        // A file that is gone doesn't come back by itself.
        throw new CoreUnsendableError(getErrorMessageFromError(error));
      }
      throw error;
    }
  }

  /** The user wants what the site refused to be sent again: that of an item, or all. */
  async retryRefused(item?: string | number, siteId?: string): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    const conditions = { outbox: this.name, ...(item !== undefined && { item: String(item) }) };
    await db.updateRecords(OUTBOX_TABLE, { refusal: null }, conditions);
    refusals.update((count) => count + 1);
  }

  /**
   * Called before an entry is sent: should the app end before the answer, the next try can ask whether it arrived. Gives
   * whether it is still there.
   */
  markSending(
    { id, known, mark }: CoreOutboxEntry<Data>,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<boolean> {
    return this.lock.run(siteId, async () => {
      const db = await CoreSites.instance.getSiteDb(siteId);
      const state = { sending: 1, known: JSON.stringify(known), mark: mark ?? null };
      return (await db.updateRecords(OUTBOX_TABLE, state, { id })) > 0;
    });
  }

  async markArrived({ id }: CoreOutboxEntry<Data>, siteId?: string): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.updateRecords(OUTBOX_TABLE, { sending: ARRIVED }, { id });
  }

  async markRefused({ id }: CoreOutboxEntry<Data>, refusal: string, siteId?: string): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.updateRecords(OUTBOX_TABLE, { sending: 0, refusal }, { id });
    refusals.update((count) => count + 1);
  }

  private ownerOfFiles(filesId: string, siteId: string): CoreUnsentItem {
    return { component: this.name, id: filesId, siteId };
  }
}

/** All that may have arrived of a change that is replaced. */
function versionsOf<Data>({ data, known, mark, maybeSent, earlier }: CoreOutboxEntry<Data>): CoreOutboxVersion<Data>[] {
  return maybeSent ? [...earlier, { data, known, mark }] : [...earlier];
}

/** What has waited since before changes said what they are about: every text that can be words. */
function wordsIn(data: string): CoreOutboxAbout {
  const written: string[] = [];
  JSON.parse(data, (_, value: unknown) => {
    if (typeof value === 'string' && /[\s<]/.test(value)) {
      written.push(value);
    }
    return value;
  });
  return { written };
}

function newId(): string {
  return `${Date.now().toString(36)}${Math.random().toString(36).slice(2, 10)}`;
}
