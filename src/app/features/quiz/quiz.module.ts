/*
 * Makes the quiz known to the app. Importing the module adds its routes, and constructing it
 * registers the page names, the database tables and the handlers for course row, download and
 * synchronisation. The player, attempt and review pages are loaded only when their route is first
 * opened.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { registerSiteSchema } from '@/services/sites/schemas';
import { indexScreen, quizDownload, quizRow, quizSync } from './handlers';
import { QUIZ_SCHEMA } from './services/quiz-tables';

/**
 * Used both for the routes and for the page names registered in the constructor, so the two can't
 * drift apart. The parameter names must match the inputs of the pages, as `attemptId` does in the
 * review.
 */
const PLAYER = 'quiz-player/:quizId';
const ATTEMPT = 'quiz-attempt/:attemptId';
const REVIEW = 'quiz-review/:attemptId';

/** Questions that are answered against the clock, or without a network. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      moduleRoute('quiz/:cmId', indexScreen),
      { path: PLAYER, loadComponent: () => import('./pages/player/player').then((m) => m.AddonModQuizPlayerPage) },
      { path: ATTEMPT, loadComponent: () => import('./pages/attempt/attempt').then((m) => m.AddonModQuizAttemptPage) },
      { path: REVIEW, loadComponent: () => import('./pages/review/review').then((m) => m.AddonModQuizReviewPage) },
    ]),
  ],
})
export class AddonModQuizModule {
  constructor() {
    // The keys are the names under which a page can be asked for; the values must be paths from
    // the routes above.
    inject(CoreNavigatorProvider).registerPages({
      AddonModQuizIndexPage: 'quiz/:cmId',
      AddonModQuizPlayerPage: PLAYER,
      AddonModQuizAttemptPage: ATTEMPT,
      AddonModQuizReviewPage: REVIEW,
    });
    registerSiteSchema(QUIZ_SCHEMA);
    inject(CoreCourseModuleDelegate).registerHandler(quizRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(quizDownload);
    inject(CoreCronDelegate).register(quizSync);
  }
}
