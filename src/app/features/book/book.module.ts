/*
 * Puts books into the app: a route for the screen of a book, and handlers for its row in a course,
 * its download, links to chapters and tagged chapters. As the constructor does the registering,
 * creating the module is all that is needed to switch these on.
 */
import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreTagAreaDelegate, feedTagArea } from '@/core/tag/services/tag-area-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { bookDownload, bookRow, chapterLinks, indexScreen } from './handlers';

/** Chapters to read. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('book/:cmId', indexScreen)])] })
export class AddonModBookModule {
  constructor() {
    // The path repeats that of the route, and the name is the one used by bookRow and
    // chapterLinks, so they have to change together.
    inject(CoreNavigatorProvider).registerPages({ AddonModBookIndexPage: 'book/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(bookRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(bookDownload);
    inject(CoreContentLinksDelegate).registerHandler(chapterLinks);
    inject(CoreTagAreaDelegate).registerHandler(feedTagArea('mod_book', 'book_chapters'));
  }
}
