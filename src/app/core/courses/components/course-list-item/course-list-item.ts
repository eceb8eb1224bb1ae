import { Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { CoreNavigator } from '@/singletons/companions';
import { CoreCourseHelper } from '../../services/course-helper';
import { isCourseHidden } from '../../services/course-records';
import { CoreCoursesHelper } from '../../services/courses-helper';
import type { CoreCourseRecord } from '../../services/records';

/** Row of a course in lists of all courses. It tells how people get in, unless the user is in it. */
@Component({
  selector: 'core-courses-course-list-item',
  imports: [CoreFormatTextDirective, CorePlainNamePipe, IonIcon, IonItem, IonLabel, TranslatePipe],
  templateUrl: './course-list-item.html',
  styleUrl: './course-list-item.css',
})
export class CoreCoursesCourseListItemComponent {
  readonly course = input.required<CoreCourseRecord>();

  protected readonly isEnrolled = computed(() => CoreCoursesHelper.instance.isOwn(this.course()));
  protected readonly isHidden = computed(() => isCourseHidden(this.course()));

  /** Who isn't in it sees first what it is about, and how to get in. */
  protected openCourse(course: CoreCourseRecord): void {
    if (this.isEnrolled()) {
      void CoreCourseHelper.instance.openCourse(course);
    } else {
      void CoreNavigator.instance.push('CoreCoursesCoursePreviewPage', { courseId: course.id, course });
    }
  }
}
