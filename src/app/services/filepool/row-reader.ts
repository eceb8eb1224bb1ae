import type { SQLiteDB } from '@/classes/sqlitedb';
import { CoreError } from '@/classes/errors';

/** The condition that the file is one of those whose ids are given in JSON: the same statement for any number of them. */
export const ONE_OF_FILES = 'fileId IN (SELECT value FROM json_each(?))';

/**
 * Reads single rows. Those that are asked for at the same moment come with one statement: a course page wants to know
 * about all its files at once.
 */
export class RowReader<Row extends { fileId: string }> {
  protected readonly batches = new Map<string, { ids: Set<string>; rows: Promise<Map<string, Row>> }>();

  constructor(protected readonly readRows: (db: SQLiteDB, siteId: string, fileIds: string[]) => Promise<Row[]>) {}

  async find(db: SQLiteDB, siteId: string, fileId: string): Promise<Row | undefined> {
    let batch = this.batches.get(siteId);
    if (!batch) {
      const ids = new Set<string>();
      batch = { ids, rows: this.readLater(db, siteId, ids) };
      this.batches.set(siteId, batch);
    }
    batch.ids.add(fileId);

    return (await batch.rows).get(fileId);
  }

  /** Fails when there is no such row. */
  async get(db: SQLiteDB, siteId: string, fileId: string): Promise<Row> {
    const row = await this.find(db, siteId, fileId);
    if (!row) {
      throw new CoreError('No records found.');
    }
    return row;
  }

  protected async readLater(db: SQLiteDB, siteId: string, ids: Set<string>): Promise<Map<string, Row>> {
    // By then everybody who asks at this moment has added an id.
    await Promise.resolve();
    this.batches.delete(siteId);
    const rows = await this.readRows(db, siteId, [...ids]);
    return new Map(rows.map((row) => [row.fileId, row]));
  }
}
