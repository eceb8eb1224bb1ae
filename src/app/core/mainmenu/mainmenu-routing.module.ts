import { InjectionToken, Injector, ModuleWithProviders, NgModule, inject } from '@angular/core';
import { ROUTES, Route, RouterModule, Routes, UrlMatcher } from '@angular/router';

/** Pages inside the main menu: one list from each area that has some. */
export const MAIN_MENU_ROUTES = new InjectionToken<Routes[]>('MAIN_MENU_ROUTES');

/** Every area imports its own `forChild`: its pages then open inside each tab, and as tabs of their own. */
@NgModule({ exports: [RouterModule] })
export class CoreMainMenuRoutingModule {
  static forChild(routes: Routes): ModuleWithProviders<CoreMainMenuRoutingModule> {
    return {
      ngModule: CoreMainMenuRoutingModule,
      providers: [{ provide: MAIN_MENU_ROUTES, multi: true, useValue: routes }],
    };
  }
}

/** The tree of the main menu. The first part of an address is the tab, with a stack of pages of its own. */
export function buildMainMenuRoutes(injector: Injector): Routes {
  const registered = injector.get(MAIN_MENU_ROUTES, []).flat();
  const tab = (path: string, root: Route): Route => ({ path, children: [{ path: '', ...root }, ...registered] });

  return [
    {
      path: '',
      loadComponent: () => import('./pages/menu/menu').then((m) => m.CoreMainMenuPage),
      children: [
        tab('home', { loadComponent: () => import('./pages/home/home').then((m) => m.CoreHomePage) }),
        tab('more', { loadComponent: () => import('./pages/more/more').then((m) => m.CoreMainMenuMorePage) }),
        ...registered,
        // What is opened inside the tab of a registered page.
        { matcher: firstPartOf(registered), children: registered },
      ],
    },
  ];
}

function firstPartOf(routes: Routes): UrlMatcher {
  const names = new Set(routes.map(({ path }) => path?.split('/')[0]));
  return ([first]) => (first && names.has(first.path) ? { consumed: [first] } : null);
}

export const mainMenuRoutesProvider = {
  provide: ROUTES,
  multi: true,
  useFactory: () => buildMainMenuRoutes(inject(Injector)),
};
