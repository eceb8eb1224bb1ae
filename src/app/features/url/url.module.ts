/*
 * Registers the route, the page name and the course row of the url activity.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';

import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreNavigatorProvider } from '@/services/navigator';
import { urlRow, indexScreen } from './handlers';

/** An address on the web. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('url/:cmId', indexScreen)])] })
export class AddonModUrlModule {
  constructor() {
    // The name must equal the page of urlRow, and the path that of the route above, or the row
    // leads nowhere.
    inject(CoreNavigatorProvider).registerPages({ AddonModUrlIndexPage: 'url/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(urlRow);
  }
}
