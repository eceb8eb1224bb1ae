import { NgModule } from '@angular/core';
import { RouterModule, Routes } from '@angular/router';

/** The screens before the main menu. Their parameters travel in the query. */
const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'init' },
  { path: 'init', loadComponent: () => import('./pages/init/init').then((m) => m.CoreLoginInitPage) },
  { path: 'sites', loadComponent: () => import('./pages/sites/sites').then((m) => m.CoreLoginSitesPage) },
];

@NgModule({ imports: [RouterModule.forChild(routes)] })
export class CoreLoginModule {}
