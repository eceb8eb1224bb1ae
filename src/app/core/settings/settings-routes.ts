import { Route, Routes } from '@angular/router';
import type { CorePageParams } from '@/services/navigator';

/** A page of the settings. With an icon and a title it stands in their menu; others are opened from a page. */
export interface CoreSettingsPage extends Route {
  path: string;
  icon?: string;
  /** The key of a text. */
  title?: string;
  params?: CorePageParams;
  /** Shown only in the native app for iOS. */
  onlyOnIOS?: boolean;
}

/** Every page of the settings, in the order of their menu. */
export const SETTINGS_PAGES: readonly CoreSettingsPage[] = [
  {
    path: 'about',
    icon: 'fa-id-card',
    title: 'core.settings.about',
    loadComponent: () => import('./pages/about/about').then((m) => m.CoreSettingsAboutPage),
  },
];

/** The tree of the settings, the same outside the main menu and inside its tabs. */
export const SETTINGS_ROUTES: Routes = [
  { path: 'app', pathMatch: 'full', redirectTo: '' },
  {
    path: '',
    loadComponent: () => import('./pages/app/app').then((m) => m.CoreSettingsAppPage),
    children: [
      { path: '', loadComponent: () => import('./pages/app/nothing-chosen').then((m) => m.CoreSettingsNothingPage) },
      // The titles are those of the menu, not of the browser's window.
      ...SETTINGS_PAGES.map(({ path, loadComponent, loadChildren }) => ({ path, loadComponent, loadChildren })),
    ],
  },
];

export function hasSettingsPage(path: string): boolean {
  return SETTINGS_PAGES.some((page) => page.path === path);
}
