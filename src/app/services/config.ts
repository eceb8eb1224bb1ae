import { Injectable } from '@angular/core';
import type { SQLiteDBValue } from '@/classes/sqlitedb';
import { CoreApp } from '@/singletons/companions';
import type { AppDbSchema } from './app/database';

export const CONFIG_TABLE_NAME = 'core_config';

export const APP_SCHEMA: AppDbSchema = {
  name: 'CoreConfigProvider',
  version: 1,
  tables: [
    {
      name: CONFIG_TABLE_NAME,
      // Without a type, a value comes back as it was stored: a number stays a number.
      columns: [{ name: 'name', type: 'TEXT', unique: true, notNull: true }, { name: 'value' }],
    },
  ],
};

interface ConfigRecord {
  name: string;
  value?: SQLiteDBValue;
}

/** App settings by name. Settings of one site belong to its CoreSite. */
@Injectable({ providedIn: 'root' })
export class CoreConfigProvider {
  protected readonly appDB = CoreApp.instance.getDB();
  // Should it fail, the reads and writes fail by themselves.
  protected readonly dbReady = CoreApp.instance.createTablesFromSchema(APP_SCHEMA).catch(() => undefined);

  /** Gives the stored value. The default serves when there is none, or when it can't be read. */
  async get<T extends SQLiteDBValue = SQLiteDBValue>(name: string): Promise<T>;
  async get<T extends SQLiteDBValue = SQLiteDBValue, D = T>(name: string, defaultValue: D): Promise<T | D>;
  async get(name: string, defaultValue?: unknown): Promise<unknown> {
    await this.dbReady;
    try {
      return (await this.appDB.getRecord<Required<ConfigRecord>>(CONFIG_TABLE_NAME, { name })).value;
    } catch (error) {
      if (defaultValue !== undefined) {
        return defaultValue;
      }
      throw error;
    }
  }

  async set(name: string, value: number | string): Promise<void> {
    await this.dbReady;
    const record: ConfigRecord = { name, value };
    await this.appDB.insertRecord(CONFIG_TABLE_NAME, record);
  }

  async delete(name: string): Promise<void> {
    await this.dbReady;
    await this.appDB.deleteRecords(CONFIG_TABLE_NAME, { name });
  }
}
