import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';

/** Whether something that was chosen is right (1) or wrong (0); nothing when the site doesn't say. */
@Component({
  selector: 'core-question-correctness',
  imports: [IonIcon, TranslatePipe],
  template: `
    @if (isCorrect() === 1) {
      <ion-icon
        class="core-correct-icon"
        name="fa-check"
        color="success"
        role="img"
        [attr.aria-label]="'core.question.correct' | translate"
      />
    } @else if (isCorrect() === 0) {
      <ion-icon
        class="core-correct-icon"
        name="fa-remove"
        color="danger"
        role="img"
        [attr.aria-label]="'core.question.incorrect' | translate"
      />
    }
  `,
})
export class CoreQuestionCorrectnessComponent {
  readonly isCorrect = input<number>();
}

/** The colour that goes with it. */
export function colorOf(isCorrect: number | undefined): string | undefined {
  return isCorrect === 1 ? 'success' : isCorrect === 0 ? 'danger' : undefined;
}
