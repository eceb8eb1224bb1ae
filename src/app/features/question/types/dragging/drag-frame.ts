import { Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';

/** Around a question with items to drag: how it is done, and nothing half finished. */
@Component({
  selector: 'core-question-drag-frame',
  imports: [CoreLoadFailureComponent, CoreLoadingComponent, IonIcon, TranslatePipe],
  host: { class: 'core-question-drag-frame' },
  template: `
    @if (failed()) {
      <core-load-failure defaultMessage="core.errorloadingcontent" [error]="undefined" (tryAgain)="tryAgain.emit()" />
    } @else {
      @if (!loaded()) {
        <core-loading class="core-question-loading" />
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
