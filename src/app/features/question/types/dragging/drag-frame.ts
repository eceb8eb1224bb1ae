import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';

/** Around a question with items to drag: how it is done, and nothing half finished. */
@Component({
  selector: 'core-question-drag-frame',
  imports: [CoreLoadingComponent, IonButton, IonIcon, TranslatePipe],
  template: `
    @if (failed()) {
      <p class="core-question-row core-danger-item">{{ 'core.errorloadingcontent' | translate }}</p>
      <ion-button expand="block" fill="outline" class="ion-margin-horizontal" (click)="tryAgain.emit()">
        {{ 'core.tryagain' | translate }}
      </ion-button>
    } @else {
      @if (!loaded()) {
        <core-loading />
      }
      <div [class.core-question-preparing]="!loaded()">
        @if (!readOnly()) {
          <p class="core-question-row core-info-card core-question-hint">
            <ion-icon name="information-circle" aria-hidden="true" />
            {{ 'core.question.howtodraganddrop' | translate }}
          </p>
        }
        <ng-content />
        <div class="drags"></div>
      </div>
    }
  `,
})
export class CoreQuestionDragFrameComponent {
  readonly readOnly = input(false);
  readonly loaded = input(false);
  readonly failed = input(false);
  readonly tryAgain = output<void>();
}
