import { Injectable, InjectionToken, inject } from '@angular/core';
import { SQLiteDB } from '@/classes/sqlitedb';
import { Platform, SQLite } from '@/singletons/platform';

/** A database of the browser, which can be emptied but not deleted. */
export interface BrowserDatabase extends SQLiteDB {
  emptyDatabase(): Promise<void>;
}

/** What makes the handles outside a native app. Provided with the browser's other services. */
export const BROWSER_DATABASE = new InjectionToken<new (name: string) => BrowserDatabase>('BROWSER_DATABASE');

/** Open databases by name. */
@Injectable({ providedIn: 'root' })
export class CoreDbProvider {
  protected readonly browserDatabase = inject(BROWSER_DATABASE);
  protected readonly dbInstances = new Map<string, SQLiteDB>();

  /** Gives the one handle of this name that everybody shares. The first request opens the database. */
  getDB(name: string, forceNew = false): SQLiteDB {
    let db = this.dbInstances.get(name);
    if (!db || forceNew) {
      db = this.isNative() ? new SQLiteDB(name) : new this.browserDatabase(name);
      this.dbInstances.set(name, db);
    }
    return db;
  }

  /** Whoever still has a handle of this name must stop using it. */
  async deleteDB(name: string): Promise<void> {
    const db = this.dbInstances.get(name);
    if (db) {
      // One that is too damaged to be opened has nothing to close. The user must be able to get rid of it.
      await db.ready().then(
        () => db.close(),
        () => undefined,
      );
      this.dbInstances.delete(name);
      if (db instanceof this.browserDatabase) {
        await db.emptyDatabase();
        return;
      }
    }
    if (this.isNative()) {
      await SQLite.instance.deleteDatabase({ name, location: 'default' });
    }
  }

  protected isNative(): boolean {
    return Platform.instance.is('hybrid');
  }
}
