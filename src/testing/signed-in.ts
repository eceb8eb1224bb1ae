import { TestBed } from '@angular/core/testing';
import type { CoreSite } from '@/classes/site';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { registerCoreSiteSchemas } from '@/core-services';
import { CoreSites } from '@/singletons/companions';
import type { DemoSite } from './demo-site';

/** Signs the client in to a demo site, and gives what it knows of it. */
export async function signIn(demo: DemoSite, username?: string): Promise<CoreSite> {
  registerCoreSiteSchemas();
  await TestBed.inject(CoreEmulatorHelperProvider).load();
  const { token, privatetoken } = await demo.signIn(username);
  const siteId = await CoreSites.instance.newSite(demo.url, token, privatetoken);
  return CoreSites.instance.getSite(siteId);
}
