/*
 * Makes the lti activity known to the app: importing the module adds the route of its screen, and
 * constructing it registers the page and the row.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';

import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { ltiRow, indexScreen } from './handlers';

/** An activity on another server. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('lti/:cmId', indexScreen)])] })
export class AddonModLtiModule {
  constructor() {
    // The name has to match the page of ltiRow, and the path the one given to moduleRoute.
    inject(CoreNavigatorProvider).registerPages({ AddonModLtiIndexPage: 'lti/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(ltiRow);
  }
}
