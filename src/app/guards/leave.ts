import { inject } from '@angular/core';
import { CanActivateChildFn, Router } from '@angular/router';
import { CoreLeaveChecks } from '@/services/leave-checks';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { closeTopOverlay } from './overlay';

/**
 * For all pages at once. The user's Back first closes what lies on top of a page; then the pages that would close are
 * asked (`askBeforeLeaving`).
 */
export const leaveGuard: CanActivateChildFn = (_route, state) => {
  const router = inject(Router);
  if (router.currentNavigation()?.trigger === 'popstate') {
    if (!CoreNavigator.instance.isGoingBack && closeTopOverlay()) {
      return false;
    }
    if (CoreSites.instance.isLoggedIn() && !isSignIn(router.url) && isSignIn(state.url)) {
      // It would look as if the session had ended. The step is used up, so that the next one can leave the app.
      return router.parseUrl(router.url);
    }
  }
  return inject(CoreLeaveChecks).canNavigate(state);
};

function isSignIn(url: string): boolean {
  return url.startsWith('/login');
}
