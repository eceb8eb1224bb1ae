/*
 * Puts the blog into the app: a lazily loaded route below the main menu, and handlers that offer
 * it in the menu, on user profiles, for links and for tags. The registrations are side effects of
 * the constructor, so none of these ways in exists before Angular has created the module.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreTagAreaDelegate, feedTagArea } from '@/core/tag/services/tag-area-delegate';
import { CoreUserDelegate } from '@/core/user/services/user-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { blogEntry, blogLinks, blogOfPerson } from './handlers';

/** What people write for others to read, apart from forums. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { path: 'blog', loadComponent: () => import('./pages/entries/entries').then((m) => m.AddonBlogEntriesPage) },
    ]),
  ],
})
export class AddonBlogModule {
  constructor() {
    // The handlers push the page by this name; the path has to stay equal to the route above.
    inject(CoreNavigatorProvider).registerPages({ AddonBlogEntriesPage: 'blog' });
    inject(CoreMainMenuDelegate).registerHandler(blogEntry);
    inject(CoreUserDelegate).registerHandler(blogOfPerson);
    inject(CoreContentLinksDelegate).registerHandler(blogLinks);
    inject(CoreTagAreaDelegate).registerHandler(feedTagArea('core', 'post'));
  }
}
