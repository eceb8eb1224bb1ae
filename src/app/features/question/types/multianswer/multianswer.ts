import { Component } from '@angular/core';
import { CoreQuestionTextComponent } from '../../components/text/text';
import { CoreQuestionTextTypeComponent } from '../text-type';

/** A text with questions of several kinds in it. */
@Component({
  selector: 'addon-qtype-multianswer',
  imports: [CoreQuestionTextComponent],
  template: `
    @if (fields(); as fields) {
      <div #text class="core-question-row">
        <core-question-text [text]="fields.text" (afterRender)="questionRendered(text)" />
      </div>
    }
  `,
  host: { class: 'addon-qtype-multianswer-container' },
})
export class AddonQtypeMultianswerComponent extends CoreQuestionTextTypeComponent {}
