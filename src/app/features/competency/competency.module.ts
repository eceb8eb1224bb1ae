/*
 * Connects the competency pages to the app: it adds their routes to the main menu's routing, names
 * them for the navigator, and registers handlers for the menu, courses, user profiles and links.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreCourseOptionsDelegate } from '@/core/courses/services/options-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreUserDelegate } from '@/core/user/services/user-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { COMPETENCY_ROUTES } from './competency-routes';
import { competenciesOfPerson, competenciesOption, competencyLinks, plansMenu } from './handlers';

/** What people are to learn, and how far they have got. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild(COMPETENCY_ROUTES)] })
export class AddonCompetencyModule {
  constructor() {
    // Links open pages by these names, not by path. The parameters a link passes must be called as
    // in the path: AddonCompetencyPlanPage needs `planId`.
    inject(CoreNavigatorProvider).registerPages({
      AddonCompetencyPlanListPage: 'learning-plans',
      AddonCompetencyPlanPage: 'learning-plan/:planId',
      AddonCompetencyCompetenciesPage: 'competencies',
      AddonCompetencyCompetencyPage: 'competency/:competencyId',
      AddonCompetencyCompetencySummaryPage: 'competency-summary/:competencyId',
      AddonCompetencyCourseCompetenciesPage: 'course-competencies/:courseId',
    });
    // Runs when the module is created; until then the delegates don't know these handlers.
    inject(CoreMainMenuDelegate).registerHandler(plansMenu);
    inject(CoreCourseOptionsDelegate).registerHandler(competenciesOption);
    inject(CoreUserDelegate).registerHandler(competenciesOfPerson);
    inject(CoreContentLinksDelegate).registerHandler(competencyLinks);
  }
}
