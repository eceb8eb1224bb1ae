import type { Route, Routes } from '@angular/router';

/** The route of a page that holds a `core-split-view`, with the pages that open beside its list. */
export function splitViewRoute(list: Route, details: Routes): Route {
  return {
    ...list,
    children: [
      {
        path: '',
        pathMatch: 'full',
        loadComponent: () => import('./placeholder').then((m) => m.CoreSplitViewPlaceholderPage),
      },
      ...details,
    ],
  };
}
