/*
 * Adds badges to the app when the module is created: two pages loaded on demand under the main
 * menu, names for them in the navigator, and handlers for profiles and links. The handlers push
 * pages by these names, and the paths given to the navigator repeat those of the routes, so
 * renaming a page or changing a path has to be done in each of these places.
 */
import { NgModule, inject } from '@angular/core';
import { splitViewRoute } from '@/components/split-view/routes';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreUserDelegate } from '@/core/user/services/user-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { badgeLink, badgeLinks, badgesOfPerson } from './handlers';

/** What people have been awarded. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      splitViewRoute({
        path: 'badges/:courseId/:userId',
        loadComponent: () => import('./pages/user-badges/user-badges').then((m) => m.AddonBadgesUserBadgesPage),
      }),
      {
        path: 'badge/:courseId/:userId/:badgeHash',
        loadComponent: () => import('./pages/issued-badge/issued-badge').then((m) => m.AddonBadgesIssuedBadgePage),
      },
    ]),
  ],
})
export class AddonBadgesModule {
  /**
   * A constructor runs in an injection context, which inject needs.
   */
  constructor() {
    inject(CoreNavigatorProvider).registerPages({
      AddonBadgesUserBadgesPage: 'badges/:courseId/:userId',
      AddonBadgesIssuedBadgePage: 'badge/:courseId/:userId/:badgeHash',
    });
    inject(CoreUserDelegate).registerHandler(badgesOfPerson);
    [badgeLinks, badgeLink].forEach((handler) => inject(CoreContentLinksDelegate).registerHandler(handler));
  }
}
