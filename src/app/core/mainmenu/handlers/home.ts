/*
 * Supplies the home tab of the main menu, whatever the site or user; its page `home` has to match
 * that tab's path in `buildMainMenuRoutes`.
 */
import type { CoreMainMenuHandler, CoreMainMenuHandlerData } from '../services/mainmenu-delegate';

/** The tab that every user has. */
export class CoreHomeMainMenuHandler implements CoreMainMenuHandler {
  readonly name = 'CoreHome';
  readonly priority = 1100;

  isEnabled(): Promise<boolean> {
    return this.isEnabledForSite();
  }

  async isEnabledForSite(_siteId?: string): Promise<boolean> {
    return true;
  }

  getDisplayData(): CoreMainMenuHandlerData {
    return { icon: 'fa-home', title: 'core.mainmenu.home', page: 'home', class: 'core-home-handler' };
  }
}
