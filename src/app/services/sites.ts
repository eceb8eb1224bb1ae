import { Injectable } from '@angular/core';
import type { CoreSite } from '@/classes/site';
import type { SQLiteDB } from '@/classes/sqlitedb';

/** The stored sites, and the current one. */
@Injectable({ providedIn: 'root' })
export class CoreSitesProvider {
  /** The current site when no id is given. */
  getSite(_siteId?: string): Promise<CoreSite> {
    throw new Error('not written yet');
  }

  /** The database of the current site when no id is given. */
  getSiteDb(_siteId?: string): Promise<SQLiteDB> {
    throw new Error('not written yet');
  }

  /** Empty when there is no current site. */
  getCurrentSiteId(): string {
    throw new Error('not written yet');
  }
}
