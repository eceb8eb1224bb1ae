import { Injectable, inject } from '@angular/core';
import { Router, UrlTree } from '@angular/router';
import { expectsMenu, takeHomeGuess } from '@/first-screen';
import { CoreInit, CoreSites } from '@/singletons/companions';
import { beginsAtHome } from './first-tab';

/** Opens the main menu to those who are signed in, once the start is over. */
@Injectable({ providedIn: 'root' })
export class AuthGuard {
  private readonly router = inject(Router);

  async canActivate(): Promise<true | UrlTree> {
    const answer = await this.guard();
    const url = String(this.router.currentNavigation()?.finalUrl);
    const wasGuessed = takeHomeGuess() && url === '/home';
    if (answer !== true || !(url === '/' || wasGuessed) || (await beginsAtHome()) === wasGuessed) {
      return answer;
    }
    // A menu that opens its first tab by itself costs each start a second navigation.
    return this.router.parseUrl(wasGuessed ? '/' : '/home');
  }

  canLoad(): true | Promise<true | UrlTree> {
    // Who isn't signed in doesn't get past the other question. The router prepares the menu while the databases open.
    return expectsMenu() || this.guard();
  }

  protected async guard(): Promise<true | UrlTree> {
    await CoreInit.instance.ready();

    // A site that was logged out stays loaded for a while. Going back in the browser must not revive its session.
    const canEnter = CoreSites.instance.isLoggedIn() && !CoreSites.instance.getCurrentSite()?.isLoggedOut();
    return canEnter || this.router.parseUrl('/login');
  }
}
