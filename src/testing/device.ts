import { Provider } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { Subject } from 'rxjs';
import { SQLiteDBMock } from '@/core/emulator/database/sqlitedb-mock';
import { DeviceLocalNotifications, DeviceNotification, DeviceNotificationEvent } from '@/device/local-notifications';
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

/** A device that keeps notifications until a test lets them be due. */
export class TestNotifications extends DeviceLocalNotifications {
  readonly events = new Map<string, Subject<DeviceNotification>>();
  readonly scheduled = new Map<number, DeviceNotification>();
  readonly cancelled: unknown[] = [];
  /** Until then the device doesn't answer. */
  ready = Promise.resolve();
  refuses = false;

  isAvailable(): boolean {
    return true;
  }

  async schedule(notification: DeviceNotification): Promise<void> {
    await this.ready;
    if (this.refuses) {
      throw new Error('refused');
    }
    this.scheduled.set(notification.id!, notification);
  }

  async cancel(ids: number | number[]): Promise<void> {
    this.cancelled.push(ids);
    [ids].flat().forEach((id) => this.scheduled.delete(id));
  }

  async isTriggered(): Promise<boolean> {
    return false;
  }

  async getAllScheduled(): Promise<DeviceNotification[]> {
    return [...this.scheduled.values()];
  }

  on(event: DeviceNotificationEvent): Subject<DeviceNotification> {
    this.events.set(event, this.events.get(event) ?? new Subject());
    return this.events.get(event)!;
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
