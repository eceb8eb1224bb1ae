/*
 * Puts the main menu into the app when its module is created: the home entry is registered then,
 * and PAGES_BESIDE_LISTS is an alias of MAIN_MENU_ROUTES, so both tokens give the same routes.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { PAGES_BESIDE_LISTS } from '@/components/split-view/routes';
import { CoreHomeMainMenuHandler } from './handlers/home';
import { MAIN_MENU_ROUTES, mainMenuRoutesProvider } from './mainmenu-routing.module';
import { CoreMainMenuHandlers } from './services/mainmenu-delegate';

/** The frame of the app for a signed-in user. */
@NgModule({
  imports: [RouterModule],
  providers: [mainMenuRoutesProvider, { provide: PAGES_BESIDE_LISTS, useExisting: MAIN_MENU_ROUTES }],
})
export class CoreMainMenuModule {
  constructor() {
    CoreMainMenuHandlers.instance.registerHandler(new CoreHomeMainMenuHandler());
  }
}
