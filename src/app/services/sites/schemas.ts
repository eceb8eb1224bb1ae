import type { SQLiteDB, TableSchema } from '@/classes/sqlitedb';

/** The tables that one service or feature keeps in the database of each site. */
export interface SiteDbSchema {
  /** The class name of its owner. */
  name: string;
  /** From 1 on; a higher one than the stored one makes the installation run again. */
  version: number;
  tables?: TableSchema[];
  /** Tables whose rows can be fetched again, so they may be deleted to free space. */
  canBeCleared?: string[];
  /** Tables with work that only this device has, beside the outbox: who deletes the account hears of each row. */
  unsentTables?: string[];
  /** Set for the schema of a site's own plugin: no other site gets it. */
  siteId?: string;
  /** Brings existing data to this version. It may find data that is already there, after a start that broke off. */
  migrate?(db: SQLiteDB, oldVersion: number, siteId: string): Promise<void>;
}

/** The schemas that every site gets, in the order of their registration. */
export const siteSchemas = new Map<string, SiteDbSchema>();

/** Call it when a module is made: site databases are brought up to date when they are first opened. */
export function registerSiteSchema(schema: SiteDbSchema): void {
  siteSchemas.set(schema.name, schema);
}
