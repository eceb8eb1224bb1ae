/*
 * Makes packages known to the app: the import adds their route, and the constructor registers the
 * page, the course row, the download and the handling of their file addresses.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { CorePluginFileDelegate, versionedContents } from '@/services/plugin-file';
import { imscpDownload, imscpRow, indexScreen } from './handlers';

/** Web pages with a table of contents. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('imscp/:cmId', indexScreen)])] })
export class AddonModImscpModule {
  constructor() {
    // The name must equal `page` in `imscpRow`, and the path the one of the route above; otherwise
    // opening a row would not lead to the screen.
    inject(CoreNavigatorProvider).registerPages({ AddonModImscpIndexPage: 'imscp/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(imscpRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(imscpDownload);
    inject(CorePluginFileDelegate).registerHandler(versionedContents('mod_imscp'));
  }
}
