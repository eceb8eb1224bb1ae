import { Route, Routes } from '@angular/router';
import { splitViewRoute } from '@/components/split-view/routes';
import type { CorePageParams } from '@/services/navigator';
import { CoreApp } from '@/singletons/companions';

/** A page of the settings. With an icon and a title it stands in their menu; others are opened from a page. */
export interface CoreSettingsPage extends Route {
  path: string;
  icon?: string;
  /** The key of a text. */
  title?: string;
  params?: CorePageParams;
  /** Whether its menu has it here; always when absent. */
  isOffered?: () => boolean;
}

/** Whether other apps can hand over files: on iOS, and to an installed browser app. Others give them to file choosers. */
export function receivesFiles(): boolean {
  return CoreApp.instance.isIOS() || matchMedia('(display-mode: standalone)').matches;
}

/** Every page of the settings, in the order of their menu. */
export const SETTINGS_PAGES: readonly CoreSettingsPage[] = [
  {
    path: 'general',
    icon: 'fa-wrench',
    title: 'core.settings.general',
    loadComponent: () => import('./pages/general/general').then((m) => m.CoreSettingsGeneralPage),
  },
  {
    path: 'spaceusage',
    icon: 'fa-tasks',
    title: 'core.settings.spaceusage',
    loadComponent: () => import('./pages/space-usage/space-usage').then((m) => m.CoreSettingsSpaceUsagePage),
  },
  {
    path: 'sync',
    icon: 'fa-sync',
    title: 'core.settings.synchronization',
    loadComponent: () =>
      import('./pages/synchronization/synchronization').then((m) => m.CoreSettingsSynchronizationPage),
  },
  {
    path: 'sharedfiles',
    icon: 'fa-folder',
    title: 'core.sharedfiles.sharedfiles',
    params: { manage: true },
    isOffered: receivesFiles,
    loadComponent: () => import('@/features/sharedfiles').then((m) => m.CoreSharedFilesListPage),
  },
  {
    path: 'about',
    icon: 'fa-id-card',
    title: 'core.settings.about',
    loadComponent: () => import('./pages/about/about').then((m) => m.CoreSettingsAboutPage),
  },
  {
    path: 'about/deviceinfo',
    loadComponent: () => import('./pages/device-info/device-info').then((m) => m.CoreSettingsDeviceInfoPage),
  },
  {
    path: 'licenses',
    loadComponent: () => import('./pages/licenses/licenses').then((m) => m.CoreSettingsLicensesPage),
  },
];

/** The tree of the settings, the same outside the main menu and inside its tabs. */
export const SETTINGS_ROUTES: Routes = [
  { path: 'app', pathMatch: 'full', redirectTo: '' },
  splitViewRoute(
    { path: '', loadComponent: () => import('./pages/app/app').then((m) => m.CoreSettingsAppPage) },
    // The titles are those of the menu, not of the browser's window.
    SETTINGS_PAGES.map(({ path, loadComponent, loadChildren }) => ({ path, loadComponent, loadChildren })),
  ),
];
