import { NgModule } from '@angular/core';
import { RouterModule, Routes } from '@angular/router';

const routes: Routes = [{ path: '', loadComponent: () => import('./pages/menu/menu').then((m) => m.CoreMainMenuPage) }];

@NgModule({ imports: [RouterModule.forChild(routes)] })
export class CoreMainMenuModule {}
