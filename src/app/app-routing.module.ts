import { ViewportScroller } from '@angular/common';
import { NgModule } from '@angular/core';
import { RouterModule, Routes } from '@angular/router';
import { CoreLoginModule } from '@/core/login/login.module';
import { AuthGuard } from './guards/auth';
import { leaveGuard } from './guards/leave';
import { PreloadWhenIdle } from './preload-when-idle';

/** Filled in by the build, so that the gallery is left out of it where it has no place. */
declare const BUILD_MODE: string;

const gallery: Routes =
  BUILD_MODE === 'production'
    ? []
    : [{ path: 'gallery', loadChildren: () => import('@/core/gallery/gallery.routes').then((m) => m.GALLERY_ROUTES) }];

const routes: Routes = [
  {
    path: '',
    canActivateChild: [leaveGuard],
    children: [
      ...gallery,
      {
        path: 'login',
        loadChildren: () => CoreLoginModule,
      },
      {
        path: 'settings',
        loadChildren: () => import('@/core/settings/settings.module').then((m) => m.CoreSettingsModule),
      },
      {
        path: '',
        loadChildren: () => import('@/core/mainmenu/mainmenu.module').then((m) => m.CoreMainMenuModule),
        canActivate: [AuthGuard],
        canLoad: [AuthGuard],
      },
      // An address from outside that leads nowhere, such as an old bookmark: without a screen the app would never open.
      { path: '**', redirectTo: '/' },
    ],
  },
];

/**
 * Pages scroll by themselves, the window never does. The router would ask how far before each navigation, and so make the
 * browser lay out the page in the middle of it.
 */
const STILL_WINDOW: ViewportScroller = {
  getScrollPosition: () => [0, 0],
  scrollToAnchor: () => undefined,
  scrollToPosition: () => undefined,
  setHistoryScrollRestoration: () => undefined,
  setOffset: () => undefined,
};

/** The three roots of the client. The first segment of an address decides between them. */
@NgModule({
  imports: [
    RouterModule.forRoot(routes, {
      preloadingStrategy: PreloadWhenIdle,
      bindToComponentInputs: true,
      // A page beside a list finds the ids of the list too.
      paramsInheritanceStrategy: 'always',
      // Without it, the Back that follows a refused one leaves the app.
      canceledNavigationResolution: 'computed',
    }),
  ],
  exports: [RouterModule],
  providers: [{ provide: ViewportScroller, useValue: STILL_WINDOW }],
})
export class AppRoutingModule {}
