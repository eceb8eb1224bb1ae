import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { CoreHomeMainMenuHandler } from './handlers/home';
import { mainMenuRoutesProvider } from './mainmenu-routing.module';
import { CoreMainMenuHandlers } from './services/mainmenu-delegate';

/** The frame of the app for a signed-in user. */
@NgModule({ imports: [RouterModule], providers: [mainMenuRoutesProvider] })
export class CoreMainMenuModule {
  constructor() {
    CoreMainMenuHandlers.instance.registerHandler(new CoreHomeMainMenuHandler());
  }
}
