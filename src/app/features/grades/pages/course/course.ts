/*
 * Shows a person's course table below the page header and the tabs of the course. The tabs get the
 * course only when no person was named in the path. Choosing a row opens the item at a path built
 * from the current one, which suits both places where the routes put this page.
 */
import { Component, computed, inject, input } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreCourseTabsComponent } from '@/core/courses/components/course-tabs/course-tabs';
import { idParam, numberParam } from '@/singletons/params';
import { CoreGradesCourseComponent } from '../../components/course/course';

/** The grades of a person in a course, alone or beside the list of courses. */
@Component({
  selector: 'page-core-grades-course',
  imports: [CoreGradesCourseComponent, CoreCourseTabsComponent, CorePageHeaderComponent, TranslatePipe],
  template: `
    <ion-header
      [pageTitle]="tabs.title() ?? ('core.grades.grades' | translate)"
      contextLevel="course"
      [contextInstanceId]="courseId()"
    />
    <core-course-tabs #tabs option="CoreGrades" [courseId]="userId() ? undefined : courseId()" />
    <core-grades-course [courseId]="courseId()" [userId]="shownUserId()" (gradeChosen)="openGrade($event)" />
  `,
})
export class CoreGradesCoursePage {
  readonly courseId = input.required({ transform: idParam });
  /** The signed-in user when absent. */
  readonly userId = input(undefined, { transform: numberParam });

  /**
   * With 0 or no id, the table is that of the signed-in user.
   */
  protected readonly shownUserId = computed(() => this.userId() || CoreSites.instance.getCurrentSiteUserId());

  private readonly route = inject(ActivatedRoute);

  /** Over the table, in the same pane. */
  protected openGrade(gradeId: number): void {
    // Collects the segments from the root down, without their matrix parameters:
    // `/home/course-grades/2;userId=7` gives `home`, `course-grades` and `2`. The person is
    // therefore added again below, as in `/home/course-grades/2/item/42;userId=7`.
    const place = this.route.snapshot.pathFromRoot.flatMap(({ url }) => url).map(({ path }) => path);
    void CoreNavigator.instance.openPath(`/${place.join('/')}/item/${gradeId};userId=${this.shownUserId()}`);
  }
}
