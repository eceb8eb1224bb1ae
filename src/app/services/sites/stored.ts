import { CoreError } from '@/classes/errors';
import { CoreSite } from '@/classes/site';
import type { CoreSiteConfigMap, CoreSiteInfoRecord } from '@/classes/site/types';
import { CoreTextUtils } from '@/singletons/companions';
import type { CoreSitesTableRow } from './database';
import type { CoreSiteMigrations } from './migrations';
import type { CoreSitesStore } from './store';

/** One `CoreSite` for each stored site: a renewed token must reach everybody who works with it. */
export class CoreStoredSites {
  /** The one that the user is signed in to. */
  current?: CoreSite;

  protected readonly sites = new Map<string, CoreSite>();
  protected readonly building = new Map<string, Promise<CoreSite>>();

  constructor(
    protected readonly store: CoreSitesStore,
    protected readonly migrations: CoreSiteMigrations,
  ) {}

  async get(siteId?: string): Promise<CoreSite> {
    await this.store.ready;
    if (!siteId) {
      if (!this.current) {
        throw new CoreError('No current site found.');
      }
      return this.current;
    }
    if (siteId === this.current?.id) {
      return this.current;
    }
    return this.sites.get(siteId) ?? this.make(await this.store.row(siteId));
  }

  /** Completes when the tables of the site are there. */
  make(row: CoreSitesTableRow): Promise<CoreSite> {
    const site = this.sites.get(row.id);
    if (site) {
      return Promise.resolve(site);
    }
    let building = this.building.get(row.id);
    if (!building) {
      building = this.build(row).finally(() => this.building.delete(row.id));
      this.building.set(row.id, building);
    }
    return building;
  }

  protected async build(row: CoreSitesTableRow): Promise<CoreSite> {
    const site = siteOf(row);
    await this.migrations.migrateSiteSchemas(site);
    this.sites.set(row.id, site);
    return site;
  }

  add(site: CoreSite): void {
    this.sites.set(site.getId(), site);
  }

  remove(siteId: string): void {
    this.sites.delete(siteId);
  }
}

/** The site of a row; its tables may not be up to date. */
export function siteOf(row: CoreSitesTableRow): CoreSite {
  const site = new CoreSite(
    row.id,
    row.siteUrl,
    row.token,
    parse<CoreSiteInfoRecord>(row.info),
    row.privateToken,
    parse<CoreSiteConfigMap>(row.config),
    row.loggedOut === 1,
  );
  site.setOAuthId(row.oauthId ?? undefined);
  return site;
}

/** Nothing when there is nothing, or when it is damaged. */
export function parse<T>(json?: string | null): T | undefined {
  return (json && CoreTextUtils.instance.parseJSON<T | null>(json, null)) || undefined;
}
