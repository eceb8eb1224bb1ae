/*
 * Supplies the course strip with the rule for recently visited courses. It holds no courses: the
 * strip applies select to those of the helper, and refresh renews them there.
 */
import { Component, input } from '@angular/core';
import type { CoreBlockContent } from '@/core/block/services/block-delegate';
import { CoreCoursesHelper } from '@/core/courses/services/courses-helper';
import type { CoreCourseRecord } from '@/core/courses/services/records';
import { AddonBlockCourseStripComponent } from './course-strip';

const MAX_COURSES = 10;

/** The courses that the user has opened last. */
@Component({
  selector: 'addon-block-recentlyaccessedcourses',
  imports: [AddonBlockCourseStripComponent],
  template: `
    <addon-block-course-strip
      name="recentlyaccessedcourses"
      cardClass="core-recentlyaccessedcourses"
      [select]="select"
      [downloadEnabled]="downloadEnabled()"
    />
  `,
})
export class AddonBlockRecentlyAccessedCoursesComponent implements CoreBlockContent {
  readonly downloadEnabled = input(false);

  refresh(): Promise<void> {
    return CoreCoursesHelper.instance.refresh();
  }

  /**
   * Visits of 5, 9 and 0 give 9, 5. The filter also makes a new array, so the sort leaves the
   * given one alone. Cutting must come last, or later visits could be lost.
   */
  protected select(courses: readonly CoreCourseRecord[]): CoreCourseRecord[] {
    return courses
      .filter(({ lastaccess, hidden }) => lastaccess && !hidden)
      .sort((a, b) => b.lastaccess! - a.lastaccess!)
      .slice(0, MAX_COURSES);
  }
}
