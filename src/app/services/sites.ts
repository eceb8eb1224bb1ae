import { Injectable } from '@angular/core';
import type { CoreSite } from '@/classes/site';
import type { SQLiteDB } from '@/classes/sqlitedb';
import type { CoreSiteConfigMap, CoreSitePublicConfigRecord } from '@/classes/site/types';
import type { CoreDemoSite, CoreConfigSite } from '@/singletons/config';
import type { CoreSiteCheckResult, CoreSiteListEntry, CoreSiteRootURLResult, CoreSiteTokenResult } from './sites/types';

export type { CoreSiteCheckResult, CoreSiteListEntry, CoreSiteRootURLResult, CoreSiteTokenResult } from './sites/types';

function notWritten(): never {
  throw new Error('not written yet');
}

/** The stored sites, and the current one. */
@Injectable({ providedIn: 'root' })
export class CoreSitesProvider {
  /** Checks an address, first with the given protocol. */
  async checkSite(_siteUrl: string, _protocol = 'https://'): Promise<CoreSiteCheckResult> {
    return notWritten();
  }

  async checkApplication(_response: CoreSiteCheckResult): Promise<void> {
    return notWritten();
  }

  async checkRequiredMinimumVersion(
    _config?: CoreSitePublicConfigRecord | CoreSiteConfigMap,
    _siteId?: string,
  ): Promise<void> {
    return notWritten();
  }

  async getUserToken(
    _siteUrl: string,
    _username: string,
    _password: string,
    _service?: string,
  ): Promise<CoreSiteTokenResult> {
    return notWritten();
  }

  determineService(_siteUrl: string): string {
    return notWritten();
  }

  getDemoSiteData(_name: string): CoreDemoSite | undefined {
    return notWritten();
  }

  async findSites(_search: string): Promise<CoreConfigSite[]> {
    return notWritten();
  }

  /** Stores the account of a token, and makes it current. Gives the site's id. */
  async newSite(
    _siteUrl: string,
    _token: string,
    _privateToken = '',
    _login = true,
    _oauthId?: number,
  ): Promise<string> {
    return notWritten();
  }

  /** False when the user must sign in again, or when the client is too old. */
  async loadSite(_siteId: string, _pageName?: string, _params?: Readonly<Record<string, unknown>>): Promise<boolean> {
    return notWritten();
  }

  async restoreSession(): Promise<void> {
    return notWritten();
  }

  async logout(): Promise<void> {
    return notWritten();
  }

  async deleteSite(_siteId: string): Promise<void> {
    return notWritten();
  }

  async updateSiteToken(_siteUrl: string, _username: string, _token: string, _privateToken = ''): Promise<void> {
    return notWritten();
  }

  async updateSiteInfo(_siteId?: string): Promise<void> {
    return notWritten();
  }

  async updateSiteInfoByUrl(_siteUrl: string, _username: string): Promise<void> {
    return notWritten();
  }

  /** By default the current site. */
  async getSite(_siteId?: string): Promise<CoreSite> {
    return notWritten();
  }

  async getSiteDb(_siteId?: string): Promise<SQLiteDB> {
    return notWritten();
  }

  getCurrentSite(): CoreSite | undefined {
    return undefined;
  }

  /** Empty when there is none. */
  getCurrentSiteId(): string {
    return this.getCurrentSite()?.getId() ?? '';
  }

  isLoggedIn(): boolean {
    return !!this.getCurrentSite()?.getToken();
  }

  unsetCurrentSite(): void {
    return notWritten();
  }

  async hasSites(): Promise<boolean> {
    return notWritten();
  }

  async getSites(_ids?: string[]): Promise<CoreSiteListEntry[]> {
    return notWritten();
  }

  async getSortedSites(_ids?: string[]): Promise<CoreSiteListEntry[]> {
    return notWritten();
  }

  async getSiteIdsFromUrl(_url: string, _prioritize?: boolean, _username?: string): Promise<string[]> {
    return notWritten();
  }

  async isStoredRootURL(_url: string, _username?: string): Promise<CoreSiteRootURLResult> {
    return notWritten();
  }

  wsAvailableInCurrentSite(_method: string, _checkPrefix = true): boolean {
    return notWritten();
  }
}
