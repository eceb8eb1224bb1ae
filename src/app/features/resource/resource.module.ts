/*
 * Registers all that the app needs for file activities when the module is created: the route, the
 * page name, the course row, the download and the handling of file addresses.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CorePluginFileDelegate, versionedContents } from '@/services/plugin-file';
import { resourceDownload, resourceRow, indexScreen } from './handlers';

/** One file of a course. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('resource/:cmId', indexScreen)])] })
export class AddonModResourceModule {
  constructor() {
    // The name has to equal `page` in `resourceRow`, and the path has to equal that of the route
    // above, or the row would lead nowhere.
    inject(CoreNavigatorProvider).registerPages({ AddonModResourceIndexPage: 'resource/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(resourceRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(resourceDownload);
    inject(CorePluginFileDelegate).registerHandler(versionedContents('mod_resource'));
  }
}
