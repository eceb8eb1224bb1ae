import { NgModule } from '@angular/core';
import { PreloadAllModules, RouterModule, Routes } from '@angular/router';
import { CoreLoginModule } from '@/core/login/login.module';
import { AuthGuard } from './guards/auth';
import { overlayGuard } from './guards/overlay';

const routes: Routes = [
  {
    path: '',
    canActivateChild: [overlayGuard],
    children: [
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
    ],
  },
];

/** The three roots of the client. The first segment of an address decides between them. */
@NgModule({
  imports: [
    RouterModule.forRoot(routes, {
      preloadingStrategy: PreloadAllModules,
      bindToComponentInputs: true,
      // Without it, the Back that follows a refused one leaves the app.
      canceledNavigationResolution: 'computed',
    }),
  ],
  exports: [RouterModule],
})
export class AppRoutingModule {}
