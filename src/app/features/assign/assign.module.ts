/*
 * Connects the assignment feature with the app: its routes go into the main menu, and its handlers
 * to the delegates for course modules, downloads and periodic work. Pages are loaded when their
 * route is first opened, while the handlers are registered as soon as the module is created.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { splitViewRoute } from '@/components/split-view/routes';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { assignRow, assignDownload, assignSync, indexScreen } from './handlers/handlers';

/**
 * Used for the route and for the registered page name, so that the two can't drift apart.
 */
const SUBMISSION = 'assign/:moduleId/submission/:submitId';

/** Work that students hand in and teachers grade, with or without a network. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      {
        path: 'assign/:moduleId/edit',
        loadComponent: () => import('./pages/edit/edit').then((m) => m.AddonModAssignEditPage),
      },
      splitViewRoute({
        path: 'assign/:moduleId/submissions',
        loadComponent: () =>
          import('./pages/submission-list/submission-list').then((m) => m.AddonModAssignSubmissionListPage),
      }),
      {
        path: SUBMISSION,
        loadComponent: () =>
          import('./pages/submission-review/submission-review').then((m) => m.AddonModAssignSubmissionReviewPage),
      },
      moduleRoute('assign/:cmId', indexScreen),
    ]),
  ],
})
export class AddonModAssignModule {
  constructor() {
    // Lets other code open a page by name. The parameters passed along have to be called as in the
    // path: the index page takes cmId, the other three take moduleId.
    inject(CoreNavigatorProvider).registerPages({
      AddonModAssignIndexPage: 'assign/:cmId',
      AddonModAssignEditPage: 'assign/:moduleId/edit',
      AddonModAssignSubmissionListPage: 'assign/:moduleId/submissions',
      AddonModAssignSubmissionReviewPage: SUBMISSION,
    });
    inject(CoreCourseModuleDelegate).registerHandler(assignRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(assignDownload);
    inject(CoreCronDelegate).register(assignSync);
  }
}
