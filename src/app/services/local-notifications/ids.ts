import { CoreError } from '@/classes/errors';
import type { SQLiteDB } from '@/classes/sqlitedb';
import { ignoreErrors } from '../utils/utils/promises';
import { COMPONENTS_TABLE_NAME, CodeRecord, SITES_TABLE_NAME } from './database';

/** The largest id that Android takes. */
const MAX_ID = 2147483647;

/**
 * Devices know a notification by one number. It is made of a code for the site, a code for the component and the number
 * that the feature gave. Numbers are apart for up to 21 sites and 10 components, with feature numbers below ten million.
 */
export class CoreNotificationIds {
  /** By table and id. */
  protected readonly codes = new Map<string, number>();
  protected readonly requests = new Map<string, Promise<number>>();
  protected lastRequest: Promise<unknown> = Promise.resolve();

  constructor(
    protected readonly db: SQLiteDB,
    protected readonly dbReady: Promise<unknown>,
  ) {}

  async getUniqueNotificationId(notificationId: number, component: string, siteId: string): Promise<number> {
    if (!siteId || !component) {
      throw new CoreError('Site ID or component not supplied.');
    }
    const siteCode = await this.getSiteCode(siteId);
    const componentCode = await this.getComponentCode(component);
    return (siteCode * 100000000 + componentCode * 10000000 + notificationId) % MAX_ID;
  }

  getSiteCode(siteId: string): Promise<number> {
    return this.requestCode(SITES_TABLE_NAME, siteId);
  }

  getComponentCode(component: string): Promise<number> {
    return this.requestCode(COMPONENTS_TABLE_NAME, component);
  }

  /** The component keeps its code, so the ids of its notifications stay the same. */
  async updateComponentName(oldName: string, newName: string): Promise<void> {
    await this.dbReady;
    await this.db.updateRecords(COMPONENTS_TABLE_NAME, { id: newName }, { id: oldName });
  }

  /** One at a time, or two new codes would be counted from the same highest one. */
  protected requestCode(table: string, id: string): Promise<number> {
    const key = `${table}#${id}`;
    let request = this.requests.get(key);
    if (!request) {
      request = this.lastRequest.then(() => this.getCode(table, id)).finally(() => this.requests.delete(key));
      this.lastRequest = ignoreErrors(request);
      this.requests.set(key, request);
    }
    return request;
  }

  protected async getCode(table: string, id: string): Promise<number> {
    await this.dbReady;
    const key = `${table}#${id}`;
    const code =
      this.codes.get(key) ??
      (await ignoreErrors(this.db.getRecord<CodeRecord>(table, { id })))?.code ??
      (await this.createCode(table, id));
    this.codes.set(key, code);
    return code;
  }

  private async createCode(table: string, id: string): Promise<number> {
    const [highest] = await this.db.getRecords<CodeRecord>(table, undefined, 'code DESC');
    const record: CodeRecord = { id, code: highest ? highest.code + 1 : 0 };
    await this.db.insertRecord(table, record);
    return record.code;
  }
}
