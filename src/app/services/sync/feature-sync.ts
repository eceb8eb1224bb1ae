import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites, CoreSync } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';

export interface CoreSyncResult {
  /** Something was sent, or turned out to have changed on the site: lists must reload. */
  updated: boolean;
  /** What the user should know; screens show the first one. */
  warnings: string[];
}

/**
 * The synchronisation of a feature. It says which items have something to send and how an item is sent; the rest is
 * here: one run at a time, nothing that is being edited, all accounts by and by, and the event by which open lists
 * reload. What waits in a `CoreOutbox` is sent by `CoreOutboxSync`.
 */
export abstract class CoreFeatureSync<Result extends CoreSyncResult = CoreSyncResult> {
  /**
   * @param component The name under which pages block an item that they edit.
   * @param autoSynced The event after each synchronisation, whoever asked for it. Who saves a form tells of that alone.
   */
  constructor(
    readonly component: string,
    readonly autoSynced: string,
  ) {}

  protected abstract getWaitingItems(siteId: string): Promise<(string | number)[]>;

  /** Sends what an item has. Fails when nothing could be sent. */
  protected abstract synchronise(item: string, siteId: string): Promise<Result>;

  /** What the event says beside the result, such as the id of the course. */
  protected abstract getEventData(item: string, siteId: string): object | Promise<object>;

  /** The user asked for it: what the site refused before is sent again. */
  protected async retryRefused(_item?: string | number, _siteId?: string): Promise<void> {
    // Nothing is kept back here.
  }

  /**
   * Synchronises an item, or waits for the run under way; all screens hear of it. Fails with `CoreSyncBlockedError` while
   * it is edited.
   */
  async sync(item: string | number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<Result> {
    const result = await this.run(item, siteId);
    await this.tellScreens(result, siteId, String(item));
    return result;
  }

  /** Screens read again. Who synchronises several items tells it once, at the end. */
  protected async tellScreens(result: Result, siteId: string, item = ''): Promise<void> {
    if (result.updated || result.warnings.length) {
      const data = await this.getEventData(item, siteId);
      CoreEvents.trigger(this.autoSynced, { ...result, ...data }, siteId);
    }
  }

  /** The same without a word: for forms, which know by themselves what they have saved. */
  protected async run(item: string | number, siteId: string): Promise<Result> {
    if (CoreSync.instance.isBlocked(this.component, item, siteId)) {
      this.postpone(item, siteId);
    }
    return CoreSync.instance.runOnce(
      this.component,
      item,
      async () => {
        const result = await this.synchronise(String(item), siteId);
        const record = { time: Date.now(), warnings: JSON.stringify(result.warnings) };
        await CoreSync.instance.insertOrUpdateSyncRecord(this.component, item, record, siteId);
        return result;
      },
      siteId,
    );
  }

  /** For "synchronise now". */
  async syncNow(item: string | number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<Result> {
    await CoreSync.instance.waitForSync(this.component, item, siteId);
    await this.retryRefused(item, siteId);
    return this.sync(item, siteId);
  }

  /** For screens that open an item: nothing when it has nothing to send. */
  async syncIfNeeded(
    item: string | number,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<Result | undefined> {
    const isWaiting = (await this.getWaitingItems(siteId)).some((waiting) => String(waiting) === String(item));
    return isWaiting ? this.sync(item, siteId) : undefined;
  }

  /** When the item was last synchronised, in ms; 0 when it never was. */
  async getSyncTime(item: string | number, siteId?: string): Promise<number> {
    const record = await CoreSync.instance.getSyncRecord(this.component, item, siteId).catch(() => undefined);
    return record?.time ?? 0;
  }

  /** What the user should know of the last synchronisation, also when nobody looked at it. */
  async getSyncWarnings(item: string | number, siteId?: string): Promise<string[]> {
    const record = await CoreSync.instance.getSyncRecord(this.component, item, siteId).catch(() => undefined);
    return JSON.parse(record?.warnings || '[]') as string[];
  }

  /** Completes when the item isn't being synchronised any more, with the outcome if it was. */
  waitForSync(item: string | number, siteId?: string): Promise<Result | undefined> {
    return CoreSync.instance.waitForSync(this.component, item, siteId) as Promise<Result | undefined>;
  }

  /** One run of the periodic job: everything that waits, in one account or in all. `force`: the user asked for it. */
  async syncAll(siteId?: string, force = false): Promise<void> {
    const siteIds = siteId ? [siteId] : await CoreSites.instance.getLoggedInSitesIds();
    // What fails for one account or item doesn't hold up the others.
    await inTurn(siteIds, async (id) => {
      if (force) {
        await this.retryRefused(undefined, id);
      }
      await inTurn(await this.getWaitingItems(id), (item) => this.syncByItself(item, id));
    });
  }

  /** It follows as soon as the page that edits the item is done: the next run of the job may be far off. */
  private postpone(item: string | number, siteId: string): void {
    const work = (): void => void ignoreErrors(this.syncByItself(item, siteId));
    CoreSync.instance.onceFree(this.component, item, work, siteId);
  }

  /** Nobody waits for it: screens hear of it. */
  protected async syncByItself(item: string | number, siteId: string): Promise<void> {
    if (CoreSync.instance.isBlocked(this.component, item, siteId)) {
      this.postpone(item, siteId);
      return;
    }
    await this.sync(item, siteId);
  }
}

/** One after the other, all of them; then fails with the first failure. */
async function inTurn<T>(list: readonly T[], work: (one: T) => Promise<void>): Promise<void> {
  const failures: unknown[] = [];
  for (const one of list) {
    await work(one).catch((error: unknown) => failures.push(error));
  }
  if (failures.length) {
    throw failures[0];
  }
}
