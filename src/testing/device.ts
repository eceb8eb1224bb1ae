import { Provider } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { Subject } from 'rxjs';
import { SQLiteDBMock } from '@/core/emulator/database/sqlitedb-mock';
import { DeviceSQLite, SQLiteDatabaseConfig, SQLiteObject } from '@/device/sqlite';

/** A device that stands in for the real one: say what it is, and send it events. */
export class TestPlatform {
  readonly resume = new Subject<void>();
  readonly pause = new Subject<void>();
  readonly resize = new Subject<void>();
  /** Nobody presses it, but the navigation wants to hear of it. */
  readonly backButton = { subscribeWithPriority: (): void => undefined };

  constructor(private readonly names: readonly string[]) {}

  is(name: string): boolean {
    return this.names.includes(name);
  }

  async ready(): Promise<string> {
    return 'dom';
  }

  width(): number {
    return window.innerWidth;
  }
}

/** The databases of the device: the browser's, behind the device's own interface. */
export class TestSQLite extends DeviceSQLite {
  async create({ name }: SQLiteDatabaseConfig): Promise<SQLiteObject> {
    const db = new SQLiteDBMock(name);
    return {
      open: () => db.open(),
      close: () => db.close(),
      executeSql: (sql, params) => db.execute(sql, params),
      sqlBatch: (statements) => db.executeBatch(statements),
    };
  }

  async deleteDatabase({ name }: SQLiteDatabaseConfig): Promise<void> {
    await new SQLiteDBMock(name).emptyDatabase();
  }
}

/** For `setUpClient`: the client runs inside the native app on Android or iOS. */
export function nativeApp(system: 'android' | 'ios'): Provider {
  return [
    { provide: Platform, useFactory: () => new TestPlatform(['hybrid', 'mobile', system]) },
    { provide: DeviceSQLite, useClass: TestSQLite },
  ];
}
