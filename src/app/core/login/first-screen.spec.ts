/*
 * Checks where a start without a signed-in user ends, using the real login routes. Each case
 * prepares an account or a stored redirect, runs the init processes, opens /login and compares the
 * address that is reached.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, RouterOutlet, provideRouter } from '@angular/router';
import { CoreApp, CoreInit, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { CoreLoginModule } from './login.module';

@Component({ selector: 'app-shell', imports: [RouterOutlet], template: '<router-outlet />' })
class Shell {}

describe('a start without a signed-in user', () => {
  setUpClient(provideRouter([{ path: 'login', loadChildren: () => CoreLoginModule }]));

  it.each([
    ['the screen for a first account', false, '', '/login/site'],
    ['the list of accounts', true, '', '/login/sites'],
    [
      'the page that was asked for before the app restarted',
      true,
      '/login/forgottenpassword',
      '/login/forgottenpassword',
    ],
  ])('leads to %s', async (_, hasAccount, wanted, expected) => {
    // Signing in and out again leaves an account in the list with nobody logged in, the state in
    // which the guard goes on to look for sites.
    if (hasAccount) {
      const site = demoSite();
      const { token, privatetoken } = await site.signIn();
      await CoreSites.instance.newSite(site.url, token, privatetoken);
      await CoreSites.instance.logout();
    }
    // An empty `wanted` makes the first argument empty as well. With a page it is 'NoSite', so the
    // redirect counts and the init screen isn't left out.
    CoreApp.instance.storeRedirect(wanted && 'NoSite', wanted, {});
    CoreInit.instance.executeInitProcesses();
    await CoreInit.instance.ready();

    const shell = TestBed.createComponent(Shell);
    await TestBed.inject(Router).navigateByUrl('/login');
    shell.autoDetectChanges();
    // Further screens may open after the first navigation has ended, so the address is polled for
    // up to 5 seconds.
    await expect.poll(() => CoreApp.instance.getCurrentPage(), { timeout: 5000 }).toBe(expected);
  });
});
