import { Injectable } from '@angular/core';
import { CoreSite } from '@/classes/site';
import type { CoreSiteConfigMap, CoreSiteInfoRecord, CoreSitePublicConfigRecord } from '@/classes/site/types';
import type { SQLiteDB } from '@/classes/sqlitedb';
import { translatedError } from '@/classes/translated-error';
import type { CoreConfigSite, CoreDemoSite } from '@/singletons/config';
import { CoreConstants } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';
import { CoreSiteAccounts, createSiteID } from './sites/accounts';
import type { CoreSiteFinder } from './sites/check';
import type { CoreSitesTableRow } from './sites/database';
import { CoreSiteLists } from './sites/lists';
import { CoreSiteMigrations } from './sites/migrations';
import { getReadingStrategyPreSets } from './sites/reading-strategy';
import type { SiteDbSchema } from './sites/schemas';
import { CoreSitesSession } from './sites/session';
import { CoreSitesStore } from './sites/store';
import { CoreStoredSites } from './sites/stored';
import type { CoreSiteCheckResult, CoreSiteListEntry, CoreSiteRootURLResult, CoreSiteTokenResult } from './sites/types';
import {
  SiteVersionAnswer,
  checkRequiredMinimumVersion,
  convertVersionName,
  getReleaseNumber,
  isValidTavlinVersion,
  treatInvalidAppVersion,
  validatePlexorVersion,
} from './sites/versions';

export { ReadingStrategy } from './sites/reading-strategy';
export { registerSiteSchema } from './sites/schemas';
export type { SiteDbSchema } from './sites/schemas';
export type { CoreSitesTableRow } from './sites/database';
export type { CoreSiteCheckResult, CoreSiteListEntry, CoreSiteRootURLResult, CoreSiteTokenResult } from './sites/types';

/** The stored sites, each with one user's account, and the current one. */
@Injectable({ providedIn: 'root' })
export class CoreSitesProvider {
  static readonly VALID_VERSION = SiteVersionAnswer.VALID;
  static readonly INVALID_VERSION = SiteVersionAnswer.INVALID;
  static readonly TAVLIN_APP = SiteVersionAnswer.TAVLIN_APP;
  static readonly PLEXOR_APP = SiteVersionAnswer.PLEXOR_APP;

  protected readonly logger = CoreLogger.getInstance('CoreSitesProvider');
  /** The web service of each address that was checked. */
  protected readonly services = new Map<string, string>();
  protected readonly store = new CoreSitesStore();
  protected readonly migrations = new CoreSiteMigrations(this.logger);
  protected readonly stored = new CoreStoredSites(this.store, this.migrations);
  protected readonly session = new CoreSitesSession(this.store, this.stored, this.logger);
  protected readonly accounts = new CoreSiteAccounts(
    this.store,
    this.stored,
    this.migrations,
    this.session,
    this.logger,
  );
  protected readonly lists = new CoreSiteLists(this.store, this.stored);

  // Before anyone has signed in

  /** Checks an address, first with the given protocol. An address that begins with "https://" is checked only so. */
  async checkSite(siteUrl: string, protocol = 'https://'): Promise<CoreSiteCheckResult> {
    return (await this.getFinder()).checkSite(siteUrl, protocol);
  }

  async checkSiteWithProtocol(siteUrl: string, protocol: string): Promise<CoreSiteCheckResult> {
    return (await this.getFinder()).checkSiteWithProtocol(siteUrl, protocol);
  }

  /** Completes when a site of the platform answers at the address. */
  async siteExists(siteUrl: string): Promise<void> {
    await (await this.getFinder()).siteExists(siteUrl);
  }

  async getUserToken(
    siteUrl: string,
    username: string,
    password: string,
    service?: string,
    retry?: boolean,
  ): Promise<CoreSiteTokenResult> {
    return (await this.getFinder()).getUserToken(siteUrl, username, password, service, retry);
  }

  /** The web service to ask a site's tokens for. */
  determineService(siteUrl: string): string {
    return (
      this.services.get(siteUrl.replace('https://', 'http://')) ??
      this.services.get(siteUrl.replace('http://', 'https://')) ??
      CoreConstants.CONFIG.wsservice
    );
  }

  getSitePublicConfig(siteUrl: string): Promise<CoreSitePublicConfigRecord> {
    return new CoreSite(undefined, siteUrl).getPublicConfig();
  }

  /** Who is signed in doesn't need it. */
  private async getFinder(): Promise<CoreSiteFinder> {
    const { CoreSiteFinder } = await import('./sites/check').catch(() => {
      throw translatedError('core.networkerrormsg');
    });
    return new CoreSiteFinder(this.services);
  }

  /** The demo account of a name, in builds that have some. */
  getDemoSiteData(name: string): CoreDemoSite | undefined {
    const accounts = CoreConstants.CONFIG.demo_sites;
    const key = name.toLowerCase();
    return Object.hasOwn(accounts, key) ? accounts[key] : undefined;
  }

  /** No directory of sites is consulted. */
  async findSites(_search: string): Promise<CoreConfigSite[]> {
    return [];
  }

  // Whether client and site fit together

  isValidTavlinVersion(info?: CoreSiteInfoRecord): SiteVersionAnswer {
    return isValidTavlinVersion(info);
  }

  validatePlexorVersion(info: CoreSiteInfoRecord): SiteVersionAnswer {
    return validatePlexorVersion(info);
  }

  getReleaseNumber(rawRelease: string): string {
    return getReleaseNumber(rawRelease);
  }

  /** Always fails, with the reason for the user. Marks a given site as logged out. */
  treatInvalidAppVersion(result: SiteVersionAnswer, siteId?: string): Promise<never> {
    return treatInvalidAppVersion(result, siteId);
  }

  checkApplication(response: CoreSiteCheckResult): Promise<void> {
    return checkRequiredMinimumVersion(response.config);
  }

  /** Fails when the site wants a newer client. The user is told, and the session with that site ends. */
  checkRequiredMinimumVersion(config?: CoreSitePublicConfigRecord | CoreSiteConfigMap, siteId?: string): Promise<void> {
    return checkRequiredMinimumVersion(config, siteId);
  }

  convertVersionName(name: string): number {
    return convertVersionName(name);
  }

  // Accounts

  createSiteID(siteUrl: string, username: string): string {
    return createSiteID(siteUrl, username);
  }

  /** Stores the account of a token, and makes it current unless told otherwise. Gives the site's id. */
  newSite(siteUrl: string, token: string, privateToken = '', login = true, oauthId?: number): Promise<string> {
    return this.accounts.newSite(siteUrl, token, privateToken, login, oauthId);
  }

  addSite(
    id: string,
    siteUrl: string,
    token: string,
    info?: CoreSiteInfoRecord,
    privateToken = '',
    config?: CoreSiteConfigMap,
    oauthId?: number,
  ): Promise<void> {
    return this.accounts.addSite(id, siteUrl, token, info, privateToken, config, oauthId);
  }

  async updateSiteToken(siteUrl: string, username: string, token: string, privateToken = ''): Promise<void> {
    const siteId = await this.accounts.findSiteId(siteUrl, username);
    await this.accounts.updateSiteTokenBySiteId(siteId, token, privateToken);
    // The user may have been signed out before the question for the password came.
    this.stored.current = await this.stored.get(siteId);
    await this.session.login(siteId);
  }

  updateSiteTokenBySiteId(siteId: string, token: string, privateToken = ''): Promise<void> {
    return this.accounts.updateSiteTokenBySiteId(siteId, token, privateToken);
  }

  /** Asks the site again who the user is and what it offers. Without an answer all stays as it is. */
  updateSiteInfo(siteId?: string): Promise<void> {
    return this.accounts.updateSiteInfo(siteId);
  }

  async updateSiteInfoByUrl(siteUrl: string, username: string): Promise<void> {
    await this.accounts.updateSiteInfo(await this.accounts.findSiteId(siteUrl, username));
  }

  /** Deletes the account with all that it has on this device. */
  deleteSite(siteId: string): Promise<void> {
    return this.accounts.deleteSite(siteId);
  }

  /** Nothing when the site doesn't tell its settings. */
  getSiteConfig(site: CoreSite): Promise<CoreSiteConfigMap | undefined> {
    return this.accounts.getSiteConfig(site);
  }

  // The session

  /** False when the user must sign in again or has gone elsewhere meanwhile, or when the client is too old. */
  loadSite(siteId: string, pageName?: string, params?: Readonly<Record<string, unknown>>): Promise<boolean> {
    return this.session.loadSite(siteId, pageName, params);
  }

  login(siteId: string): Promise<void> {
    return this.session.login(siteId);
  }

  /** The account and its data stay on the device. */
  logout(): Promise<void> {
    return this.session.logout();
  }

  /** Loads the site that was current when the app was closed. Once for each start. */
  restoreSession(): Promise<void> {
    return this.session.restoreSession();
  }

  /** Marks whether the user must sign in again. The stored token goes in both cases. */
  setSiteLoggedOut(siteId: string, loggedOut: boolean): Promise<void> {
    return this.session.setSiteLoggedOut(siteId, loggedOut);
  }

  getCurrentSite(): CoreSite | undefined {
    return this.stored.current;
  }

  /** Empty when there is none. */
  getCurrentSiteId(): string {
    return this.stored.current?.id ?? '';
  }

  /** The course that is the home page of the current site. */
  getCurrentSiteHomeId(): number {
    return this.stored.current?.getSiteHomeId() ?? 1;
  }

  getCurrentSiteUserId(): number {
    return this.stored.current?.getUserId() ?? 0;
  }

  isLoggedIn(): boolean {
    return !!this.stored.current?.token;
  }

  /** Without an argument, whether any site is current. */
  isCurrentSite(site?: string | CoreSite): boolean {
    const current = this.stored.current;
    if (!site || !current) {
      return !!current;
    }
    return current.id === (typeof site === 'string' ? site : site.id);
  }

  /** Forgets it in memory only: the next start restores it. */
  unsetCurrentSite(): void {
    this.stored.current = undefined;
  }

  // One site; by default the current one

  getSite(siteId?: string): Promise<CoreSite> {
    return this.stored.get(siteId);
  }

  makeSiteFromSiteListEntry(entry: CoreSitesTableRow): Promise<CoreSite> {
    return this.stored.make(entry);
  }

  async getSiteDb(siteId?: string): Promise<SQLiteDB> {
    return (await this.getSite(siteId)).getDb();
  }

  async getSiteHomeId(siteId?: string): Promise<number> {
    return (await this.getSite(siteId)).getSiteHomeId();
  }

  async isFeatureDisabled(name: string, siteId?: string): Promise<boolean> {
    return (await this.getSite(siteId)).isFeatureDisabled(name);
  }

  wsAvailableInCurrentSite(method: string, checkPrefix = true): boolean {
    return !!this.stored.current?.wsAvailable(method, checkPrefix);
  }

  /** The options of a request, by where the data should come from. */
  readonly getReadingStrategyPreSets = getReadingStrategyPreSets;

  // All sites

  async hasSites(): Promise<boolean> {
    return (await this.store.count()) > 0;
  }

  getSites(ids?: string[]): Promise<CoreSiteListEntry[]> {
    return this.lists.getSites(ids);
  }

  /** By address, then by name of the user. */
  getSortedSites(ids?: string[]): Promise<CoreSiteListEntry[]> {
    return this.lists.getSortedSites(ids);
  }

  async getSitesIds(): Promise<string[]> {
    return (await this.store.rows()).map(({ id }) => id);
  }

  async getLoggedInSitesIds(): Promise<string[]> {
    return (await this.store.rows()).filter(({ loggedOut }) => loggedOut === 0).map(({ id }) => id);
  }

  /** Fails when nobody is signed in. */
  getStoredCurrentSiteId(): Promise<string> {
    return this.store.currentSiteId();
  }

  /** The sites that a link belongs to. With `prioritize` the current site alone, if it is one of them. */
  getSiteIdsFromUrl(url: string, prioritize?: boolean, username?: string): Promise<string[]> {
    return this.lists.getSiteIdsFromUrl(url, prioritize, username);
  }

  /** Whether an address is that of a stored site itself, not of a page in it. */
  isStoredRootURL(url: string, username?: string): Promise<CoreSiteRootURLResult> {
    return this.lists.isStoredRootURL(url, username);
  }

  // Tables in the databases of sites

  /** Brings the tables of a site up to date. */
  migrateSiteSchemas(site: CoreSite): Promise<void> {
    return this.migrations.migrateSiteSchemas(site);
  }

  applySiteSchemas(site: CoreSite, schemas: ReadonlyMap<string, SiteDbSchema>): Promise<void> {
    return this.migrations.applySiteSchemas(site, schemas);
  }

  applySiteSchema(site: CoreSite, schema: SiteDbSchema, oldVersion: number): Promise<void> {
    return this.migrations.applySiteSchema(site, schema, oldVersion);
  }

  /** Adds the tables of a plugin to the current site. Everybody else calls the function of this name, at start. */
  async registerSiteSchema(schema: SiteDbSchema): Promise<void> {
    if (this.stored.current) {
      await this.migrations.registerSiteSchema(this.stored.current, schema);
    }
  }

  /** Tables whose rows may be deleted to free space. */
  getSiteTableSchemasToClear(site: CoreSite): string[] {
    return this.migrations.getSiteTableSchemasToClear(site);
  }
}
