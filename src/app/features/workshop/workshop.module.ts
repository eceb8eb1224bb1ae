/*
 * Ties the workshop to the rest of the app when the module is created. The routes load the code of
 * a page when it is first opened, and the constructor hands the handlers to the delegates that
 * call them later. Pages are also registered by name, so that a link can open one without knowing
 * its path.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { moduleSplitRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { indexScreen, workLinks, workshopDownload, workshopRow, workshopSync } from './handlers/handlers';

/**
 * These three paths are used twice, for the route and for the page name. A change here reaches
 * both; the path of the index page is written out in both places and has to be changed together.
 */
const EDITOR = 'workshop/:cmId/edit';
const SUBMISSION = 'workshop/:cmId/submission/:submissionId';
const ASSESSMENT = 'workshop/:cmId/assessment/:assessmentId';

/** Work that students hand in and judge among each other. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      {
        path: EDITOR,
        loadComponent: () =>
          import('./pages/edit-submission/edit-submission').then((m) => m.AddonModWorkshopEditSubmissionPage),
      },
      {
        path: SUBMISSION,
        loadComponent: () => import('./pages/submission/submission').then((m) => m.AddonModWorkshopSubmissionPage),
      },
      {
        path: ASSESSMENT,
        loadComponent: () => import('./pages/assessment/assessment').then((m) => m.AddonModWorkshopAssessmentPage),
      },
      moduleSplitRoute('workshop/:cmId', indexScreen),
    ]),
  ],
})
export class AddonModWorkshopModule {
  /**
   * Registration happens as a side effect of creating the module, so the handlers are unknown to
   * the delegates until it has been loaded.
   */
  constructor() {
    inject(CoreNavigatorProvider).registerPages({
      AddonModWorkshopIndexPage: 'workshop/:cmId',
      AddonModWorkshopEditSubmissionPage: EDITOR,
      AddonModWorkshopSubmissionPage: SUBMISSION,
      AddonModWorkshopAssessmentPage: ASSESSMENT,
    });
    inject(CoreCourseModuleDelegate).registerHandler(workshopRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(workshopDownload);
    inject(CoreContentLinksDelegate).registerHandler(workLinks);
    inject(CoreCronDelegate).register(workshopSync);
  }
}
