import { CONFIG_TABLE, WS_CACHE_TABLE } from '@/classes/site';
import type { SQLiteDB } from '@/classes/sqlitedb';
import type { AppDbSchema } from '../app/database';
import { SiteDbSchema, registerSiteSchema } from './schemas';

export const SITES_TABLE_NAME = 'sites_2';
export const CURRENT_SITE_TABLE_NAME = 'current_site';

const OLD_SITES_TABLE_NAME = 'sites';
const OLD_WS_CACHE_TABLE = 'wscache';

/** A stored site, as one user signed in to it. */
export interface CoreSitesTableRow {
  id: string;
  /** As it was when the site was added. */
  siteUrl: string;
  /** Empty once the site was marked as logged out. */
  token: string;
  /** JSON of the site info. */
  info?: string | null;
  privateToken: string;
  /** JSON of the site's settings. */
  config?: string | null;
  /** 1 when the user must sign in again. */
  loggedOut: number;
  /** The identity provider that the user signed in with. */
  oauthId?: number | null;
}

export interface CoreCurrentSiteRow {
  /** Always 1: there is one current site at most. */
  id: number;
  siteId: string;
}

export const APP_SCHEMA: AppDbSchema = {
  name: 'CoreSitesProvider',
  version: 2,
  tables: [
    {
      name: SITES_TABLE_NAME,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'siteUrl', type: 'TEXT', notNull: true },
        { name: 'token', type: 'TEXT' },
        { name: 'info', type: 'TEXT' },
        { name: 'privateToken', type: 'TEXT' },
        { name: 'config', type: 'TEXT' },
        { name: 'loggedOut', type: 'INTEGER' },
        { name: 'oauthId', type: 'INTEGER' },
      ],
    },
    {
      name: CURRENT_SITE_TABLE_NAME,
      columns: [
        { name: 'id', type: 'INTEGER', primaryKey: true },
        { name: 'siteId', type: 'TEXT', notNull: true, unique: true },
      ],
    },
  ],
  async migrate(db, oldVersion) {
    if (oldVersion < 2 && (await hasTable(db, OLD_SITES_TABLE_NAME))) {
      const rows = await db.getAllRecords(OLD_SITES_TABLE_NAME);
      await db.executeBatch([
        ...rows.map((row) => {
          const { sql, params } = db.getSqlInsertQuery(SITES_TABLE_NAME, row);
          return [sql, params] as const;
        }),
        // In one batch: a start that breaks off in between would lose the accounts, or copy old ones over new ones.
        `DROP TABLE ${OLD_SITES_TABLE_NAME}`,
      ]);
    }
  },
};

export const SITE_SCHEMA: SiteDbSchema = {
  name: 'CoreSitesProvider',
  version: 3,
  canBeCleared: [WS_CACHE_TABLE],
  tables: [
    {
      name: WS_CACHE_TABLE,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'data', type: 'TEXT' },
        { name: 'key', type: 'TEXT' },
        { name: 'expirationTime', type: 'INTEGER' },
        { name: 'component', type: 'TEXT' },
        { name: 'componentId', type: 'INTEGER' },
      ],
    },
    {
      name: CONFIG_TABLE,
      columns: [{ name: 'name', type: 'TEXT', unique: true, notNull: true }, { name: 'value' }],
    },
  ],
  async migrate(db, oldVersion) {
    // Screens invalidate answers by their keys all the time; the keys lie behind the answers, which can be large.
    await db.execute(`CREATE INDEX IF NOT EXISTS ${WS_CACHE_TABLE}_key ON ${WS_CACHE_TABLE} (key)`);
    // Each activity tells what it takes on the device.
    await db.execute(
      `CREATE INDEX IF NOT EXISTS ${WS_CACHE_TABLE}_component ON ${WS_CACHE_TABLE} (component, componentId)`,
    );
    if (oldVersion && oldVersion < 2 && (await hasTable(db, OLD_WS_CACHE_TABLE))) {
      await db.executeBatch([
        `INSERT OR REPLACE INTO ${WS_CACHE_TABLE} ` +
          `SELECT id, data, key, expirationTime, NULL AS component, NULL AS componentId FROM ${OLD_WS_CACHE_TABLE}`,
        `DROP TABLE ${OLD_WS_CACHE_TABLE}`,
      ]);
    }
  },
};

async function hasTable(db: SQLiteDB, name: string): Promise<boolean> {
  return (await db.countRecords('sqlite_master', { type: 'table', tbl_name: name })) > 0;
}

/** Call it at start, before any site database is opened. */
export function initCoreSitesDB(): void {
  registerSiteSchema(SITE_SCHEMA);
}
