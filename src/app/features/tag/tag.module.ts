/*
 * Connects the tag pages with the rest of the app. The routes load their pages on demand, and the
 * constructor registers page names, the menu entry, link handlers and tag areas with the services
 * that look them up later.
 */
import { NgModule, inject } from '@angular/core';
import { splitViewRoute } from '@/components/split-view/routes';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreTagAreaDelegate, feedTagArea } from '@/core/tag/services/tag-area-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { courseTagArea, tagLinks, tagMenuEntry, tagSearchLinks } from './handlers';

/** Short labels on courses, people, posts: searched, and the way to everything that has one. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      { path: 'tags', loadComponent: () => import('./pages/search/search').then((m) => m.CoreTagSearchPage) },
      splitViewRoute(
        { path: 'tag', loadComponent: () => import('./pages/index/index').then((m) => m.CoreTagIndexPage) },
        [
          {
            path: 'area/:areaId',
            // As a child of the tag route this becomes tag/area/:areaId, the path registered
            // below.
            loadComponent: () => import('./pages/index-area/index-area').then((m) => m.CoreTagIndexAreaPage),
          },
        ],
      ),
    ]),
  ],
})
export class CoreTagModule {
  constructor() {
    // Pages are pushed by these names, as in openTag of the service, so a changed route path must
    // be changed here too.
    inject(CoreNavigatorProvider).registerPages({
      CoreTagSearchPage: 'tags',
      CoreTagIndexPage: 'tag',
      CoreTagIndexAreaPage: 'tag/area/:areaId',
    });
    inject(CoreMainMenuDelegate).registerHandler(tagMenuEntry);
    const links = inject(CoreContentLinksDelegate);
    links.registerHandler(tagLinks);
    links.registerHandler(tagSearchLinks);
    const areas = inject(CoreTagAreaDelegate);
    areas.registerHandler(courseTagArea);
    // Course modules need no parser of their own here; the general feed handler is made for their
    // component and item type.
    areas.registerHandler(feedTagArea('core', 'course_modules'));
  }
}
