/*
 * Makes folders known to the app when the module is constructed: a route for the screen, a name
 * for its page, and handlers for the course row, the download and the files. The handlers hold no
 * state of the module.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CorePluginFileDelegate, versionedContents } from '@/services/plugin-file';
import { folderDownload, folderRow, indexScreen } from './handlers';

/** Files of a course, in folders. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('folder/:cmId', indexScreen)])] })
export class AddonModFolderModule {
  constructor() {
    // The name must equal `page` of `folderRow`, and the path must be the one given to
    // `moduleRoute`.
    inject(CoreNavigatorProvider).registerPages({ AddonModFolderIndexPage: 'folder/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(folderRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(folderDownload);
    inject(CorePluginFileDelegate).registerHandler(versionedContents('mod_folder'));
  }
}
