import { Md5 } from 'ts-md5';
import { CoreWSError } from '@/classes/errors';
import { CoreSite } from '@/classes/site';
import type { CoreSiteConfigMap, CoreSiteInfoRecord } from '@/classes/site/types';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreFile } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import type { CoreLogger } from '@/singletons/logger';
import type { CoreSiteMigrations } from './migrations';
import type { CoreSitesSession } from './session';
import type { CoreSitesStore } from './store';
import { CoreStoredSites, parse, siteOf } from './stored';
import { SiteVersionAnswer, askTwiceIfRefused, isValidTavlinVersion, treatInvalidAppVersion } from './versions';

/** The id of one user's account on one site. */
export function createSiteID(siteUrl: string, username: string): string {
  return Md5.hashStr(siteUrl + username);
}

/** Stores, refreshes and deletes accounts on sites. */
export class CoreSiteAccounts {
  constructor(
    protected readonly store: CoreSitesStore,
    protected readonly stored: CoreStoredSites,
    protected readonly migrations: CoreSiteMigrations,
    protected readonly session: CoreSitesSession,
    protected readonly logger: CoreLogger,
  ) {}

  async newSite(
    siteUrl: string,
    token: string,
    privateToken: string,
    login: boolean,
    oauthId?: number,
  ): Promise<string> {
    try {
      return await this.addAccount(siteUrl, token, privateToken, login, oauthId);
    } catch (error) {
      if (error instanceof CoreWSError && error.errorcode === 'invaliddevice') {
        // A server of the other edition refuses this client.
        return treatInvalidAppVersion(SiteVersionAnswer.PLEXOR_APP);
      }
      throw error;
    }
  }

  protected async addAccount(
    siteUrl: string,
    token: string,
    privateToken: string,
    login: boolean,
    oauthId?: number,
  ): Promise<string> {
    const candidate = new CoreSite(undefined, siteUrl, token, undefined, privateToken);
    const info = await candidate.fetchSiteInfo();
    await assertSupported(info);

    const siteId = await this.findSiteId(info.siteurl, info.username);
    const existing = await ignoreErrors(this.stored.get(siteId));
    const site = existing ?? candidate;
    if (existing) {
      existing.siteUrl = siteUrl;
      existing.setToken(token);
      existing.setPrivateToken(privateToken);
      existing.setLoggedOut(false);
    } else {
      candidate.setId(siteId);
    }
    site.setInfo(info);
    site.setOAuthId(oauthId);
    if (!existing) {
      // Every request of a site uses its cache.
      await this.migrations.migrateSiteSchemas(candidate);
    }

    const config = await this.refreshConfig(site, !!existing);
    this.session.inBackground(this.addSite(siteId, siteUrl, token, info, privateToken, config, oauthId));
    this.stored.add(site);
    if (login) {
      this.stored.current = site;
      this.session.inBackground(this.session.login(siteId));
    }
    CoreEvents.trigger(CoreEvents.SITE_ADDED, info, siteId);
    return siteId;
  }

  /** The new settings, or those that the site had. */
  protected async refreshConfig(site: CoreSite, mayFail: boolean): Promise<CoreSiteConfigMap | undefined> {
    const fetching = this.getSiteConfig(site);
    const config = await (mayFail ? ignoreErrors(fetching) : fetching);
    if (config) {
      site.setConfig(config);
    }
    return site.getStoredConfig();
  }

  async addSite(
    id: string,
    siteUrl: string,
    token: string,
    info?: CoreSiteInfoRecord,
    privateToken = '',
    config?: CoreSiteConfigMap,
    oauthId?: number,
  ): Promise<void> {
    await this.store.save({
      id,
      siteUrl,
      token,
      info: info && JSON.stringify(info),
      privateToken,
      config: config && JSON.stringify(config),
      loggedOut: 0,
      oauthId,
    });
  }

  /** Nothing when the site doesn't tell its settings. */
  async getSiteConfig(site: CoreSite): Promise<CoreSiteConfigMap | undefined> {
    const config = site.wsAvailable('tool_mobile_get_config') ? await site.getConfig(undefined, true) : {};
    return Object.keys(config).length ? config : undefined;
  }

  /** The account of a user. It keeps its id, and so its data, when the site moves or gives the user another name. */
  async findSiteId(siteUrl: string, username: string): Promise<string> {
    const rows = (await ignoreErrors(this.store.rows())) ?? [];
    const row = rows.find(({ info }) => {
      const known = parse<CoreSiteInfoRecord>(info);
      return known?.siteurl === siteUrl && known.username === username;
    });
    return row?.id ?? createSiteID(siteUrl, username);
  }

  async updateSiteTokenBySiteId(siteId: string, token: string, privateToken: string): Promise<void> {
    const site = await this.stored.get(siteId);
    site.setToken(token);
    site.setPrivateToken(privateToken);
    site.setLoggedOut(false);
    await this.store.update(siteId, { token, privateToken, loggedOut: 0 });
  }

  /** Fails only when there is no such site, or when it is no longer supported. */
  async updateSiteInfo(siteId?: string): Promise<void> {
    const site = await this.stored.get(siteId);
    const info = await askTwiceIfRefused(
      () => ignoreErrors(site.fetchSiteInfo()),
      (answer) => isValidTavlinVersion(answer) !== SiteVersionAnswer.VALID,
    );
    if (!info || site.isLoggedOut()) {
      // Who has signed out meanwhile leaves no key to the own files behind.
      return;
    }
    site.setInfo(info);
    await assertSupported(info, site.getId());

    const config = await ignoreErrors(this.getSiteConfig(site));
    if (config) {
      site.setConfig(config);
    }
    const changes = {
      info: JSON.stringify(site.getInfo()),
      loggedOut: site.isLoggedOut() ? 1 : 0,
      config: config && JSON.stringify(config),
    };
    await ignoreErrors(this.store.update(site.getId(), changes));
    CoreEvents.trigger(CoreEvents.SITE_UPDATED, info, site.getId());
  }

  async deleteSite(siteId: string): Promise<void> {
    await this.store.ready;
    this.logger.debug(`Delete site ${siteId}`);
    if (this.stored.current?.id === siteId) {
      this.session.inBackground(this.session.logout());
    }

    const site = await this.siteToDelete(siteId);
    await site.deleteDB();
    this.stored.remove(siteId);
    await ignoreErrors(this.store.remove(siteId));
    await site.deleteFolder();
    await ignoreErrors(CoreFile.instance.removeDir(CoreFile.instance.getUnsentFolder(siteId)));
    CoreEvents.trigger(CoreEvents.SITE_DELETED, site, siteId);
  }

  protected async siteToDelete(siteId: string): Promise<CoreSite> {
    try {
      return await this.stored.get(siteId);
    } catch {
      // A damaged database must not keep the user from deleting it, and from signing in anew.
      return siteOf(await this.store.row(siteId));
    }
  }
}

async function assertSupported(info: CoreSiteInfoRecord, siteId?: string): Promise<void> {
  const answer = isValidTavlinVersion(info);
  if (answer !== SiteVersionAnswer.VALID) {
    await treatInvalidAppVersion(answer, siteId);
  }
}
