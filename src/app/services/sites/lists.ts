import type { CoreSite } from '@/classes/site';
import type { CoreSiteInfoRecord } from '@/classes/site/types';
import { CoreUrlUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { isPartOfSite } from '@/singletons/site-address';
import type { CoreSitesStore } from './store';
import { CoreStoredSites, parse } from './stored';
import type { CoreSiteListEntry, CoreSiteRootURLResult } from './types';

/** Questions about all stored sites. */
export class CoreSiteLists {
  constructor(
    protected readonly store: CoreSitesStore,
    protected readonly stored: CoreStoredSites,
  ) {}

  async getSites(ids?: string[]): Promise<CoreSiteListEntry[]> {
    return (await this.store.rows())
      .filter(({ id }) => !ids || ids.includes(id))
      .map((row) => {
        const info = parse<CoreSiteInfoRecord>(row.info);
        return {
          id: row.id,
          siteUrl: row.siteUrl,
          fullName: info?.fullname,
          siteName: CoreConstants.CONFIG.sitename || info?.sitename,
          avatar: info?.userpictureurl,
          siteHomeId: info?.siteid || 1,
        };
      });
  }

  /** By address, then by name of the user. */
  async getSortedSites(ids?: string[]): Promise<CoreSiteListEntry[]> {
    const address = (site: CoreSiteListEntry): string => site.siteUrl.replace(/^https?:\/\//, '').toLowerCase();
    const user = (site: CoreSiteListEntry): string => site.fullName?.toLowerCase().trim() ?? '';
    return (await this.getSites(ids)).sort(
      (a, b) => address(a).localeCompare(address(b)) || (user(a) && user(b) ? user(a).localeCompare(user(b)) : 0),
    );
  }

  async getSiteIdsFromUrl(url: string, prioritize?: boolean, username?: string): Promise<string[]> {
    const current = this.stored.current;
    const isOfUser = (site: CoreSite): boolean => !username || site.getInfo()?.username === username;

    if (prioritize && current?.containsUrl(url) && isOfUser(current)) {
      return [current.getId()];
    }
    if (!/^https?:\/\//i.test(url)) {
      // A relative address belongs to the current site, a "mailto:" to none.
      return !current || CoreUrlUtils.instance.isAbsoluteURL(url) ? [] : [current.getId()];
    }

    try {
      const rows = await this.store.rows();
      const sites = await Promise.all(rows.map((row) => this.stored.make(row)));
      return sites.filter((site) => site.containsUrl(url) && isOfUser(site)).map((site) => site.getId());
    } catch {
      // Then the link opens like any other web page.
      return [];
    }
  }

  async isStoredRootURL(url: string, username?: string): Promise<CoreSiteRootURLResult> {
    const siteIds = await this.getSiteIdsFromUrl(url, true, username);
    if (!siteIds.length) {
      return { siteIds };
    }
    // Several are several users of one site.
    const site = await this.stored.get(siteIds[0]);
    const isRoot = isPartOfSite(site.getURL(), url) && !/[?#]/.test(url);
    return isRoot ? { siteIds, site } : { siteIds };
  }
}
