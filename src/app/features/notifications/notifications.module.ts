/*
 * Makes the notifications known to the app: two routes whose pages are loaded when first visited,
 * names for those pages, and the handlers for the main menu and the settings. Creating the module
 * does the registering.
 */
import { NgModule, inject } from '@angular/core';
import type { Routes } from '@angular/router';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreSettingsDelegate } from '@/core/settings/services/settings-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { notificationsMenu, notificationsSettings } from './handlers';

export const NOTIFICATIONS_ROUTES: Routes = [
  {
    path: 'notifications',
    loadComponent: () => import('./pages/list/list').then((m) => m.AddonNotificationsListPage),
  },
  {
    path: 'notification-settings',
    loadComponent: () => import('./pages/settings/settings').then((m) => m.AddonNotificationsSettingsPage),
  },
];

/** What a site tells its user. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild(NOTIFICATIONS_ROUTES)] })
export class AddonNotificationsModule {
  constructor() {
    // Other code names a page by its class, as the settings handler does with
    // `AddonNotificationsSettingsPage`. These entries turn such names into the paths of the routes
    // above and must change along with them.
    inject(CoreNavigatorProvider).registerPages({
      AddonNotificationsListPage: 'notifications',
      AddonNotificationsSettingsPage: 'notification-settings',
    });
    inject(CoreMainMenuDelegate).registerHandler(notificationsMenu);
    inject(CoreSettingsDelegate).registerHandler(notificationsSettings);
  }
}
