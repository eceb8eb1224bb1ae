/*
 * Makes the settings routes loadable on demand, as one module of child routes.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { SETTINGS_ROUTES } from './settings-routes';

@NgModule({ imports: [RouterModule.forChild(SETTINGS_ROUTES)] })
export class CoreSettingsModule {}
