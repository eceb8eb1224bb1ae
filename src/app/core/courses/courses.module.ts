import { NgModule } from '@angular/core';
import { initCoreCourseDB } from './services/course-status';

/** Part of the first download, so it holds only what must be there before a site opens. */
@NgModule({})
export class CoreCoursesModule {
  constructor() {
    initCoreCourseDB();
  }
}
