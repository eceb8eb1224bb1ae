/*
 * Connects the gradebook to the rest of the app when the module is created. Its routes join those
 * of the main menu, its pages get names for the navigator, and its handlers go to the delegates
 * for the menu, courses, profiles and links.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreCourseOptionsDelegate } from '@/core/courses/services/options-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreUserDelegate } from '@/core/user/services/user-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { GRADES_ROUTES } from './grades-routes';
import { gradesLinks, gradesMenu, gradesOfPerson, gradesOption } from './handlers/handlers';

/** What the gradebook says. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild(GRADES_ROUTES)] })
export class CoreGradesModule {
  constructor() {
    // Handlers push pages by these names, so a key has to equal the name they use, and its path
    // has to exist in the routes.
    inject(CoreNavigatorProvider).registerPages({
      CoreGradesCoursesPage: 'grades',
      CoreGradesCoursePage: 'course-grades/:courseId',
      CoreGradesCourseSplitPage: 'grade-table/:courseId',
      CoreGradesGradePage: 'course-grades/:courseId/item/:gradeId',
    });
    inject(CoreMainMenuDelegate).registerHandler(gradesMenu);
    inject(CoreCourseOptionsDelegate).registerHandler(gradesOption);
    inject(CoreUserDelegate).registerHandler(gradesOfPerson);
    inject(CoreContentLinksDelegate).registerHandler(gradesLinks);
  }
}
