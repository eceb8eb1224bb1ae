/*
 * Makes the forum known to the app: the routes go into the routing of the main menu, and the
 * constructor registers page names and handlers with the delegates. The discussion pages are
 * imported when their routes are opened, and the handlers import their services when they are
 * asked, so little code is loaded at the start.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { moduleSplitRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreTagAreaDelegate, feedTagArea } from '@/core/tag/services/tag-area-delegate';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { discussionLinks, forumDownload, forumRow, forumSync, indexScreen } from './handlers';

/** Discussions in a course. What is written without a network is sent later. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      moduleSplitRoute('forum/:cmId', indexScreen),
      {
        path: 'discussion/:discussionId',
        loadComponent: () => import('./pages/discussion/discussion').then((m) => m.AddonModForumDiscussionPage),
      },
      {
        path: 'new-discussion/:forumId',
        loadComponent: () =>
          import('./pages/new-discussion/new-discussion').then((m) => m.AddonModForumNewDiscussionPage),
      },
    ]),
  ],
})
export class AddonModForumModule {
  constructor() {
    // These paths repeat those of the routes above, so a change of one needs the same change here.
    // The handlers open pages by the names on the left: forumRow names the index page,
    // discussionLinks the discussion page.
    inject(CoreNavigatorProvider).registerPages({
      AddonModForumIndexPage: 'forum/:cmId',
      AddonModForumDiscussionPage: 'discussion/:discussionId',
      AddonModForumNewDiscussionPage: 'new-discussion/:forumId',
    });
    inject(CoreCourseModuleDelegate).registerHandler(forumRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(forumDownload);
    inject(CoreContentLinksDelegate).registerHandler(discussionLinks);
    inject(CoreCronDelegate).register(forumSync);
    inject(CoreTagAreaDelegate).registerHandler(feedTagArea('mod_forum', 'forum_posts'));
  }
}
