import { Component, input } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import type { AddonModQuizQuiz } from '../services/quiz-records';

/** Warns that the attempt may have gone on elsewhere. Sending the form confirms it. */
@Component({
  selector: 'addon-mod-quiz-access-offline-attempts',
  imports: [TranslatePipe],
  template: `
    <h2 class="core-big">{{ 'core.settings.synchronization' | translate }}</h2>
    <p>{{ 'addon.mod_quiz.confirmcontinueoffline' | translate: { $a: quiz().syncTimeReadable } }}</p>
  `,
})
export class AddonModQuizAccessOfflineAttemptsComponent {
  readonly quiz = input.required<AddonModQuizQuiz>();
  readonly form = input<FormGroup>();
}
