import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { CoreHomeMainMenuHandler } from './handlers/home';
import { mainMenuRoutesProvider } from './mainmenu-routing.module';
import { CoreMainMenuHandlers } from './services/mainmenu-delegate';

/** The frame of the app for a signed-in user. */
@NgModule({ imports: [RouterModule], providers: [mainMenuRoutesProvider] })
export class CoreMainMenuModule {
  constructor() {
    const handlers = CoreMainMenuHandlers.instance;
    handlers.registerHandler(new CoreHomeMainMenuHandler());
    // This module is made after the user signed in: the next event of the site may be far away.
    void handlers.updateHandlers();
  }
}
