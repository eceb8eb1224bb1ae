import { inject } from '@angular/core';
import { CanActivateChildFn, Router } from '@angular/router';
import { CoreLeaveChecks } from '@/services/leave-checks';
import { closeTopOverlay } from './overlay';

/**
 * For all pages at once. The browser's Back first closes what lies on top of a page; then the pages that would close are
 * asked (`askBeforeLeaving`).
 */
export const leaveGuard: CanActivateChildFn = (_route, state) => {
  const goesBack = inject(Router).currentNavigation()?.trigger === 'popstate';
  return !(goesBack && closeTopOverlay()) && inject(CoreLeaveChecks).canNavigate(state);
};
