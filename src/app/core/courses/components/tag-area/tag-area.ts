/*
 * Draws courses as rows that open the course when clicked, and turns the HTML of such a list into
 * the data for those rows. The parser's result has the shape that the component takes as its
 * items.
 */
import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreCourseHelper } from '../../services/course-helper';

export interface CoreCourseTagAreaItem {
  /**
   * Also the key by which the template tracks its rows, so it should occur once in a list.
   */
  courseId: number;
  courseName: string;
  categoryName: string;
}

/** Courses that have a tag. */
@Component({
  selector: 'core-course-tag-area',
  imports: [IonIcon, IonItem, IonLabel, TranslatePipe],
  template: `
    @for (item of items(); track item.courseId) {
      <ion-item button detail [title]="item.courseName" (click)="openCourse(item.courseId)">
        <ion-icon slot="start" name="fa-graduation-cap" aria-hidden="true" />
        <ion-label class="ion-text-wrap">
          <h2>{{ item.courseName }}</h2>
          @if (item.categoryName) {
            <p>{{ 'core.category' | translate }}: {{ item.categoryName }}</p>
          }
        </ion-label>
      </ion-item>
    }
  `,
})
export class CoreCourseTagAreaComponent {
  readonly items = input<readonly CoreCourseTagAreaItem[]>([]);

  protected async openCourse(courseId: number): Promise<void> {
    // The click handler in the template doesn't wait for the promise, so a failure has to be shown
    // here.
    try {
      await CoreCourseHelper.instance.getAndOpenCourse(courseId);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
  }
}

/** Reads the list that the site draws. */
export function parseTaggedCourses(content: string): CoreCourseTagAreaItem[] {
  // Depends on the class names in the site's markup. A name or category that isn't found becomes
  // an empty text, and the row then leaves out the category line.
  const boxes = CoreDomUtils.instance.convertToElement(content).querySelectorAll<HTMLElement>('.coursebox');
  // A box with the id "12" gives 12. A missing id gives NaN and a zero gives 0; the filter drops
  // both, since neither could be opened.
  return Array.from(boxes, (box) => ({
    courseId: Number(box.dataset['courseid']),
    courseName: box.querySelector('.coursename')?.textContent?.trim() ?? '',
    categoryName: box.querySelector('.coursecat a')?.textContent?.trim() ?? '',
  })).filter(({ courseId }) => courseId);
}
