/*
 * Connects the course feature to the rest of the app: it declares the routes, sets up the
 * feature's databases, and registers its page names, link handlers, course format and background
 * jobs. Pages and the larger services are given as functions that import them, so their code is
 * fetched when it is first needed. The constructor also arranges for downloads to be resumed after
 * a login and when the network changes.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { outboxJob } from '@/services/sync/job';
import { CoreInit } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Network } from '@/singletons/platform';
import { moduleRoute } from './frame/module-route';
import { initCoreCoursePlacesDB } from './services/course-places';
import { initCoreCourseDB } from './services/course-status';
import { courseLinks, dashboardLinks } from './services/course-links';
import { CoreCourseFormatDelegate } from './services/format-delegate';
import { moduleLinks } from './services/module-links';
import { singleActivityFormat } from './services/single-activity-format';

/**
 * A static import of the helper would pull it, and all it imports, into the first download. After
 * the first call the import resolves from the modules already loaded.
 */
const helper = async () => (await import('./services/course-helper')).CoreCourseHelper.instance;

/**
 * Handed to the route as a function, not called here, so the component stays out of the first
 * download too.
 */
const unsupportedModule = async () =>
  (await import('./components/unsupported-module/unsupported-module')).CoreCourseUnsupportedModuleComponent;

/** Part of the first download, so it holds only what must be there before a site opens. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      {
        path: 'course/:courseId',
        // Each page below is imported inside its function for the same reason; naming its class at
        // the top of the file would undo that.
        loadComponent: () => import('./pages/section/section').then((m) => m.CoreCourseSectionPage),
      },
      {
        path: 'course/:courseId/type/:modName',
        loadComponent: () => import('./pages/list-mod-type/list-mod-type').then((m) => m.CoreCourseListModTypePage),
      },
      moduleRoute('unsupported/:cmId', unsupportedModule),
      {
        path: 'my-courses',
        loadComponent: () => import('./pages/my-courses/my-courses').then((m) => m.CoreCoursesMyCoursesPage),
      },
      {
        path: 'course/:courseId/preview',
        loadComponent: () =>
          import('./pages/course-preview/course-preview').then((m) => m.CoreCoursesCoursePreviewPage),
      },
      {
        path: 'courses/search',
        loadComponent: () => import('./pages/search/search').then((m) => m.CoreCoursesSearchPage),
      },
      {
        path: 'courses/categories',
        loadComponent: () => import('./pages/categories/categories').then((m) => m.CoreCoursesCategoriesPage),
      },
      {
        path: 'courses/available',
        loadComponent: () =>
          import('./pages/available-courses/available-courses').then((m) => m.CoreCoursesAvailableCoursesPage),
      },
    ]),
  ],
})
export class CoreCoursesModule {
  constructor() {
    initCoreCourseDB();
    initCoreCoursePlacesDB();
    // These paths repeat the ones of the routes above, parameters included. A route that is
    // renamed or moved has to be changed here too, or its page name leads to a path that no longer
    // exists.
    inject(CoreNavigatorProvider).registerPages({
      CoreCourseSectionPage: 'course/:courseId',
      CoreCourseListModTypePage: 'course/:courseId/type/:modName',
      CoreCourseUnsupportedModulePage: 'unsupported/:cmId',
      CoreCoursesMyCoursesPage: 'my-courses',
      CoreCoursesCoursePreviewPage: 'course/:courseId/preview',
      CoreCoursesSearchPage: 'courses/search',
      CoreCoursesCategoriesPage: 'courses/categories',
      CoreCoursesAvailableCoursesPage: 'courses/available',
    });
    inject(CoreContentLinksDelegate).registerHandler(moduleLinks);
    inject(CoreContentLinksDelegate).registerHandler(courseLinks);
    inject(CoreContentLinksDelegate).registerHandler(dashboardLinks);
    inject(CoreCourseFormatDelegate).registerHandler(singleActivityFormat);
    // The job gets a loader instead of the service, so registering it doesn't load the code for
    // module views.
    inject(CoreCronDelegate).register(
      outboxJob(
        'CoreCourseModuleViews',
        async () => (await import('./services/module-views')).CoreCourseViews.instance,
      ),
    );
    // A job of its own, under its own name, so completion is registered apart from the views.
    inject(CoreCronDelegate).register(
      outboxJob(
        'CoreCourseCompletion',
        async () => (await import('./services/completion-sync')).CoreCourseCompletionSync.instance,
      ),
    );

    // Waits for the first screen before it even imports the helper, so that resuming doesn't
    // compete with the start of the app. Once that promise has resolved, later calls go straight
    // on.
    const resumeDownloads = async (): Promise<void> => {
      await CoreInit.instance.firstScreenShown;
      await (await helper()).resumeDownloads();
    };
    CoreEvents.on(CoreEvents.LOGIN, () => void resumeDownloads());
    // Runs on every change that is reported, without looking at whether the network came or went,
    // so resumeDownloads has to cope with being called repeatedly.
    Network.instance.onChange().subscribe(() => void resumeDownloads());
  }
}
