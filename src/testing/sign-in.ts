import { TestBed } from '@angular/core/testing';
import type { CoreSite } from '@/classes/site';
import { CoreEmulatorHelperProvider } from '@/core/emulator/emulator-helper';
import { CoreSites } from '@/singletons/companions';
import type { DemoSite } from './demo-site';

/** A client with files, and with an account of the demo site signed in. */
export async function signIn(demo: DemoSite, username = 'student'): Promise<CoreSite> {
  await TestBed.inject(CoreEmulatorHelperProvider).load();
  const { token, privatetoken } = await demo.signIn(username);
  return CoreSites.instance.getSite(await CoreSites.instance.newSite(demo.url, token, privatetoken));
}
