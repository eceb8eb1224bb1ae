import { InjectionToken, ModuleWithProviders, NgModule, inject, provideEnvironmentInitializer } from '@angular/core';
import { ROUTES, Route, RouterModule, Routes, UrlMatcher } from '@angular/router';

/** Pages inside the main menu, of all areas. Each feature has an injector of its own, so they meet here. */
export const MAIN_MENU_ROUTES = new InjectionToken<Route[]>('MAIN_MENU_ROUTES', {
  providedIn: 'root',
  factory: () => [],
});

/** Every area imports its own `forChild`: its pages then open inside each tab, and as tabs of their own. */
@NgModule({ exports: [RouterModule] })
export class CoreMainMenuRoutingModule {
  static forChild(routes: Routes): ModuleWithProviders<CoreMainMenuRoutingModule> {
    return {
      ngModule: CoreMainMenuRoutingModule,
      providers: [provideEnvironmentInitializer(() => void inject(MAIN_MENU_ROUTES).push(...routes))],
    };
  }
}

/** The tree of the main menu. The first part of an address is the tab, with a stack of pages of its own. */
export function buildMainMenuRoutes(registered: Routes): Routes {
  const tab = (path: string, root: Route): Route => ({ path, children: [{ path: '', ...root }, ...registered] });
  const lists = registered.filter(({ path, children }) => children && path && !/[:/]/.test(path));

  return [
    {
      path: '',
      loadComponent: () => import('./pages/menu/menu').then((m) => m.CoreMainMenuPage),
      children: [
        tab('home', { loadComponent: () => import('./pages/home/home').then((m) => m.CoreHomePage) }),
        tab('more', { loadComponent: () => import('./pages/more/more').then((m) => m.CoreMainMenuMorePage) }),
        // As a tab, a list lies inside it like any other page: what covers it is not taken for a page beside it.
        ...lists.map(({ path }): Route => ({ path, pathMatch: 'full', redirectTo: `${path}/${path}` })),
        ...registered.filter((route) => !lists.includes(route)),
        // What is opened inside the tab of a registered page.
        { matcher: firstPartOf(registered), children: registered },
      ],
    },
  ];
}

function firstPartOf(routes: Routes): UrlMatcher {
  const names = new Set(routes.map(({ path }) => path?.split('/')[0]));
  return ([first], ...place) => {
    const isKnown = first && (names.has(first.path) || routes.some(({ matcher }) => matcher?.([first], ...place)));
    return isKnown ? { consumed: [first] } : null;
  };
}

export const mainMenuRoutesProvider = {
  provide: ROUTES,
  multi: true,
  useFactory: () => buildMainMenuRoutes(inject(MAIN_MENU_ROUTES)),
};
