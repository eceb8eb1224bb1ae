/*
 * Draws a labelled text field of the browser from a `CoreQuestionInput`, with an icon behind it
 * when the record has a mark. The record is only read: what the user types stays in the DOM field,
 * under the record's name, and is not written back. Content marked `before` goes ahead of the
 * field, other content between the field and the icon.
 */
import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreUtils } from '@/singletons/companions';
import type { CoreQuestionInput } from './input';

/**
 * The row of a typed answer; a unit can stand before the field or behind it. The field is the browser's own: it is in
 * the form from the first moment.
 */
@Component({
  selector: 'core-question-answer-row',
  imports: [IonIcon, TranslatePipe],
  template: `
    @let answer = input();
    <div class="core-question-answer" [class]="answer.correctIconColor && 'core-' + answer.correctIconColor + '-item'">
      <label [for]="id">{{ 'addon.mod_quiz.answercolon' | translate }}</label>
      <div class="core-question-answer-line">
        <ng-content select="[before]" />
        <input
          type="text"
          dir="auto"
          autocomplete="off"
          autocapitalize="off"
          autocorrect="off"
          spellcheck="false"
          [id]="id"
          [name]="answer.name"
          [value]="answer.value"
          [placeholder]="answer.readOnly ? '' : ('core.question.answer' | translate)"
          [disabled]="answer.readOnly"
        />
        <ng-content />
        @if (answer.correctIcon) {
          <ion-icon
            class="core-correct-icon"
            role="img"
            [name]="answer.correctIcon"
            [color]="answer.correctIconColor"
            [attr.aria-label]="'core.question.' + marks[answer.correctIconColor] | translate"
          />
        }
      </div>
    </div>
  `,
})
export class CoreQuestionAnswerRowComponent {
  readonly input = input.required<CoreQuestionInput>();

  /**
   * The label finds its field by this id. Several rows can be on one page, so each instance takes
   * a number of its own.
   */
  protected readonly id = `core-question-answer-${CoreUtils.instance.getUniqueId('CoreQuestionAnswerRow')}`;
  /**
   * Keyed by the colours of `answerMarkOf`: "warning" leads to "core.question.partiallycorrect". A
   * colour added there needs an entry here, or the icon's label has no text to name.
   */
  protected readonly marks: Record<string, string> = {
    success: 'correct',
    warning: 'partiallycorrect',
    danger: 'incorrect',
  };
}
