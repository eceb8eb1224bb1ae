/*
 * Puts the lesson feature into the app. Its routes lead to the index screen, the player and the
 * screen for a user's retake; the last two are loaded when first opened. Creating the module also
 * registers page names for navigation and the handlers for course row, download and sync.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { indexScreen, lessonDownload, lessonRow, lessonSync } from './handlers';

/**
 * These two serve both as route and as registered page, so a change here reaches both. The index
 * path is written out twice and has to be changed in both places.
 */
const PLAYER = 'lesson-player/:lessonId';
const USER_RETAKE = 'lesson-retake/:lessonId';

/** Lessons answer back: what comes next depends on what one said. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      moduleRoute('lesson/:cmId', indexScreen),
      { path: PLAYER, loadComponent: () => import('./pages/player/player').then((m) => m.AddonModLessonPlayerPage) },
      {
        path: USER_RETAKE,
        loadComponent: () => import('./pages/user-retake/user-retake').then((m) => m.AddonModLessonUserRetakePage),
      },
    ]),
  ],
})
export class AddonModLessonModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({
      AddonModLessonIndexPage: 'lesson/:cmId',
      AddonModLessonPlayerPage: PLAYER,
      AddonModLessonUserRetakePage: USER_RETAKE,
    });
    inject(CoreCourseModuleDelegate).registerHandler(lessonRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(lessonDownload);
    inject(CoreCronDelegate).register(lessonSync);
  }
}
