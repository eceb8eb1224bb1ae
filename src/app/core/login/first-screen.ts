import { inject } from '@angular/core';
import { CanActivateFn, Router } from '@angular/router';
import { noteFirstScreen } from '@/first-screen';
import { CoreApp, CoreInit, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';

/**
 * Most starts without a signed-in user end on the list of accounts, or on the screen for the first one. The screens on
 * the way there only look what to open next, and on old phones each costs a moment: when it is plain, they are left out.
 */
export const pastInitScreen: CanActivateFn = async () => {
  const router = inject(Router);
  const isPlain =
    CoreInit.instance.isReady() && !CoreSites.instance.isLoggedIn() && !CoreApp.instance.getRedirect().siteId;
  if (!isPlain) {
    return true;
  }
  // Where the build names the sites, the list itself knows what comes next.
  const hasList = CoreConstants.CONFIG.siteurl.length || (await CoreSites.instance.hasSites().catch(() => true));
  const screen = hasList ? 'sites' : 'site';
  noteFirstScreen(screen);
  return router.parseUrl(`/login/${screen}`);
};
