import { NgModule } from '@angular/core';
import { RouterModule, Routes } from '@angular/router';

const routes: Routes = [
  { path: '', loadComponent: () => import('./pages/index/index').then((m) => m.CoreSettingsIndexPage) },
];

@NgModule({ imports: [RouterModule.forChild(routes)] })
export class CoreSettingsModule {}
