import { TestBed } from '@angular/core/testing';
import { UrlTree, provideRouter } from '@angular/router';
import { CoreInit, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { AuthGuard } from './auth';

describe('the way into the main menu', () => {
  setUpClient(provideRouter([]));

  it('is open to those who are signed in, and only once the start is over', async () => {
    const guard = TestBed.inject(AuthGuard);
    const site = demoSite();
    const { token, privatetoken } = await site.signIn();
    const siteId = await CoreSites.instance.newSite(site.url, token, privatetoken);

    let answered = false;
    const answer = guard.canActivate().finally(() => (answered = true));
    await new Promise((resolve) => setTimeout(resolve));
    expect(answered).toBe(false);
    CoreInit.instance.executeInitProcesses();
    expect(await answer).toBe(true);

    // On a shared device, the browser's Back must not lead into the account of the last user.
    await CoreSites.instance.setSiteLoggedOut(siteId, true);
    expect(String(await guard.canActivate())).toBe('/login');
    await CoreSites.instance.logout();
    expect(await guard.canActivate()).toBeInstanceOf(UrlTree);
  });
});
