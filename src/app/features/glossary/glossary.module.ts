/*
 * Puts the glossary into the app: it routes three pages, and on construction hands its handlers to
 * the delegates for course rows, downloads, links, background jobs and tags. The handlers are
 * small and fetch their services when first used, so that starting a session stays cheap. The
 * entry and edit pages are likewise fetched when their routes are first visited.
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
import { entryLinks, glossaryDownload, glossaryRow, glossarySync, indexScreen } from './handlers';

/** Words that a class explains to each other. What is written without a network is sent later. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      moduleSplitRoute('glossary/:cmId', indexScreen),
      {
        path: 'glossary-entry/:entryId',
        loadComponent: () => import('./pages/entry/entry').then((m) => m.AddonModGlossaryEntryPage),
      },
      {
        path: 'glossary-edit/:cmId',
        loadComponent: () => import('./pages/edit/edit').then((m) => m.AddonModGlossaryEditPage),
      },
    ]),
  ],
})
export class AddonModGlossaryModule {
  constructor() {
    // The course row and the link handler open pages by these names, not by path. A path here has
    // to match its route above, or the name would lead nowhere.
    inject(CoreNavigatorProvider).registerPages({
      AddonModGlossaryIndexPage: 'glossary/:cmId',
      AddonModGlossaryEntryPage: 'glossary-entry/:entryId',
      AddonModGlossaryEditPage: 'glossary-edit/:cmId',
    });
    inject(CoreCourseModuleDelegate).registerHandler(glossaryRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(glossaryDownload);
    inject(CoreContentLinksDelegate).registerHandler(entryLinks);
    inject(CoreCronDelegate).register(glossarySync);
    inject(CoreTagAreaDelegate).registerHandler(feedTagArea('mod_glossary', 'glossary_entries'));
  }
}
