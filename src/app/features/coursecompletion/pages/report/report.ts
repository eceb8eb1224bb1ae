/*
 * Frames the completion report of one course with a header and the course's tabs. The report
 * component does the reading and showing; this page passes it the course and the user. The title
 * comes from the tabs, or from a translation while they have none. With a user named, the tabs get
 * no course id, though the report still does.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreCourseTabsComponent } from '@/core/courses/components/course-tabs/course-tabs';
import { idParam, numberParam } from '@/singletons/params';
import { AddonCourseCompletionReportComponent } from '../../components/report/report';

/** The way of one person through a course. */
@Component({
  selector: 'page-addon-course-completion-report',
  imports: [AddonCourseCompletionReportComponent, CoreCourseTabsComponent, CorePageHeaderComponent, TranslatePipe],
  template: `
    <ion-header
      [pageTitle]="tabs.title() ?? ('addon.coursecompletion.coursecompletion' | translate)"
      contextLevel="course"
      [contextInstanceId]="courseId()"
    />
    <core-course-tabs #tabs option="AddonCourseCompletion" [courseId]="userId() ? undefined : courseId()" />
    <addon-course-completion-report [courseId]="courseId()" [userId]="userId()" />
  `,
})
export class AddonCourseCompletionReportPage {
  readonly courseId = input.required({ transform: idParam });
  /** The signed-in user when absent. */
  readonly userId = input(undefined, { transform: numberParam });
}
