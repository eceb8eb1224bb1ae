import { Injectable, inject } from '@angular/core';
import { Router, UrlTree } from '@angular/router';
import { CoreInit, CoreSites } from '@/singletons/companions';
import { fetchNextScreen, rememberNextScreen } from './next-screen';

/** Opens the main menu to those who are signed in, once the start is over. */
@Injectable({ providedIn: 'root' })
export class AuthGuard {
  private readonly router = inject(Router);

  canActivate(): Promise<true | UrlTree> {
    return this.guard();
  }

  canLoad(): Promise<true | UrlTree> {
    return this.guard();
  }

  protected async guard(): Promise<true | UrlTree> {
    if (!CoreInit.instance.isReady()) {
      fetchNextScreen();
      await CoreInit.instance.ready();
    }

    // A site that was logged out stays loaded for a while. Going back in the browser must not revive its session.
    const canEnter = CoreSites.instance.isLoggedIn() && !CoreSites.instance.getCurrentSite()?.isLoggedOut();
    if (canEnter) {
      rememberNextScreen('menu');
    }
    return canEnter || this.router.parseUrl('/login');
  }
}
