/*
 * Tests how AuthGuard answers when the main menu is entered: not before the init processes have
 * run, with the login page for a site that was signed out, and with the tab that the account
 * begins at. The routes are those of the main menu plus one extra page, all behind the guard. The
 * second test starts the client several times with the same account, because what one start leaves
 * behind about the first tab decides where the guard sends the next.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, UrlTree } from '@angular/router';
import { CoreHomeMainMenuHandler } from '@/core/mainmenu/handlers/home';
import { buildMainMenuRoutes } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuHandler, CoreMainMenuHandlers } from '@/core/mainmenu/services/mainmenu-delegate';
import { fetchFirstScreen, noteFirstScreen } from '@/first-screen';
import { CoreInit, CoreSites } from '@/singletons/companions';
import { restartClient, setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AuthGuard } from './auth';

@Component({ selector: 'app-boats', template: 'Boats' })
class BoatsPage {}

/**
 * Plays a tab that the site adds. Its priority ranks it before Home, so that the first tab is no
 * longer home.
 */
const boats: CoreMainMenuHandler = {
  name: 'boats',
  priority: 2000,
  isEnabled: () => true,
  getDisplayData: () => ({ icon: 'fa-star', title: 'Boats', page: 'boats', class: '' }),
};

describe('the way into the main menu', () => {
  const routes = buildMainMenuRoutes([{ path: 'boats', component: BoatsPage }]);
  setUpClient(...providePages([{ path: '', canActivate: [AuthGuard], children: routes }]));

  it('is open to those who are signed in, and only once the start is over', async () => {
    const guard = TestBed.inject(AuthGuard);
    const site = demoSite();
    const { token, privatetoken } = await site.signIn();
    const siteId = await CoreSites.instance.newSite(site.url, token, privatetoken);

    let answered = false;
    // Not awaited: the guard waits for CoreInit, which is only set going further down.
    const answer = guard.canActivate().finally(() => (answered = true));
    await new Promise((resolve) => setTimeout(resolve));
    expect(answered).toBe(false);
    CoreInit.instance.executeInitProcesses();
    expect(await answer).toBe(true);

    // On a shared device, the browser's Back must not lead into the account of the last user.
    await CoreSites.instance.setSiteLoggedOut(siteId, true);
    // The site still counts as the current one here, so the refusal hangs on isLoggedOut(). After
    // logout() below, isLoggedIn() refuses already.
    expect(String(await guard.canActivate())).toBe('/login');
    await CoreSites.instance.logout();
    expect(await guard.canActivate()).toBeInstanceOf(UrlTree);
  });

  it('leads to the first tab, whichever that is on the site', async () => {
    const demo = demoSite();
    const site = await signIn(demo);
    let address = '/';
    // The session and the init processes come before the pages, or the guard would hold the
    // navigation up or send it to the login. The address is read at each call, so the test can
    // move where a start begins.
    const start = async (...others: CoreMainMenuHandler[]) => {
      await restartClient();
      await CoreSites.instance.restoreSession();
      CoreInit.instance.executeInitProcesses();
      for (const handler of [new CoreHomeMainMenuHandler(), ...others]) {
        CoreMainMenuHandlers.instance.registerHandler(handler);
      }
      await CoreMainMenuHandlers.instance.updateHandlers();
      await openPages(address);
      const router = TestBed.inject(Router);
      await eventually(() => expect(router.url).not.toBe('/'));
      return router.url;
    };
    expect(await start()).toBe('/home');
    // What a plugin of the site puts before Home is known from the next start on.
    await eventually(async () => expect(await start(boats)).toBe('/boats'));

    // A start begins where the last one did, which may have been that of another account.
    const here = location.href;
    noteFirstScreen('home');
    fetchFirstScreen();
    expect(location.href).not.toBe(here);
    history.replaceState(history.state, '', here);
    address = '/home';
    // The guess is noted and the address is /home, but the account begins at Boats. So
    // beginsAtHome() gives false, which differs from wasGuessed, and the guard sends the start to
    // / for the menu to choose.
    expect(await start(boats)).toBe('/boats');
    address = '/';
    await start();

    // Even where home is stored as the first tab, beginsAtHome() asks isFeatureDisabled() first,
    // so the guard leaves the choice to the menu.
    await demo.control({ settings: { config: { tool_mobile_disabledfeatures: 'CoreMainMenuDelegate_CoreHome' } } });
    await CoreSites.instance.updateSiteInfo(site.getId());
    expect(await start()).toBe('/more');
  });
});
