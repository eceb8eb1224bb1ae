/*
 * Puts the competencies of one course on a page, below a header and the tabs of that course. Both
 * inputs pass through a transform and go on to the child components. The header takes its title
 * from the tabs and falls back to a translated text while they have none. The tabs get the course
 * id while no user is named; for a named person they get undefined.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreCourseTabsComponent } from '@/core/courses/components/course-tabs/course-tabs';
import { idParam, numberParam } from '@/singletons/params';
import { AddonCompetencyCourseComponent } from '../../components/course/course';

/** The competencies of a course, for one person. */
@Component({
  selector: 'page-addon-competency-course-competencies',
  imports: [AddonCompetencyCourseComponent, CoreCourseTabsComponent, CorePageHeaderComponent, TranslatePipe],
  template: `
    <ion-header
      [pageTitle]="tabs.title() ?? ('addon.competency.coursecompetencies' | translate)"
      contextLevel="course"
      [contextInstanceId]="courseId()"
    />
    <core-course-tabs #tabs option="AddonCompetency" [courseId]="userId() ? undefined : courseId()" />
    <addon-competency-course [courseId]="courseId()" [userId]="userId()" />
  `,
})
export class AddonCompetencyCourseCompetenciesPage {
  readonly courseId = input.required({ transform: idParam });
  /** The signed-in user when absent. */
  readonly userId = input(undefined, { transform: numberParam });
}
