/*
 * Shows a text that asks for no answer and, if the question's HTML has one, carries its "seen"
 * field along as a hidden input. read takes both out of the HTML, and without a text there are no
 * fields and nothing is rendered.
 */
import { Component } from '@angular/core';
import { CoreQuestionTypeComponent } from '../../components/question-type';
import { CoreQuestionTextComponent } from '../../components/text/text';
import { fieldOf, htmlWithoutFields } from '../../services/content';
import type { CoreQuestionField } from '../../services/records';

interface DescriptionFields {
  text: string;
  /** Tells the site that it was read. */
  seenInput?: CoreQuestionField;
}

/** Nothing to answer: a text between the questions. */
@Component({
  selector: 'addon-qtype-description',
  imports: [CoreQuestionTextComponent],
  template: `
    @if (fields(); as fields) {
      @if (fields.seenInput; as seen) {
        <input type="hidden" [name]="seen.name" [value]="seen.value" />
      }
      <div class="core-question-row"><core-question-text [text]="fields.text" /></div>
    }
  `,
})
export class AddonQtypeDescriptionComponent extends CoreQuestionTypeComponent<DescriptionFields> {
  protected read(content: HTMLElement): DescriptionFields | undefined {
    const text = htmlWithoutFields(content.querySelector('.qtext'));
    // Only undefined counts as missing: an empty text still gives fields, so the hidden input
    // isn't lost with it.
    return text === undefined
      ? undefined
      : { text, seenInput: fieldOf(content, 'input[type="hidden"][name$="_-seen"]') };
  }
}
