/*
 * Tells the user the quiz's time limit, taken already formatted from `readableTimeLimit`, before a
 * new attempt begins.
 */
import { Component, input } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import type { AddonModQuizQuiz } from '../services/quiz-records';

/** Says how much time there will be. Sending the form confirms it. */
@Component({
  selector: 'addon-mod-quiz-access-time-limit',
  imports: [TranslatePipe],
  template: `
    <h2 class="core-big">{{ 'addon.mod_quiz.confirmstartheader' | translate }}</h2>
    <p>{{ 'addon.mod_quiz.confirmstart' | translate: { $a: quiz().readableTimeLimit } }}</p>
  `,
})
export class AddonModQuizAccessTimeLimitComponent {
  readonly quiz = input.required<AddonModQuizQuiz>();
  /**
   * Optional, unlike in the password rule: no control is added here and the template doesn't read
   * it.
   */
  readonly form = input<FormGroup>();
}
