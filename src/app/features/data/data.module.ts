/*
 * Makes databases known to the rest of the app. It adds the routes for the list, a single entry
 * and the form, and registers the handlers for the row in a course, the download, links,
 * synchronisation and tags. The registration happens in the constructor, so it is done as soon as
 * Angular creates the module.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreTagAreaDelegate, feedTagArea } from '@/core/tag/services/tag-area-delegate';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { databaseDownload, databaseRow, databaseSync, entryLinks, indexScreen } from './handlers';

/** Databases in a course: entries that people make together, laid out by their teacher. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      moduleRoute('data/:cmId', indexScreen),
      {
        path: 'data-entry/:cmId',
        // The code of the page is loaded when its route is opened for the first time.
        loadComponent: () => import('./pages/entry/entry').then((m) => m.AddonModDataEntryPage),
      },
      {
        path: 'data-edit/:cmId',
        loadComponent: () => import('./pages/edit/edit').then((m) => m.AddonModDataEditPage),
      },
    ]),
  ],
})
export class AddonModDataModule {
  constructor() {
    // These paths repeat those of the routes above. Whoever changes one has to change the other,
    // or navigation by the name of a page leads nowhere.
    inject(CoreNavigatorProvider).registerPages({
      AddonModDataIndexPage: 'data/:cmId',
      AddonModDataEntryPage: 'data-entry/:cmId',
      AddonModDataEditPage: 'data-edit/:cmId',
    });
    inject(CoreCourseModuleDelegate).registerHandler(databaseRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(databaseDownload);
    inject(CoreContentLinksDelegate).registerHandler(entryLinks);
    inject(CoreCronDelegate).register(databaseSync);
    inject(CoreTagAreaDelegate).registerHandler(feedTagArea('mod_data', 'data_records'));
  }
}
