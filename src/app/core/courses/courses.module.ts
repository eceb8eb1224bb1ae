import { NgModule, inject } from '@angular/core';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { initCoreCourseDB } from './services/course-status';
import { moduleLinks } from './services/module-links';

/** Part of the first download, so it holds only what must be there before a site opens. */
@NgModule({})
export class CoreCoursesModule {
  constructor() {
    initCoreCourseDB();
    inject(CoreContentLinksDelegate).registerHandler(moduleLinks);
  }
}
