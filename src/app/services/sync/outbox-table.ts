import { SiteDbSchema, registerSiteSchema } from '../sites/schemas';

export const OUTBOX_TABLE = 'outbox';

/** What users did without a network. It is nowhere else, so it must not be cleared to free space. */
export const OUTBOX_SCHEMA: SiteDbSchema = {
  name: 'CoreOutbox',
  version: 4,
  tables: [
    {
      name: OUTBOX_TABLE,
      columns: [
        // Never used again: a change that replaces another one must not be taken for it.
        { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
        { name: 'outbox', type: 'TEXT', notNull: true },
        { name: 'item', type: 'TEXT', notNull: true },
        { name: 'key', type: 'TEXT' },
        { name: 'data', type: 'TEXT', notNull: true },
        { name: 'time', type: 'INTEGER', notNull: true },
        // The files that the change names, and under which id they are kept.
        { name: 'files', type: 'TEXT', notNull: true },
        { name: 'filesId', type: 'TEXT' },
        { name: 'sending', type: 'INTEGER', notNull: true, default: 0 },
        { name: 'refusal', type: 'TEXT' },
        // Where it belongs, and the words of the user: see `CoreOutboxAbout`.
        { name: 'about', type: 'TEXT' },
        // What looked just like it on the site before it was sent.
        { name: 'known', type: 'TEXT' },
        // What the site says once it has arrived: see `CoreOutboxPlace`.
        { name: 'mark', type: 'TEXT' },
        // What it takes the place of, and may have arrived: see `CoreOutboxVersion`.
        { name: 'earlier', type: 'TEXT' },
      ],
      // Changes without a key stand beside each other: for the database, no null equals another.
      uniqueKeys: [['outbox', 'item', 'key']],
    },
  ],
  async migrate(db, oldVersion) {
    if (oldVersion > 0) {
      const columns = await db.getRecordsSql<{ name: string }>(`PRAGMA table_info(${OUTBOX_TABLE})`);
      for (const name of ['about', 'known', 'mark', 'earlier'].filter(
        (one) => !columns.some((column) => column.name === one),
      )) {
        await db.execute(`ALTER TABLE ${OUTBOX_TABLE} ADD COLUMN ${name} TEXT`);
      }
    }
  },
};

export function initCoreOutboxDB(): void {
  registerSiteSchema(OUTBOX_SCHEMA);
}
