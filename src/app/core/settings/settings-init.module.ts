/*
 * Adds two routes to the main menu's routing, both loaded on demand, and gives the preferences
 * page a name by which the navigator can open it. The path registered in the constructor repeats
 * the path of the route, so the two have to change together.
 */
import { NgModule, inject } from '@angular/core';
import { splitViewRoute } from '@/components/split-view/routes';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';

/** Lets the settings, and the preferences of the current site, open inside the main menu. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { path: 'settings', loadChildren: () => import('./settings.module').then((m) => m.CoreSettingsModule) },
      splitViewRoute({
        path: 'preferences',
        loadComponent: () => import('./pages/site-preferences/site-preferences').then((m) => m.CoreSitePreferencesPage),
      }),
    ]),
  ],
})
export class CoreSettingsInitModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({ CoreSitePreferencesPage: 'preferences' });
  }
}
