import type { SQLiteDBBatchStatement } from '@/classes/sqlitedb';
import { insertSql } from '@/classes/sqlitedb/sql';
import { CoreFile, CoreSites } from '@/singletons/companions';
import { ignoreErrors } from '../utils/utils/promises';
import { OUTBOX_TABLE } from './outbox-table';

/** What the user did, for the outbox to keep. */
export interface CoreOutboxChange<Data> {
  /** What is synchronised in one go: a course, a forum, a discussion. */
  item: string | number;
  /** What the change is about. A later change with the same key takes its place; those without one add up. */
  key?: string | number;
  /** Kept as JSON. */
  data: Data;
  /** The folder with its files, in the device's file area. It goes with the change. */
  folder?: string;
}

/** A change that the site doesn't have yet, or doesn't accept. */
export interface CoreOutboxEntry<Data> {
  readonly id: number;
  readonly item: string;
  readonly key?: string;
  readonly data: Data;
  /** When the user did it, in ms. */
  readonly time: number;
  readonly folder?: string;
  /** It was sent, but no answer came: the site may have it. */
  readonly maybeSent: boolean;
  /** Why the site refused it. It isn't sent again until the user decides. */
  readonly refusal?: string;
}

interface OutboxRow {
  id: number;
  outbox: string;
  item: string;
  key: string | null;
  data: string;
  time: number;
  folder: string | null;
  sending: number;
  refusal: string | null;
}

/** The work of one feature that waits to be sent, in the database of each site. Sites are the current one by default. */
export class CoreOutbox<Data extends object> {
  constructor(readonly name: string) {}

  /**
   * Stores a change, and in the same batch what the feature writes beside it: a crash between the two would show
   * something that is never sent, or the reverse.
   */
  async put(
    { item, key, data, folder }: CoreOutboxChange<Data>,
    siteId?: string,
    alongside: readonly SQLiteDBBatchStatement[] = [],
  ): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    const former = key === undefined ? undefined : await this.get(item, key, siteId);
    const { sql, params } = insertSql(OUTBOX_TABLE, {
      outbox: this.name,
      item: String(item),
      key: key === undefined ? null : String(key),
      data: JSON.stringify(data),
      time: Date.now(),
      folder: folder ?? null,
    });
    await db.executeBatch([[sql, params], ...alongside]);
    if (former?.folder && former.folder !== folder) {
      await removeFiles(former.folder);
    }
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
      time: row.time,
      folder: row.folder ?? undefined,
      maybeSent: !!row.sending,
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
  async remove(
    { id, folder }: CoreOutboxEntry<Data>,
    siteId?: string,
    alongside: readonly SQLiteDBBatchStatement[] = [],
  ): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.executeBatch([[`DELETE FROM ${OUTBOX_TABLE} WHERE id = ?`, [id]], ...alongside]);
    if (folder) {
      await removeFiles(folder);
    }
  }

  /** The user wants what the site refused to be sent again: that of an item, or all. */
  async retryRefused(item?: string | number, siteId?: string): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    const conditions = { outbox: this.name, ...(item !== undefined && { item: String(item) }) };
    await db.updateRecords(OUTBOX_TABLE, { refusal: null }, conditions);
  }

  /** Called before an entry is sent: should the app end before the answer, the next try can ask whether it arrived. */
  async markSending({ id }: CoreOutboxEntry<Data>, siteId?: string): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.updateRecords(OUTBOX_TABLE, { sending: 1 }, { id });
  }

  async markRefused({ id }: CoreOutboxEntry<Data>, refusal: string, siteId?: string): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.updateRecords(OUTBOX_TABLE, { sending: 0, refusal }, { id });
  }
}

/** After the row: a row without its files would be sent without them. */
async function removeFiles(folder: string): Promise<void> {
  await ignoreErrors(CoreFile.instance.removeDir(folder));
}
