/*
 * Draws the courses as radio buttons in a popover and closes it with the picked record. The
 * selection starts from `courseId` and moves locally on a click, Enter or space.
 */
import { Component, input, linkedSignal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { PopoverController } from '@/singletons/platform';
import type { CoreCourseRecord } from '../../services/records';

/** Lets the user pick a course. Closes with the record of the one that was chosen. */
@Component({
  selector: 'core-course-picker-menu-popover',
  imports: [CoreFormatTextDirective, IonItem, IonList, IonRadio, IonRadioGroup],
  template: `
    <ion-radio-group [value]="'' + selectedId()">
      <ion-list>
        @for (course of courses(); track course.id) {
          <ion-item [class.core-primary-selected-item]="course.id === +selectedId()">
            <ion-radio
              justify="space-between"
              [value]="'' + course.id"
              (click)="coursePicked($event, course)"
              (keydown.enter)="coursePicked($event, course)"
              (keydown.space)="coursePicked($event, course)"
            >
              <core-format-text [text]="course.fullname" contextLevel="course" [contextInstanceId]="+courseId()" />
            </ion-radio>
          </ion-item>
        }
      </ion-list>
    </ion-radio-group>
  `,
})
export class CoreCoursePickerMenuPopoverComponent {
  readonly courses = input.required<readonly CoreCourseRecord[]>();
  /** The one that is chosen now. */
  readonly courseId = input.required<number | string>();

  /**
   * Follows `courseId` until the user picks. The id may be a number or a string, so the template
   * turns both sides into one type: '7' and 7 both mark the course with id 7.
   */
  protected readonly selectedId = linkedSignal(() => this.courseId());

  protected coursePicked(event: Event, course: CoreCourseRecord): void {
    // Keeps the event from the row and the radio group around the radio, so the choice is handled
    // here alone.
    event.stopPropagation();
    // Set before closing, so that the mark is already on the new course while the popover goes
    // away.
    this.selectedId.set(course.id);
    void PopoverController.instance.dismiss(course);
  }
}
