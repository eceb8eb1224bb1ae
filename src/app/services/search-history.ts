import { Injectable } from '@angular/core';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { SiteDbSchema, registerSiteSchema } from './sites/schemas';

export interface CoreSearchHistoryRecord {
  searcharea: string;
  searchedtext: string;
  /** When it was last searched, in milliseconds. */
  lastused: number;
}

const TABLE = 'search_history';
const MAX_PER_AREA = 10;

const SITE_SCHEMA: SiteDbSchema = {
  name: 'CoreSearchHistoryProvider',
  version: 1,
  tables: [
    {
      name: TABLE,
      columns: [
        { name: 'searcharea', type: 'TEXT', notNull: true },
        { name: 'searchedtext', type: 'TEXT', notNull: true },
        { name: 'lastused', type: 'INTEGER', notNull: true },
      ],
      primaryKeys: ['searcharea', 'searchedtext'],
    },
  ],
};

export function initCoreSearchHistoryDB(): void {
  registerSiteSchema(SITE_SCHEMA);
}

/** What the user searched for, in each search of each site. */
@Injectable({ providedIn: 'root' })
export class CoreSearchHistoryProvider {
  /** The latest first. */
  async getSearchHistory(searchArea: string, siteId?: string): Promise<CoreSearchHistoryRecord[]> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    return db.getRecords<CoreSearchHistoryRecord>(TABLE, { searcharea: searchArea }, 'lastused DESC');
  }

  /** Text that was searched before comes first again. */
  async saveSearch(searchArea: string, text: string, siteId?: string): Promise<void> {
    // Taken now: opening the database may take longer than the next search.
    const lastused = Date.now();
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.insertRecord(TABLE, { searcharea: searchArea, searchedtext: text, lastused });
    const old = (await this.getSearchHistory(searchArea, siteId)).slice(MAX_PER_AREA);
    await Promise.all(old.map(({ searcharea, searchedtext }) => db.deleteRecords(TABLE, { searcharea, searchedtext })));
  }
}

export class CoreSearchHistory extends makeSingleton(CoreSearchHistoryProvider) {}
