/*
 * Hooks choices into the app: the route for the screen is declared with the module, and the rest
 * is registered when Angular creates the module. After that the course page, the download of
 * activities and the timed jobs reach choices through the delegates, without importing anything
 * from here.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { choiceDownload, choiceRow, choiceSync, indexScreen } from './handlers';

/** One question with some answers to choose from, and what the others have chosen. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('choice/:cmId', indexScreen)])] })
export class AddonModChoiceModule {
  constructor() {
    // The path has to stay the same as that of the route above, or links by page name lead
    // nowhere.
    inject(CoreNavigatorProvider).registerPages({ AddonModChoiceIndexPage: 'choice/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(choiceRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(choiceDownload);
    inject(CoreCronDelegate).register(choiceSync);
  }
}
