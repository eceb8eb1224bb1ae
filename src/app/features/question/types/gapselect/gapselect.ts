import { Component } from '@angular/core';
import { CoreQuestionTextComponent } from '../../components/text/text';
import { CoreQuestionTextTypeComponent } from '../text-type';

/** A text with gaps, and lists of words for them. */
@Component({
  selector: 'addon-qtype-gapselect',
  imports: [CoreQuestionTextComponent],
  template: `
    @if (fields(); as fields) {
      <div #text class="core-question-row">
        <core-question-text [text]="fields.text" (afterRender)="questionRendered(text)" />
      </div>
    }
  `,
  host: { class: 'addon-qtype-gapselect-container' },
})
export class AddonQtypeGapselectComponent extends CoreQuestionTextTypeComponent {}
