import type { Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreSite } from '@/classes/site';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { SITE_SCHEMA } from '@/services/filepool/database';
import { CoreSitesProvider } from '@/services/sites';
import type { DemoSite } from './demo-site';

let current: CoreSite | undefined;

/** For `setUpClient`: a client with the one site that `signIn` gives. */
export const ONE_SITE: Provider = {
  provide: CoreSitesProvider,
  useValue: {
    getSite: async () => current ?? Promise.reject(new Error('No current site found.')),
    getSiteDb: async () => current?.getDb(),
    getCurrentSite: () => current,
    getCurrentSiteId: () => current?.id ?? '',
    isLoggedIn: () => !!current,
  },
};

export async function signIn(demo: DemoSite): Promise<CoreSite> {
  const { token, privatetoken } = await demo.signIn();
  const site = new CoreSite(undefined, demo.url, token, undefined, privatetoken);
  site.setInfo(await site.fetchSiteInfo());
  site.setId(demo.url.split('/').at(-1)!);
  await site
    .getDb()
    .execute(
      'CREATE TABLE wscache_2 (id TEXT PRIMARY KEY, data TEXT, key TEXT, expirationTime INTEGER, component TEXT, componentId INTEGER)',
    );
  await site.getDb().createTablesFromSchema(SITE_SCHEMA.tables!);
  await TestBed.inject(CoreEmulatorHelperProvider).load();
  current = site;
  return site;
}

export function signOut(): void {
  current = undefined;
}
