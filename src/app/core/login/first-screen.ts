import { inject } from '@angular/core';
import { CanActivateFn, Router } from '@angular/router';
import { CoreApp, CoreInit, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';

// Most starts without a signed-in user end on one of two screens. The screens on the way there only look what to open
// next, so they are left out when that is plain: on old phones each costs a moment.

/** Leads past the init screen when nobody is signed in and nothing else is to be opened. */
export const firstLoginScreen: CanActivateFn = () => {
  const isPlain =
    CoreInit.instance.isReady() && !CoreSites.instance.isLoggedIn() && !CoreApp.instance.getRedirect().siteId;
  return !isPlain || inject(Router).parseUrl('/login/sites');
};

/** Leads past an empty list of sites. Where the build names the sites, the list itself knows what comes next. */
export const sitesOrFirstSite: CanActivateFn = async () => {
  const router = inject(Router);
  if (CoreConstants.CONFIG.siteurl.length || (await CoreSites.instance.hasSites().catch(() => true))) {
    return true;
  }
  return router.parseUrl('/login/site');
};
