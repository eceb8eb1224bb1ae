import { NgModule, inject } from '@angular/core';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourseModuleDelegate } from '@/core/courses/services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@/core/courses/services/module-prefetch-delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreTagAreaDelegate, feedTagArea } from '@/core/tag/services/tag-area-delegate';
import { CoreNavigatorProvider } from '@/services/navigator';
import { bookDownload, bookRow, indexScreen } from './handlers';

/** Chapters to read. */
@NgModule({ imports: [CoreMainMenuRoutingModule.forChild([moduleRoute('book/:cmId', indexScreen)])] })
export class AddonModBookModule {
  constructor() {
    inject(CoreNavigatorProvider).registerPages({ AddonModBookIndexPage: 'book/:cmId' });
    inject(CoreCourseModuleDelegate).registerHandler(bookRow);
    inject(CoreCourseModulePrefetchDelegate).registerHandler(bookDownload);
    inject(CoreTagAreaDelegate).registerHandler(feedTagArea('mod_book', 'book_chapters'));
  }
}
