/*
 * Puts the header, the tabs of the course and the list of notes together, and passes the
 * parameters of the route on to them. With a person given, the tabs get no course, since the page
 * then isn't an option of the course.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreCourseTabsComponent } from '@/core/courses/components/course-tabs/course-tabs';
import { idParam, numberParam } from '@/singletons/params';
import { AddonNotesListComponent } from '../../components/list/list';

/** The notes of a course, about one person or about everybody. */
@Component({
  selector: 'page-addon-notes-list',
  imports: [AddonNotesListComponent, CoreCourseTabsComponent, CorePageHeaderComponent, TranslatePipe],
  template: `
    <ion-header
      [pageTitle]="tabs.title() ?? ('addon.notes.notes' | translate)"
      contextLevel="course"
      [contextInstanceId]="courseId()"
    />
    <core-course-tabs #tabs option="AddonNotes" [courseId]="userId() ? undefined : courseId()" />
    <addon-notes-list [courseId]="courseId()" [userId]="userId()" />
  `,
})
export class AddonNotesListPage {
  /**
   * Parameters of a route arrive as text: notes/2;userId=3 gives course 2 and person 3.
   */
  readonly courseId = input.required({ transform: idParam });
  readonly userId = input(undefined, { transform: numberParam });
}
