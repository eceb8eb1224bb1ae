/*
 * Connects H5P activities to the app: it adds the routes, names their pages for the navigator, and
 * registers handlers for the course row, the download and the texts. All of the registering
 * happens in the constructor, so it takes effect once Angular creates the module. Pages and the
 * reporting service are reached through dynamic imports, which keeps their code out of what the
 * app loads at first.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { outboxJob } from '@/services/sync/job';
import { CoreTextElementsDelegate } from '@/services/text-elements';
import { h5pActivityDownload, h5pActivityRow, h5pInTexts, indexScreen } from './handlers';

/**
 * The routes and the registered pages share these paths. Neither holds the courseId that both
 * pages require, so whoever navigates has to pass it along.
 */
const ATTEMPTS = 'h5pactivity-attempts/:h5pActivityId';
const RESULTS = 'h5pactivity-attempt/:attemptId';

/** Interactive content: in a course of its own, and in texts. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      moduleRoute('h5pactivity/:cmId', indexScreen),
      {
        path: ATTEMPTS,
        loadComponent: async () =>
          (await import('./pages/user-attempts/user-attempts')).AddonModH5PActivityUserAttemptsPage,
      },
      {
        path: RESULTS,
        loadComponent: async () =>
          (await import('./pages/attempt-results/attempt-results')).AddonModH5PActivityAttemptResultsPage,
      },
    ]),
  ],
})
export class AddonModH5PActivityModule {
  constructor() {
    // The keys are the names that callers use, such as the page of h5pActivityRow or the push in
    // the list of attempts. Renaming one here breaks those calls.
    inject(CoreNavigatorProvider).registerPages({
      AddonModH5PActivityIndexPage: 'h5pactivity/:cmId',
      AddonModH5PActivityUserAttemptsPage: ATTEMPTS,
      AddonModH5PActivityAttemptResultsPage: RESULTS,
    });
    inject(CoreCourseModuleDelegate).registerHandler(h5pActivityRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(h5pActivityDownload);
    inject(CoreTextElementsDelegate).registerHandler(h5pInTexts);
    inject(CoreCronDelegate).register(
      outboxJob(
        'AddonModH5PActivity',
        async () => (await import('./services/attempt-reports')).AddonModH5PActivityReports.instance,
      ),
    );
  }
}
