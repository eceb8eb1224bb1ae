/*
 * Makes pages known to the app when the module is constructed: their route, their row in a course,
 * their download and their files. The handlers are light objects, and the screen is loaded only
 * when it is opened.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CorePluginFileDelegate, versionedContents } from '@/services/plugin-file';
import { indexScreen, pageDownload, pageRow } from './handlers';

/** A text in a course. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('page/:cmId', indexScreen)])] })
export class AddonModPageModule {
  constructor() {
    // The name must equal `page` in `pageRow`, and the path must equal the route declared in the
    // imports above.
    inject(CoreNavigatorProvider).registerPages({ AddonModPageIndexPage: 'page/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(pageRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(pageDownload);
    inject(CorePluginFileDelegate).registerHandler(versionedContents('mod_page'));
  }
}
