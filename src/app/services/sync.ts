import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { SiteDbSchema, registerSiteSchema } from './sites/schemas';
import { ignoreErrors } from './utils/utils/promises';

export const SYNC_TABLE_NAME = 'sync';

export const SITE_SCHEMA: SiteDbSchema = {
  name: 'CoreSyncProvider',
  version: 1,
  tables: [
    {
      name: SYNC_TABLE_NAME,
      columns: [
        { name: 'component', type: 'TEXT', notNull: true },
        { name: 'id', type: 'TEXT', notNull: true },
        { name: 'time', type: 'INTEGER' },
        { name: 'warnings', type: 'TEXT' },
      ],
      primaryKeys: ['component', 'id'],
    },
  ],
};

/** The last synchronisation of one item. Unit of the time and form of the warnings are its feature's. */
export interface CoreSyncEntry {
  component: string;
  id: string;
  time?: number | null;
  warnings?: string | null;
}

const DEFAULT_OPERATION = '-';

export function initCoreSyncDB(): void {
  registerSiteSchema(SITE_SCHEMA);
}

/** The item is being edited, so it wasn't synchronised. */
export class CoreSyncBlockedError extends CoreError {
  protected static override readonly kind: string = 'CoreSyncBlockedError';

  constructor() {
    super(Translate.instance.instant('core.errorsyncblocked'));
  }
}

/**
 * Keeps editing and synchronising apart: what is being edited isn't synchronised, and no item is synchronised twice at
 * once. Knows also when each item last was.
 */
@Injectable({ providedIn: 'root' })
export class CoreSyncProvider {
  /** Names of operations, by site and item. */
  protected readonly blocks = new Map<string, Map<string, Set<string>>>();
  /** What waits until an item isn't edited any more, by site and item. */
  protected readonly postponed = new Map<string, () => void>();
  /** Synchronisations under way, by site and item. */
  protected readonly runs = new Map<string, Promise<unknown>>();

  constructor() {
    CoreEvents.on<{ siteId?: string } | undefined>(CoreEvents.LOGOUT, (data) => this.clearAllBlocks(data?.siteId));
  }

  /** Keeps an item from being synchronised until the same operation is unblocked. */
  blockOperation(
    component: string,
    id: string | number,
    operation = DEFAULT_OPERATION,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): void {
    const siteBlocks = this.blocks.get(siteId) ?? new Map<string, Set<string>>();
    this.blocks.set(siteId, siteBlocks);
    const key = this.getUniqueSyncBlockId(component, id);
    siteBlocks.set(key, (siteBlocks.get(key) ?? new Set()).add(operation));
  }

  unblockOperation(
    component: string,
    id: string | number,
    operation = DEFAULT_OPERATION,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): void {
    this.blocks.get(siteId)?.get(this.getUniqueSyncBlockId(component, id))?.delete(operation);
    if (!this.isBlocked(component, id, siteId)) {
      const key = this.getRunKey(component, id, siteId);
      const work = this.postponed.get(key);
      this.postponed.delete(key);
      work?.();
    }
  }

  /** Does something as soon as a blocked item is free; only the last thing, when it is called more than once. */
  onceFree(component: string, id: string | number, work: () => void, siteId: string): void {
    this.postponed.set(this.getRunKey(component, id, siteId), work);
  }

  /** Frees an item, whoever blocked it. */
  clearBlocks(component: string, id: string | number, siteId = CoreSites.instance.getCurrentSiteId()): void {
    this.blocks.get(siteId)?.delete(this.getUniqueSyncBlockId(component, id));
  }

  /** Without a site id: those of every site. */
  clearAllBlocks(siteId?: string): void {
    if (siteId) {
      this.blocks.delete(siteId);
    } else {
      this.blocks.clear();
    }
  }

  isBlocked(component: string, id: string | number, siteId = CoreSites.instance.getCurrentSiteId()): boolean {
    return !!this.blocks.get(siteId)?.get(this.getUniqueSyncBlockId(component, id))?.size;
  }

  getUniqueSyncBlockId(component: string, id: string | number): string {
    return `${component}#${id}`;
  }

  /**
   * Synchronises an item, unless that is under way: then the caller gets the outcome of the run that is. Without this,
   * two runs would read the same stored work and send it twice. Fails with `CoreSyncBlockedError` while the item is
   * blocked.
   */
  async runOnce<T>(
    component: string,
    id: string | number,
    synchronise: () => Promise<T>,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<T> {
    const key = this.getRunKey(component, id, siteId);
    const underWay = this.runs.get(key);
    if (underWay) {
      return underWay as Promise<T>;
    }
    if (this.isBlocked(component, id, siteId)) {
      throw new CoreSyncBlockedError();
    }

    const run = Promise.resolve()
      .then(synchronise)
      .finally(() => this.runs.delete(key));
    this.runs.set(key, run);
    return run;
  }

  /** Completes, whatever the outcome, when the item isn't being synchronised any more. */
  async waitForSync(
    component: string,
    id: string | number,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<unknown> {
    return ignoreErrors(Promise.resolve(this.runs.get(this.getRunKey(component, id, siteId))));
  }

  private getRunKey(component: string, id: string | number, siteId: string): string {
    return `${siteId}#${this.getUniqueSyncBlockId(component, id)}`;
  }

  /** Fails when the item was never synchronised. */
  async getSyncRecord(component: string, id: string | number, siteId?: string): Promise<CoreSyncEntry> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    return db.getRecord<CoreSyncEntry>(SYNC_TABLE_NAME, { component, id: String(id) });
  }

  /** Replaces the whole record: what the new one lacks is gone. */
  async insertOrUpdateSyncRecord(
    component: string,
    id: string | number,
    data: Pick<CoreSyncEntry, 'time' | 'warnings'>,
    siteId?: string,
  ): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    const record: CoreSyncEntry = { ...data, component, id: String(id) };
    await db.insertRecord(SYNC_TABLE_NAME, record);
  }
}
