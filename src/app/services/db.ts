import { Injectable } from '@angular/core';
import { SQLiteDB } from '@/classes/sqlitedb';

/** Open databases by name. */
@Injectable({ providedIn: 'root' })
export class CoreDbProvider {
  protected readonly dbInstances = new Map<string, SQLiteDB>();

  /** Gives the one handle of this name that everybody shares; it opens the database on first request. */
  getDB(name: string, forceNew = false): SQLiteDB {
    let db = this.dbInstances.get(name);
    if (!db || forceNew) {
      db = new SQLiteDB(name);
      this.dbInstances.set(name, db);
    }
    return db;
  }

  async deleteDB(_name: string): Promise<void> {
    throw new Error('not written yet');
  }
}
