/*
 * Hooks SCORM packages into the app. Angular takes the two routes from the imports, and the
 * constructor hands the page names, the course row, the download and the sync to the services that
 * call them later. The work itself is done by the handlers.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { indexScreen, scormDownload, scormRow, scormSync } from './handlers';

/** Packages of lessons that tell what was learned. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      {
        path: 'scorm/:cmId/play',
        // The import runs when the route is loaded, so the player's code stays out of this
        // module's own bundle.
        loadComponent: () => import('./pages/player/player').then((m) => m.AddonModScormPlayerPage),
      },
      moduleRoute('scorm/:cmId', indexScreen),
    ]),
  ],
})
export class AddonModScormModule {
  constructor() {
    // The paths repeat those of the routes above, so both must change together.
    inject(CoreNavigatorProvider).registerPages({
      AddonModScormIndexPage: 'scorm/:cmId',
      AddonModScormPlayerPage: 'scorm/:cmId/play',
    });
    inject(CoreCourseModuleDelegate).registerHandler(scormRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(scormDownload);
    inject(CoreCronDelegate).register(scormSync);
  }
}
