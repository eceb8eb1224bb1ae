/*
 * Plugs surveys into the app: a route for their screen, and handlers for the row in a course, the
 * download and the sending of waiting answers. The handlers are small objects that import the real
 * code when it is needed, so registering them at the start costs little.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { indexScreen, surveyDownload, surveyRow, surveySync } from './handlers';

/** Questions about learning, the same for everybody, which each answers once. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('survey/:cmId', indexScreen)])] })
export class AddonModSurveyModule {
  constructor() {
    // The same path as in the route above. The row in a course refers to the page by this name.
    inject(CoreNavigatorProvider).registerPages({ AddonModSurveyIndexPage: 'survey/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(surveyRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(surveyDownload);
    inject(CoreCronDelegate).register(surveySync);
  }
}
