import { Component, EnvironmentProviders, Provider } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import {
  RouteReuseStrategy,
  Router,
  Routes,
  provideRouter,
  withComponentInputBinding,
  withRouterConfig,
} from '@angular/router';
import { CoreRouterOutletComponent } from '@/components/router-outlet/router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';

@Component({ selector: 'app-pages', imports: [CoreRouterOutletComponent], template: '<ion-router-outlet />' })
class PagesComponent {}

/** For `setUpClient`: pages open, cover each other and go as in the app. */
export function providePages(routes: Routes): (Provider | EnvironmentProviders)[] {
  return [
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    provideRouter(
      routes,
      withComponentInputBinding(),
      withRouterConfig({ paramsInheritanceStrategy: 'always', canceledNavigationResolution: 'computed' }),
    ),
  ];
}

/**
 * Shows the pages, beginning with the one at the address.
 *
 * @param state What the browser has kept of it, as when it is loaded again.
 */
export async function openPages(address: string, state?: object): Promise<ComponentFixture<unknown>> {
  const fixture = TestBed.createComponent(PagesComponent);
  const router = TestBed.inject(Router);
  router.setUpLocationChangeListener();
  await router.navigateByUrl(address, { state });
  return fixture;
}

/** The page that the outlet of the app, or the one inside the given element, shows. */
export function openPage<Page>(fixture: ComponentFixture<unknown>, inside = 'app-pages'): Page {
  const outlets = fixture.debugElement.queryAll(By.directive(CoreRouterOutletComponent));
  const outlet = outlets.find(({ nativeElement }) => inside === 'app-pages' || nativeElement.closest(inside));
  return outlet?.injector.get(CoreRouterOutletComponent).component as Page;
}
