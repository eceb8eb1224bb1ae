/*
 * Makes the comments page reachable through the main menu's routes and by its page name, and
 * registers the job that sends waiting comments with the cron delegate. The page and the sync code
 * are imported only when they are first needed.
 */
import { NgModule, inject } from '@angular/core';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { outboxJob } from '@/services/sync/job';

/**
 * Shared by the route and the registered page name, so that the two can't drift apart.
 */
const VIEWER = 'comments/:contextLevel/:instanceId/:componentName/:itemId';

/** What people write under entries, submissions and posts. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { path: VIEWER, loadComponent: () => import('./pages/viewer/viewer').then((m) => m.CoreCommentsViewerPage) },
    ]),
  ],
})
export class CoreCommentsModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({ CoreCommentsViewerPage: VIEWER });
    inject(CoreCronDelegate).register(
      outboxJob('CoreComments', async () => (await import('./services/comments-sync')).CoreCommentsSync.instance),
    );
  }
}
