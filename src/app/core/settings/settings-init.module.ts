import { NgModule } from '@angular/core';
import { CoreMainMenuRoutingModule } from '../mainmenu/mainmenu-routing.module';

/** Lets the settings open inside the main menu too. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { path: 'settings', loadChildren: () => import('./settings.module').then((m) => m.CoreSettingsModule) },
    ]),
  ],
})
export class CoreSettingsInitModule {}
