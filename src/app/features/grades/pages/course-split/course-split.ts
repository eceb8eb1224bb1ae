/*
 * Shows a person's course table with one item beside it. A row chosen in the table becomes a path
 * pushed into the split view, and the path that the split view reports back sets the marked row.
 * The mark thus follows what is open and not what was tapped.
 */
import { Component, computed, input, linkedSignal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreSites } from '@/singletons/companions';
import { idParam, numberParam } from '@/singletons/params';
import { CoreGradesCourseComponent } from '../../components/course/course';

/** The grades of a person in a course, and one of them beside the table. */
@Component({
  selector: 'page-core-grades-course-split',
  imports: [CoreGradesCourseComponent, CorePageHeaderComponent, CoreSplitViewComponent, TranslatePipe],
  template: `
    <core-split-view (detailOpened)="detailOpened($event)">
      <ion-header [pageTitle]="'core.grades.grades' | translate" />
      <core-grades-course
        [courseId]="courseId()"
        [userId]="shownUserId()"
        [gradeId]="selectedGradeId()"
        (gradeChosen)="openGrade($event)"
      />
    </core-split-view>
  `,
})
export class CoreGradesCourseSplitPage {
  readonly courseId = input.required({ transform: idParam });
  /** The signed-in user when absent. */
  readonly userId = input(undefined, { transform: numberParam });
  /** The item that is marked from the start. */
  readonly gradeId = input(undefined, { transform: numberParam });

  /**
   * An id of 0 counts as absent too, hence `||` and not `??`.
   */
  protected readonly shownUserId = computed(() => this.userId() || CoreSites.instance.getCurrentSiteUserId());
  /**
   * Follows the input when that changes, yet can be set in between by `detailOpened`.
   */
  protected readonly selectedGradeId = linkedSignal(() => this.gradeId());

  private readonly splitView = viewChild.required(CoreSplitViewComponent);

  protected openGrade(gradeId: number): void {
    // The person goes along because the page of the item reads its own parameters and would
    // otherwise take the signed-in user.
    void this.splitView().pushPath(`item/${gradeId};userId=${this.shownUserId()}`);
  }

  protected detailOpened(path: string): void {
    // For `item/42;userId=7` this gives 42. A path of another form gives nothing, and the mark
    // returns to the item from the input.
    const [, gradeId] = /^item\/(\d+)/.exec(path) ?? [];
    this.selectedGradeId.set(gradeId ? Number(gradeId) : this.gradeId());
  }
}
