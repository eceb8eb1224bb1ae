/*
 * Ties wikis into the app: the two routes show a wiki and the form for its pages, and the
 * constructor hands the handlers to the services that ask for them. Those cover the course page,
 * downloads, links, the regular synchronisation and tags. The paths given to the navigator have to
 * stay the same as those of the routes, because pages are found by these names.
 */
import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreTagAreaDelegate, feedTagArea } from '@/core/tag/services/tag-area-delegate';
import { CoreCronDelegate } from '@/services/cron';
import { CoreNavigatorProvider } from '@/services/navigator';
import { indexScreen, pageLinks, wikiDownload, wikiRow, wikiSync } from './handlers';

/** Pages that a class writes together. New ones can be written without a network. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      moduleRoute('wiki/:cmId', indexScreen),
      {
        path: 'wiki-edit/:cmId',
        // The form is fetched when somebody first opens this route, so that its code doesn't weigh
        // on the start of the app.
        loadComponent: () => import('./pages/edit/edit').then((m) => m.AddonModWikiEditPage),
      },
    ]),
  ],
})
export class AddonModWikiModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({
      AddonModWikiIndexPage: 'wiki/:cmId',
      AddonModWikiEditPage: 'wiki-edit/:cmId',
    });
    inject(CoreCourseModuleDelegate).registerHandler(wikiRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(wikiDownload);
    inject(CoreContentLinksDelegate).registerHandler(pageLinks);
    inject(CoreCronDelegate).register(wikiSync);
    inject(CoreTagAreaDelegate).registerHandler(feedTagArea('mod_wiki', 'wiki_pages'));
  }
}
