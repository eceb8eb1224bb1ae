/*
 * Brings the files page into the app by three ways: a route that loads the page on demand, an
 * entry in the main menu, and a handler for links to the private files. The module's constructor
 * registers the page name and both handlers, so none of them exists until the module is created.
 * The link handler opens the page by its name, which works because the same constructor ties that
 * name to the path of the route.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate, CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate, CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CoreSites } from '@/singletons/companions';
import { canViewPrivateFiles, canViewSiteFiles } from './services/available';

const menuEntry: CoreMainMenuHandler = {
  name: 'AddonFiles',
  priority: 200,
  isEnabled: () => canViewPrivateFiles() || canViewSiteFiles(),
  getDisplayData: () => ({ icon: 'folder', title: 'addon.files.files', page: 'files', class: 'addon-files-handler' }),
};

/** /user/files.php: the private files. */
const fileLinks: CoreContentLinksHandler = {
  name: 'AddonFiles',
  handles: (url) => /\/user\/files\.php/.test(url),
  // Asks the site that the link belongs to, which need not be the current one that the menu entry
  // goes by.
  isEnabled: async (siteId) => canViewPrivateFiles(await CoreSites.instance.getSite(siteId)),
  getActions: () => [{ action: (_siteId, pages) => pages.push('AddonFilesListPage', { root: 'my' }) }],
};

/** The files of the user, and those of the site. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { path: 'files', loadComponent: () => import('./pages/list/list').then((m) => m.AddonFilesListPage) },
    ]),
  ],
})
export class AddonFilesModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({ AddonFilesListPage: 'files' });
    inject(CoreMainMenuDelegate).registerHandler(menuEntry);
    inject(CoreContentLinksDelegate).registerHandler(fileLinks);
  }
}
