import type {
  CoreWSArguments,
  CoreWSProgressCallback,
  CoreWSUploadOptions,
  CoreWSUploadedFile,
} from '@/services/ws/types';
import type { InAppBrowserOptions, InAppBrowserWindow } from '@/device/in-app-browser';
import { CoreDB, CoreFile, CoreTextUtils, CoreUrlUtils, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { CoreError, CoreWSError } from './errors';
import { CoreSiteCache } from './site/cache';
import { CoreSiteChecks } from './site/checks';
import { CoreSiteLinks } from './site/links';
import { CoreSiteRequestQueue } from './site/queue';
import { CoreSiteRequests } from './site/requests';
import type {
  CoreSiteConfigMap,
  CoreSiteInfoRecord,
  CoreSiteLocalMobileCheck,
  CoreSitePublicConfigRecord,
  CoreSiteRequestPreSets,
} from './site/types';
import { MINIMUM_TAVLIN_VERSION, isVersionGreaterEqualThan } from './site/versions';
import type { SQLiteDB } from './sqlitedb';
import { translatedError } from './translated-error';

export type * from './site/types';

/** Device-local settings of one site and user; they never go to the server. */
export const CONFIG_TABLE = 'core_site_config';
export { WS_CACHE_TABLE } from './site/cache';

/**
 * One site as one user sees it. Everything that the client asks of a site goes through here: `read` to fetch, `write`
 * to change. The sites manager keeps one object per stored site; use that one, since a renewed token reaches only it.
 */
export class CoreSite {
  // How often the data behind an answer changes, for `updateFrequency` of a request.
  static readonly FREQUENCY_USUALLY = 0;
  static readonly FREQUENCY_OFTEN = 1;
  static readonly FREQUENCY_SOMETIMES = 2;
  static readonly FREQUENCY_RARELY = 3;

  /** The oldest release of the platform that the client supports. */
  static readonly MINIMUM_TAVLIN_VERSION = MINIMUM_TAVLIN_VERSION;

  /** Whether texts lose the characters that the site's database cannot store. */
  cleanUnicode = false;

  protected oauthId?: number | null;
  protected offlineDisabled = false;
  protected db?: SQLiteDB;

  protected readonly logger = CoreLogger.getInstance('CoreSite');
  protected readonly cache = new CoreSiteCache(this, this.logger);
  protected readonly queue = new CoreSiteRequestQueue(this, this.logger);
  protected readonly requests = new CoreSiteRequests(this, this.cache, this.queue, this.logger);
  protected readonly links = new CoreSiteLinks(this);
  protected readonly checks = new CoreSiteChecks(this);

  constructor(
    public id: string | undefined,
    public siteUrl: string,
    public token?: string,
    public infos?: CoreSiteInfoRecord,
    public privateToken?: string,
    public config?: CoreSiteConfigMap,
    public loggedOut = false,
  ) {
    this.setInfo(infos);
    this.calculateOfflineDisabled();
    if (this.id) {
      this.initDB();
    }
  }

  // Who this is

  getId(): string {
    if (!this.id) {
      throw new CoreError("This site doesn't have an ID");
    }
    return this.id;
  }

  setId(id: string): void {
    this.id = id;
    this.initDB();
  }

  protected initDB(): void {
    this.db = CoreDB.instance.getDB(databaseName(this.getId()));
  }

  getURL(): string {
    return this.siteUrl;
  }

  getToken(): string {
    if (!this.token) {
      throw new CoreError("This site doesn't have a token");
    }
    return this.token;
  }

  setToken(token: string): void {
    this.token = token;
  }

  getPrivateToken(): string | undefined {
    return this.privateToken;
  }

  setPrivateToken(privateToken: string): void {
    this.privateToken = privateToken;
  }

  getInfo(): CoreSiteInfoRecord | undefined {
    return this.infos;
  }

  setInfo(infos?: CoreSiteInfoRecord): void {
    this.infos = infos;
    if (infos?.functions) {
      // Without a prototype: "constructor" is no function of a site.
      infos.functionsByName = Object.assign(
        Object.create(null),
        Object.fromEntries(infos.functions.map((entry) => [entry.name, entry])),
      );
    }
  }

  hasDb(): boolean {
    return !!this.db;
  }

  getDb(): SQLiteDB {
    if (!this.db) {
      throw new CoreError("Site DB doesn't exist");
    }
    return this.db;
  }

  getUserId(): number {
    if (!this.infos) {
      throw new CoreError('Site info could not be fetched.');
    }
    return this.infos.userid;
  }

  getSiteHomeId(): number {
    return this.infos?.siteid || 1;
  }

  getSiteName(): string {
    return CoreConstants.CONFIG.sitename || this.infos?.sitename || '';
  }

  isLoggedOut(): boolean {
    return !!this.loggedOut;
  }

  setLoggedOut(loggedOut: boolean): void {
    this.loggedOut = !!loggedOut;
  }

  /** The identity provider that the user signed in with. */
  getOAuthId(): number | null | undefined {
    return this.oauthId;
  }

  setOAuthId(oauthId?: number | null): void {
    this.oauthId = oauthId;
  }

  isOAuth(): boolean {
    return this.oauthId !== null && this.oauthId !== undefined;
  }

  // What the site offers

  wsAvailable(method: string, checkPrefix = true): boolean {
    const functions = this.infos?.functionsByName;
    return !!functions?.[method] || (checkPrefix && this.wsAvailable(`${CoreConstants.WS_PREFIX}${method}`, false));
  }

  canAccessMyFiles(): boolean {
    return !!this.infos && (this.infos.usercanmanageownfiles === undefined || !!this.infos.usercanmanageownfiles);
  }

  canDownloadFiles(): boolean {
    return !!this.infos?.downloadfiles && this.infos.downloadfiles > 0;
  }

  canUploadFiles(): boolean {
    return !!this.infos?.uploadfiles && this.infos.uploadfiles > 0;
  }

  canUseAdvancedFeature(featureName: string, whenUndefined = true): boolean {
    const feature = this.infos?.advancedfeatures?.find((entry) => entry.name === featureName);
    return feature ? Number(feature.value) !== 0 : whenUndefined;
  }

  /** In a list the last release is the highest; each one before it counts only until the next major release. */
  isVersionGreaterEqualThan(versions: string | string[]): boolean {
    return !!this.infos?.version && isVersionGreaterEqualThan(Number(this.infos.version), versions);
  }

  // Settings of the site

  /** All settings, or the value of one. They are those of the last refresh. */
  getStoredConfig(): CoreSiteConfigMap | undefined;
  getStoredConfig(name: string): string | undefined;
  getStoredConfig(name?: string): CoreSiteConfigMap | string | undefined {
    return name ? this.config?.[name] : this.config;
  }

  setConfig(config?: CoreSiteConfigMap): void {
    if (config) {
      config.tool_mobile_disabledfeatures = CoreTextUtils.instance.treatDisabledFeatures(
        config.tool_mobile_disabledfeatures,
      );
    }
    this.config = config;
    this.calculateOfflineDisabled();
  }

  /** Asks the site. The answer isn't kept: the sites manager does that. */
  getConfig(name?: undefined, ignoreCache?: boolean): Promise<CoreSiteConfigMap>;
  getConfig(name: string, ignoreCache?: boolean): Promise<string>;
  async getConfig(name?: string, ignoreCache?: boolean): Promise<CoreSiteConfigMap | string> {
    const preSets: CoreSiteRequestPreSets = { cacheKey: this.getConfigCacheKey() };
    if (ignoreCache) {
      preSets.getFromCache = false;
      preSets.emergencyCache = false;
    }
    const reply = await this.read<{ settings?: { name: string; value: string }[] }>(
      'tool_mobile_get_config',
      {},
      preSets,
    );
    const settings = Array.isArray(reply.settings) ? reply.settings : [];
    if (!name) {
      return Object.fromEntries(settings.map((setting) => [setting.name, setting.value]));
    }
    const setting = settings.find((entry) => entry.name === name);
    if (!setting) {
      throw new CoreError(`Site config not found: ${name}`);
    }
    return setting.value;
  }

  protected getConfigCacheKey(): string {
    return 'tool_mobile_get_config';
  }

  async invalidateConfig(): Promise<void> {
    await this.invalidateWsCacheForKey(this.getConfigCacheKey());
  }

  /** Whether the site's administrator switched a feature off in the app. */
  isFeatureDisabled(name: string): boolean {
    const features = this.config?.tool_mobile_disabledfeatures;
    return !!features && features.split(',').includes(name);
  }

  protected calculateOfflineDisabled(): void {
    this.offlineDisabled = this.isFeatureDisabled('NoDelegate_CoreOffline');
  }

  /** Nothing of such a site is kept for the time without a network. */
  isOfflineDisabled(): boolean {
    return this.offlineDisabled;
  }

  // Requests

  /** Asks the site itself who the user is and what it offers. */
  async fetchSiteInfo(): Promise<CoreSiteInfoRecord> {
    // The site may have learnt to store all characters.
    this.cleanUnicode = false;
    const info = await this.read<CoreSiteInfoRecord>(
      'core_webservice_get_site_info',
      {},
      { getFromCache: false, saveToCache: false, skipQueue: true },
    );
    if (!info.username || !info.siteurl) {
      // Something in between has answered, such as the sign-in of a Wi-Fi. It must not pass for a site that is too old.
      throw translatedError('core.errorinvalidresponse');
    }
    return info;
  }

  /** Fetches data. A fresh answer comes from the cache; without a network or when the call fails, an old one may too. */
  read<Reply = unknown>(method: string, data?: CoreWSArguments, preSets: CoreSiteRequestPreSets = {}): Promise<Reply> {
    const { getFromCache = true, saveToCache = true, reusePending = true } = preSets;
    return this.request<Reply>(method, data, { ...preSets, getFromCache, saveToCache, reusePending });
  }

  /**
   * Changes something. Never answered from the cache: when it completes, the site has done it. What was read before isn't
   * fresh any more.
   */
  async write<Reply = unknown>(
    method: string,
    data?: CoreWSArguments,
    preSets: CoreSiteRequestPreSets = {},
  ): Promise<Reply> {
    const { getFromCache = false, saveToCache = false, emergencyCache = false } = preSets;
    try {
      return await this.request<Reply>(method, data, { ...preSets, getFromCache, saveToCache, emergencyCache });
    } finally {
      // Also after a failure: only the answer may have been lost, or the site has gone on.
      if (!preSets.changesNothing) {
        this.noteChange();
      }
    }
  }

  /** For what turns out to have changed without a `write` that ended here: what was read before isn't fresh any more. */
  noteChange(): void {
    this.cache.noteChange();
  }

  /** The road behind `read` and `write`, with only the options that are given. */
  request<Reply = unknown>(
    method: string,
    data?: CoreWSArguments,
    preSets: CoreSiteRequestPreSets = {},
  ): Promise<Reply> {
    return this.requests.request(method, data, preSets) as Promise<Reply>;
  }

  /** Uploads one file into a draft area. */
  async uploadFile(
    filePath: string,
    options: CoreWSUploadOptions,
    onProgress?: CoreWSProgressCallback,
  ): Promise<CoreWSUploadedFile> {
    const preSets = { siteUrl: this.siteUrl, wsToken: this.token ?? '' };
    const target = { ...options, fileArea: options.fileArea || 'draft' };
    try {
      return await CoreWS.instance.uploadFile(filePath, target, preSets, onProgress);
    } catch (error) {
      if (error instanceof CoreWSError && error.errorcode === 'invalidtoken') {
        // As for any other request: the user signs in again, and hears why in the app's own words.
        CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, {}, this.id);
        const { message } = translatedError('core.lostconnection');
        throw new CoreWSError({ errorcode: 'invalidtoken', message });
      }
      throw error;
    }
  }

  // Cached answers

  /** Nothing stays fresh. The entries themselves remain, for the time without a network. */
  invalidateWsCache(): Promise<void> {
    return this.cache.invalidateWsCache();
  }

  invalidateWsCacheForKey(key: string): Promise<void> {
    return this.cache.invalidateWsCacheForKey(key);
  }

  invalidateMultipleWsCacheForKey(keys: string[]): Promise<void> {
    return this.cache.invalidateMultipleWsCacheForKey(keys);
  }

  invalidateWsCacheForKeyStartingWith(prefix: string): Promise<void> {
    return this.cache.invalidateWsCacheForKeyStartingWith(prefix);
  }

  deleteComponentFromCache(component: string, componentId?: number): Promise<void> {
    return this.cache.deleteComponentFromCache(component, componentId);
  }

  /** In bytes; null when nothing is stored. */
  getComponentCacheSize(component: string, componentId?: number): Promise<number | null> {
    return this.cache.getComponentCacheSize(component, componentId);
  }

  /** In bytes; null when nothing is stored. */
  getCacheUsage(): Promise<number | null> {
    return this.cache.getCacheUsage();
  }

  // Device-local settings

  async getLocalSiteConfig<Value extends string | number>(name: string, defaultValue?: Value): Promise<Value> {
    try {
      return (await this.getDb().getRecord<{ value: Value }>(CONFIG_TABLE, { name })).value;
    } catch (error) {
      if (defaultValue === undefined) {
        throw error;
      }
      return defaultValue;
    }
  }

  async setLocalSiteConfig(name: string, value: string | number): Promise<void> {
    await this.getDb().insertRecord(CONFIG_TABLE, { name, value });
  }

  async deleteSiteConfig(name: string): Promise<void> {
    await this.getDb().deleteRecords(CONFIG_TABLE, { name });
  }

  // Storage

  async deleteDB(): Promise<void> {
    await CoreDB.instance.deleteDB(databaseName(this.getId()));
  }

  async deleteFolder(): Promise<void> {
    if (CoreFile.instance.isAvailable() && this.id) {
      // The folder may not exist.
      await CoreUtils.instance.ignoreErrors(CoreFile.instance.removeDir(CoreFile.instance.getSiteFolder(this.id)));
    }
  }

  /** The files of the site on this device, in bytes. */
  async getSpaceUsage(): Promise<number> {
    if (!CoreFile.instance.isAvailable() || !this.id) {
      return 0;
    }
    const size = CoreFile.instance.getDirectorySize(CoreFile.instance.getSiteFolder(this.id));
    return (await CoreUtils.instance.ignoreErrors(size)) ?? 0;
  }

  /** Files and cached answers, in bytes. */
  async getTotalUsage(): Promise<number> {
    const [files, cache] = await Promise.all([this.getSpaceUsage(), this.getCacheUsage()]);
    return files + (cache ?? 0);
  }

  // Addresses

  getDocsUrl(page?: string): Promise<string> {
    return CoreUrlUtils.instance.getDocsUrl(this.infos?.release, page);
  }

  createSiteUrl(path: string, params?: Record<string, unknown>, anchor?: string): string {
    return CoreUrlUtils.instance.addParamsToUrl(this.siteUrl + path, params, anchor);
  }

  /** Whether the address is a page or a file of this site. */
  containsUrl(url?: string): boolean {
    return this.links.containsUrl(url);
  }

  /** The address to download a file of the site from. It holds a secret: never show or log it. */
  fixPluginfileURL(url: string): string {
    return this.links.fixPluginfileURL(url);
  }

  /** Whether the site serves files by the user's access key. */
  checkTokenPluginFile(url: string): Promise<boolean> {
    return this.links.checkTokenPluginFile(url);
  }

  /** Like `fixPluginfileURL`, once it is known which way the site serves files. */
  checkAndFixPluginfileURL(url: string): Promise<string> {
    return this.links.checkAndFixPluginfileURL(url);
  }

  /** An address that signs the user in and goes on to the given one; the given one itself when that isn't possible. */
  getAutoLoginUrl(url: string, showModal = true): Promise<string> {
    return this.links.getAutoLoginUrl(url, showModal);
  }

  openInAppWithAutoLogin(
    url: string,
    options?: InAppBrowserOptions,
    alertMessage?: string,
  ): Promise<InAppBrowserWindow | undefined> {
    return this.links.openInAppWithAutoLogin(url, options, alertMessage);
  }

  openInBrowserWithAutoLogin(url: string, alertMessage?: string): Promise<void> {
    return this.links.openInBrowserWithAutoLogin(url, alertMessage);
  }

  openInAppWithAutoLoginIfSameSite(
    url: string,
    options?: InAppBrowserOptions,
    alertMessage?: string,
  ): Promise<InAppBrowserWindow | undefined> {
    return this.links.openInAppWithAutoLoginIfSameSite(url, options, alertMessage);
  }

  openInBrowserWithAutoLoginIfSameSite(url: string, alertMessage?: string): Promise<void> {
    return this.links.openInBrowserWithAutoLoginIfSameSite(url, alertMessage);
  }

  // What the site says before anyone signs in

  /** Also takes over the address that the site gives itself. */
  getPublicConfig(): Promise<CoreSitePublicConfigRecord> {
    return this.checks.getPublicConfig();
  }

  checkLocalMobilePlugin(): Promise<CoreSiteLocalMobileCheck> {
    return this.checks.checkLocalMobilePlugin();
  }

  checkIfAppUsesLocalMobile(): boolean {
    return this.checks.checkIfAppUsesLocalMobile();
  }

  /** Completes only when the extension is there and this user's token doesn't belong to it. */
  checkIfLocalMobileInstalledAndNotUsed(): Promise<void> {
    return this.checks.checkIfLocalMobileInstalledAndNotUsed();
  }
}

function databaseName(siteId: string): string {
  return `Site-${siteId}`;
}
