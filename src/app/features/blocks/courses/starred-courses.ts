/*
 * Supplies the course strip with the rule for starred courses. The strip applies select to the
 * courses of the helper, and refresh renews them there, so nothing is kept here.
 */
import { Component, input } from '@angular/core';
import type { CoreBlockContent } from '@/core/block/services/block-delegate';
import { CoreCoursesHelper } from '@/core/courses/services/courses-helper';
import type { CoreCourseRecord } from '@/core/courses/services/records';
import { sortCourses } from '../my-overview/filters';
import { AddonBlockCourseStripComponent } from './course-strip';

/** The courses that the user has starred. */
@Component({
  selector: 'addon-block-starredcourses',
  imports: [AddonBlockCourseStripComponent],
  template: `
    <addon-block-course-strip
      name="starredcourses"
      cardClass="core-block_starredcourses"
      [select]="select"
      [downloadEnabled]="downloadEnabled()"
    />
  `,
})
export class AddonBlockStarredCoursesComponent implements CoreBlockContent {
  readonly downloadEnabled = input(false);

  refresh(): Promise<void> {
    return CoreCoursesHelper.instance.refresh();
  }

  /**
   * A starred course that was never opened stays in the list, after the visited ones. The strip
   * gets this method as a bare function, so it must not use this.
   */
  protected select(courses: readonly CoreCourseRecord[]): CoreCourseRecord[] {
    return sortCourses(
      courses.filter(({ isfavourite, hidden }) => isfavourite && !hidden),
      'lastaccess',
    );
  }
}
