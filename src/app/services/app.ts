import { Injectable } from '@angular/core';
import type { SQLiteDB } from '@/classes/sqlitedb';
import { AppDbSchema, CoreAppDatabase } from './app/database';

export type { AppDbSchema } from './app/database';

/** The app database, and the state of the device: platform, network, keyboard, pending redirect. */
@Injectable({ providedIn: 'root' })
export class CoreAppProvider {
  protected readonly database = new CoreAppDatabase();

  /** The database of everything that belongs to no single site. */
  getDB(): SQLiteDB {
    return this.database.db;
  }

  /** Installs or upgrades the tables of one service. */
  async createTablesFromSchema(schema: AppDbSchema): Promise<void> {
    await this.database.install(schema);
  }
}
