/*
 * Maps the addresses below the login path to their pages, whose code is fetched when a route is
 * first opened. The empty path leads to init, whose guard may send the user straight on to the
 * list of accounts or the screen for the first one. That redirect needs the full match, since an
 * empty prefix fits every address.
 */
import { NgModule } from '@angular/core';
import { RouterModule, Routes } from '@angular/router';
import { pastInitScreen } from './first-screen';

/** The screens before the main menu. */
const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'init' },
  {
    path: 'init',
    // The guard runs before this import, so a start that it sends elsewhere doesn't load the init
    // page.
    loadComponent: () => import('./pages/init/init').then((m) => m.CoreLoginInitPage),
    canActivate: [pastInitScreen],
  },
  { path: 'site', loadComponent: () => import('./pages/site/site').then((m) => m.CoreLoginSitePage) },
  {
    path: 'credentials',
    loadComponent: () => import('./pages/credentials/credentials').then((m) => m.CoreLoginCredentialsPage),
  },
  { path: 'sites', loadComponent: () => import('./pages/sites/sites').then((m) => m.CoreLoginSitesPage) },
  {
    path: 'reconnect',
    loadComponent: () => import('./pages/reconnect/reconnect').then((m) => m.CoreLoginReconnectPage),
  },
  {
    path: 'emailsignup',
    loadComponent: () => import('./pages/email-signup/email-signup').then((m) => m.CoreLoginEmailSignupPage),
  },
  {
    path: 'forgottenpassword',
    loadComponent: () =>
      import('./pages/forgotten-password/forgotten-password').then((m) => m.CoreLoginForgottenPasswordPage),
  },
  {
    path: 'changepassword',
    loadComponent: () => import('./pages/change-password/change-password').then((m) => m.CoreLoginChangePasswordPage),
  },
  {
    path: 'sitepolicy',
    loadComponent: () => import('./pages/site-policy/site-policy').then((m) => m.CoreLoginSitePolicyPage),
  },
  {
    path: 'choose-site',
    // The page compares its own address with /login/choose-site, so this path can't change alone.
    loadComponent: () => import('./pages/choose-site/choose-site').then((m) => m.CoreContentLinksChooseSitePage),
  },
];

@NgModule({ imports: [RouterModule.forChild(routes)] })
export class CoreLoginModule {}
