import { InjectionToken, inject } from '@angular/core';
import type { Route, Routes } from '@angular/router';

/** The pages that can open beside every list. The main menu gives all of its own. */
export const PAGES_BESIDE_LISTS = new InjectionToken<Routes>('PAGES_BESIDE_LISTS', { factory: () => [] });

/**
 * The route of a page that holds a `core-split-view`. All pages of the main menu can open beside its list; name only
 * those that have no other place.
 */
export function splitViewRoute(list: Route, details: Routes = []): Route {
  return {
    ...list,
    children: [
      {
        path: '',
        pathMatch: 'full',
        loadComponent: () => import('./placeholder').then((m) => m.CoreSplitViewPlaceholderPage),
      },
      ...details,
      {
        path: '',
        loadChildren: () => inject(PAGES_BESIDE_LISTS),
        // Those pages hold lists too. Fetching them ahead would never end; this keeps the router from it.
        canLoad: [],
      },
    ],
  };
}
