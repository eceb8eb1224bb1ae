import { Md5 } from 'ts-md5';
import type { CoreSite } from '@/classes/site';
import type { SQLiteDB } from '@/classes/sqlitedb';
import { CoreApp, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { CoreError } from '../errors';
import type { CoreSiteCall } from './queue';
import type { CoreSiteRequestPreSets } from './types';

export const WS_CACHE_TABLE = 'wscache_2';

interface CacheRow {
  /** Digest of the function and its arguments. */
  id: string;
  data: string;
  key?: string | null;
  /** When the row was stored, in spite of its name; 0 once it was invalidated. */
  expirationTime: number;
  component?: string | null;
  componentId?: number | null;
}

/** The longest of the `updateFrequencies`. */
const RARELY = 3;

/** Moments that end the freshness of what was read before them: the user changed something, or wants to see what is new. */
const LAST_CHANGE = 'CoreSiteLastChange';
const LAST_REFRESH = 'CoreSiteLastRefresh';

/** Mobile data is dear: there an answer stays fresh this much longer. */
const LIMITED_NETWORK_FACTOR = 1.5;

/** The answers of one site's web services, as its database keeps them. Age never removes one: offline any is welcome. */
export class CoreSiteCache {
  /** How long an answer stays fresh, in milliseconds, by its update frequency. */
  readonly updateFrequencies = [
    CoreConstants.CONFIG.cache_update_frequency_usually || 420000,
    CoreConstants.CONFIG.cache_update_frequency_often || 1200000,
    CoreConstants.CONFIG.cache_update_frequency_sometimes || 3600000,
    CoreConstants.CONFIG.cache_update_frequency_rarely || 43200000,
  ];

  /** Calls without an answer yet. What invalidates the stored answers reaches these too. */
  readonly openCalls = new Set<CoreSiteCall>();

  /** As far as somebody has asked for them. */
  private readonly moments = new Map<string, Promise<number>>();

  constructor(
    protected readonly site: CoreSite,
    protected readonly logger: CoreLogger,
  ) {}

  /** Equal for equal functions with equal arguments, in whatever order these stand. */
  getCacheId(method: string, data: object, secretArguments: readonly string[] = []): string {
    const told = Object.fromEntries(Object.entries(data).filter(([name]) => !secretArguments.includes(name)));
    return Md5.hashStr(`${method}:${CoreUtils.instance.sortAndStringify(told)}`);
  }

  getExpirationDelay(updateFrequency?: number): number {
    const delay = this.updateFrequencies[updateFrequency ?? 0] ?? this.updateFrequencies[0];
    return CoreApp.instance.isNetworkAccessLimited() ? delay * LIMITED_NETWORK_FACTOR : delay;
  }

  /** Fails when there is no entry that may answer. */
  async getFromCache(cacheId: string, preSets: CoreSiteRequestPreSets, emergency = false): Promise<unknown> {
    const db = this.site.hasDb() && preSets.getFromCache ? this.site.getDb() : undefined;
    if (!db) {
      throw new CoreError('Get from cache is disabled.');
    }

    const row = await this.findRow(db, cacheId, preSets, emergency);
    if (preSets.omitExpires || preSets.forceOffline || !CoreApp.instance.isOnline()) {
      this.logger.info(`Cached element found, id: ${row.id}. Its expiration is ignored.`);
    } else {
      const now = Date.now();
      const expires = row.expirationTime + this.getExpirationDelay(preSets.updateFrequency);
      // An entry of the future was stored while the clock was ahead: it would stay fresh for as long as that was.
      if (now > expires || row.expirationTime > now || (await this.hasExpired(row, preSets))) {
        this.logger.debug('Cached element found, but it is expired');
        throw new CoreError('Cache entry is expired.');
      }
      this.logger.info(`Cached element found, id: ${row.id}. Expires in ${(expires - now) / 1000} seconds`);
    }

    if (!row.data) {
      throw new CoreError('Cache entry not valid.');
    }
    return CoreTextUtils.instance.parseJSON(row.data, {});
  }

  protected async findRow(
    db: SQLiteDB,
    cacheId: string,
    preSets: CoreSiteRequestPreSets,
    emergency: boolean,
  ): Promise<CacheRow> {
    const byKey = preSets.getCacheUsingCacheKey || (emergency && preSets.getEmergencyCacheUsingCacheKey);
    if (byKey && preSets.cacheKey) {
      const rows = await db.getRecords<CacheRow>(WS_CACHE_TABLE, { key: preSets.cacheKey });
      if (rows.length) {
        return rows.find((row) => row.id === cacheId) ?? rows[0];
      }
    }
    return db.getRecord<CacheRow>(WS_CACHE_TABLE, { id: cacheId });
  }

  async saveToCache({ cacheId, preSets, isOutdated }: CoreSiteCall, response: unknown): Promise<void> {
    // Written down at once: the caller may change its answer while the database is busy.
    const data = JSON.stringify(response);
    const expirationTime = isOutdated ? 0 : Date.now();
    const db = this.openDb('Site DB not initialized.');

    if (preSets.uniqueCacheKey) {
      // Not waited for: what invalidates the key in between would miss this answer.
      void CoreUtils.instance.ignoreErrors(this.deleteKeyFromCache(preSets));
    }

    const row: CacheRow = { id: cacheId, data, expirationTime };
    if (preSets.cacheKey) {
      row.key = preSets.cacheKey;
    }
    if (preSets.component) {
      row.component = preSets.component;
      if (preSets.componentId) {
        row.componentId = preSets.componentId;
      }
    }
    await db.insertRecord(WS_CACHE_TABLE, row);
  }

  async deleteFromCache(cacheId: string): Promise<void> {
    await this.openDb('Site DB not initialized.').deleteRecords(WS_CACHE_TABLE, { id: cacheId });
  }

  protected async deleteKeyFromCache(preSets: CoreSiteRequestPreSets): Promise<void> {
    // Without a key every entry that has none would go.
    if (preSets.cacheKey) {
      await this.openDb('Site DB not initialized.').deleteRecords(WS_CACHE_TABLE, { key: preSets.cacheKey });
    }
  }

  /**
   * The user has changed something on the site. What follows from that, nobody can list: grades, ticks, deadlines, counts.
   * So no older answer is fresh any more, and those on their way are asked for once more.
   */
  noteChange(): void {
    this.expireUntilNow(LAST_CHANGE);
  }

  /**
   * Nothing stays fresh: the user wants to see what the site has now. What a screen is made of, nobody needs to list. The
   * entries themselves remain, for the time without a network.
   */
  async invalidateWsCache(): Promise<void> {
    this.openDb();
    this.expireUntilNow(LAST_REFRESH);
    CoreEvents.trigger(CoreEvents.WS_CACHE_INVALIDATED, {}, this.site.id);
  }

  async invalidateWsCacheForKey(key: string): Promise<void> {
    const db = this.openDb();
    if (key) {
      this.logger.debug(`Invalidate cache for key: ${key}`);
      this.outdateOpenCalls((cacheKey) => cacheKey === key);
      await db.updateRecords(WS_CACHE_TABLE, { expirationTime: 0 }, { key });
    }
  }

  async invalidateMultipleWsCacheForKey(keys: string[]): Promise<void> {
    this.openDb();
    if (keys?.length) {
      this.logger.debug('Invalidating multiple cache keys');
      await Promise.all(keys.map((key) => this.invalidateWsCacheForKey(key)));
    }
  }

  async invalidateWsCacheForKeyStartingWith(prefix: string): Promise<void> {
    const db = this.openDb();
    if (prefix) {
      this.logger.debug(`Invalidate cache for key starting with: ${prefix}`);
      this.outdateOpenCalls((cacheKey) => !!cacheKey?.startsWith(prefix));
      // The inner part reads only the index of the keys, not the answers.
      const keys = `SELECT rowid FROM ${WS_CACHE_TABLE} WHERE key LIKE ?`;
      await db.execute(`UPDATE ${WS_CACHE_TABLE} SET expirationTime=0 WHERE rowid IN (${keys})`, [`${prefix}%`]);
    }
  }

  private expireUntilNow(moment: string): void {
    this.noteMoment(moment);
    this.outdateOpenCalls((_, preSets) => momentsFor(preSets).includes(moment));
  }

  private noteMoment(moment: string): number {
    const now = Date.now();
    this.moments.set(moment, Promise.resolve(now));
    // For after a restart. Nobody waits for it.
    void CoreUtils.instance.ignoreErrors(this.site.setLocalSiteConfig(moment, now));
    return now;
  }

  private async hasExpired({ expirationTime }: CacheRow, preSets: CoreSiteRequestPreSets): Promise<boolean> {
    const moments = await Promise.all(momentsFor(preSets).map((moment) => this.timeOf(moment)));
    return expirationTime <= Math.max(...moments);
  }

  private async timeOf(moment: string): Promise<number> {
    const last = this.moments.get(moment) ?? this.site.getLocalSiteConfig(moment, 0);
    this.moments.set(moment, last);
    const time = await last;
    // The clock was ahead: until it is there again, nothing would be fresh.
    return time > Date.now() ? this.noteMoment(moment) : time;
  }

  protected outdateOpenCalls(
    isMeant: (cacheKey: string | undefined, preSets: CoreSiteRequestPreSets) => boolean,
  ): void {
    for (const call of this.openCalls) {
      call.isOutdated ||= isMeant(call.preSets.cacheKey, call.preSets);
    }
  }

  async deleteComponentFromCache(component: string, componentId?: number): Promise<void> {
    if (component) {
      await this.openDb().deleteRecords(WS_CACHE_TABLE, componentId ? { component, componentId } : { component });
    }
  }

  /** In characters, which stand for bytes; null when nothing is stored. */
  async getComponentCacheSize(component: string, componentId?: number): Promise<number | null> {
    const sql = `SELECT SUM(length(data)) FROM ${WS_CACHE_TABLE} WHERE component = ?`;
    return componentId === undefined
      ? this.site.getDb().getFieldSql<number | null>(sql, [component])
      : this.site.getDb().getFieldSql<number | null>(`${sql} AND componentId = ?`, [component, componentId]);
  }

  async getCacheUsage(): Promise<number | null> {
    return this.site.getDb().getFieldSql<number | null>(`SELECT SUM(length(data)) FROM ${WS_CACHE_TABLE}`);
  }

  protected openDb(message = 'Site DB not initialized'): SQLiteDB {
    if (!this.site.hasDb()) {
      throw new CoreError(message);
    }
    return this.site.getDb();
  }
}

function momentsFor({ updateFrequency, outlivesRefresh }: CoreSiteRequestPreSets): readonly string[] {
  return [
    ...(outlivesRefresh ? [] : [LAST_REFRESH]),
    // What the site changes rarely, such as its settings, isn't changed from here.
    ...(updateFrequency === RARELY ? [] : [LAST_CHANGE]),
  ];
}
