/*
 * Connects the feedback screens and handlers with the rest of the app. The routes say which
 * component belongs to a path, and the constructor gives names to the same paths and registers the
 * handlers for the course, for downloads and for regular synchronisation.
 */
import { NgModule, inject } from '@angular/core';
import { splitViewRoute } from '@/components/split-view/routes';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { AddonModFeedbackPrefetchHandler, feedbackRow, feedbackSync, indexScreen } from './handlers';

/**
 * Each path is used twice, for its route and for its name in the navigator. One constant keeps the
 * two from drifting apart.
 */
const FORM = 'feedback/:cmId/form';
const RESPONDENTS = 'feedback/:cmId/respondents';
const NON_RESPONDENTS = 'feedback/:cmId/nonrespondents';
const ATTEMPT = 'feedback/:cmId/attempt/:attemptId';

/** Questions of teachers to their course, page by page, and what the answers come to. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { path: FORM, loadComponent: async () => (await import('./pages/form/form')).AddonModFeedbackFormPage },
      splitViewRoute({
        path: RESPONDENTS,
        // The import runs when the route is opened, so the code of the page isn't loaded before it
        // is needed.
        loadComponent: async () => (await import('./pages/respondents/respondents')).AddonModFeedbackRespondentsPage,
      }),
      {
        path: NON_RESPONDENTS,
        loadComponent: async () =>
          (await import('./pages/nonrespondents/nonrespondents')).AddonModFeedbackNonRespondentsPage,
      },
      {
        path: ATTEMPT,
        loadComponent: async () => (await import('./pages/attempt/attempt')).AddonModFeedbackAttemptPage,
      },
      moduleRoute('feedback/:cmId', indexScreen),
    ]),
  ],
})
export class AddonModFeedbackModule {
  /**
   * Runs when Angular creates the module. Until then neither the page names nor the handlers are
   * known.
   */
  constructor() {
    // Other code goes to a page by these keys: the index component pushes
    // `AddonModFeedbackFormPage`. Renaming a key breaks such calls, though the route itself still
    // works.
    inject(CoreNavigatorProvider).registerPages({
      AddonModFeedbackIndexPage: 'feedback/:cmId',
      AddonModFeedbackFormPage: FORM,
      AddonModFeedbackRespondentsPage: RESPONDENTS,
      AddonModFeedbackNonRespondentsPage: NON_RESPONDENTS,
      AddonModFeedbackAttemptPage: ATTEMPT,
    });
    inject(CoreCourseModuleDelegate).registerHandler(feedbackRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(AddonModFeedbackPrefetchHandler);
    inject(CoreCronDelegate).register(feedbackSync);
  }
}
