import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { backToCourse } from '../services/back-to-course';

/** In place of an activity that can't be shown: why, the way on, and what the user has done in it. */
@Component({
  selector: 'core-course-module-failure',
  imports: [CoreEmptyBoxComponent, CoreLoadFailureComponent, CoreRefusedWorkComponent, IonButton, TranslatePipe],
  template: `
    @if (isClosed()) {
      <core-empty-box inline="true" icon="lock-closed" [message]="message()">
        <ion-button fill="outline" (click)="leave()">
          {{ (courseId() ? 'core.course.backtocourse' : 'core.back') | translate }}
        </ion-button>
      </core-empty-box>
    } @else {
      <core-load-failure [error]="error()" [defaultMessage]="defaultMessage()" (tryAgain)="tryAgain.emit()" />
    }
    <core-refused-work [cmId]="cmId()" />
  `,
})
export class CoreCourseModuleFailureComponent {
  readonly error = input.required<unknown>();
  /** The key of a text for errors that don't say anything. */
  readonly defaultMessage = input('core.course.errorgetmodule');
  readonly cmId = input.required<number>();
  /** Unknown when only the number of the activity is known, and the site doesn't tell. */
  readonly courseId = input<number>();
  readonly tryAgain = output();

  /** It isn't open to the user: trying again won't help. */
  protected readonly isClosed = computed(() => isWebServiceError(this.error()));
  protected readonly message = computed(() => CoreDomUtils.instance.getReason(this.error(), this.defaultMessage()));

  protected leave(): void {
    const courseId = this.courseId();
    void (courseId ? backToCourse(courseId) : CoreNavigator.instance.back());
  }
}
