import { NgModule, inject } from '@angular/core';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate, CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { canViewPrivateFiles, canViewSiteFiles } from './services/available';

const menuEntry: CoreMainMenuHandler = {
  name: 'AddonFiles',
  priority: 200,
  isEnabled: () => canViewPrivateFiles() || canViewSiteFiles(),
  getDisplayData: () => ({ icon: 'folder', title: 'addon.files.files', page: 'files', class: 'addon-files-handler' }),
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
  }
}
