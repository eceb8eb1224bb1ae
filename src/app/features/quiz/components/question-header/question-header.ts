/*
 * Shows a question's number as its heading, or the title for information when the number is
 * missing, empty or 0, and below it the status and the mark. Each of the two appears only if it
 * has a value, and their block is left out when neither has.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreQuestionRecord } from '@/features/question';

/** The number of a question, how it stands and what it counts. */
@Component({
  selector: 'addon-mod-quiz-question-header',
  imports: [TranslatePipe],
  template: `
    <h2>
      @if (question().number; as number) {
        {{ 'core.question.questionno' | translate: { $a: number } }}
      } @else {
        {{ 'core.question.information' | translate }}
      }
    </h2>
    @if (question().status || question().readableMark) {
      <div class="state">
        @if (question().status; as status) {
          <p>{{ status }}</p>
        }
        @if (question().readableMark; as mark) {
          <p>{{ mark }}</p>
        }
      </div>
    }
  `,
  styleUrl: './question-header.css',
})
export class AddonModQuizQuestionHeaderComponent {
  readonly question = input.required<CoreQuestionRecord>();
}
