/*
 * Shows a question with one text input, which stands either in the question's text or in a row
 * below it. The input's isInline decides the path: an inline field exists only once the text is
 * rendered, so textRendered passes the text to fieldsRendered then; otherwise fieldsRead leaves
 * the work to the base class at once.
 */
import { Component } from '@angular/core';
import { CoreQuestionTypeComponent } from '../../components/question-type';
import { CoreQuestionTextComponent } from '../../components/text/text';
import { htmlWithOwnFields, htmlWithoutFields, prefixOf } from '../../services/content';
import { CoreQuestionAnswerRowComponent } from '../answer-row/answer-row';
import { CoreQuestionInput, answerInputOf } from '../answer-row/input';

interface ShortAnswerFields {
  text: string;
  input: CoreQuestionInput;
}

/** One line of text for an answer, below the question or inside it. */
@Component({
  selector: 'addon-qtype-shortanswer',
  imports: [CoreQuestionAnswerRowComponent, CoreQuestionTextComponent],
  template: `
    @if (fields(); as fields) {
      <div #text class="core-question-row addon-qtype-shortanswer-text">
        <core-question-text [text]="fields.text" (afterRender)="textRendered(text)" />
      </div>
      @if (!fields.input.isInline) {
        <core-question-answer-row [input]="fields.input" />
      }
    }
  `,
})
export class AddonQtypeShortanswerComponent extends CoreQuestionTypeComponent<ShortAnswerFields> {
  protected read(content: HTMLElement): ShortAnswerFields | undefined {
    const input = answerInputOf(content);
    const question = content.querySelector('.qtext');
    // For an inline input the site's own fields stay in the text; otherwise they are taken out, as
    // the row below has the input.
    const text = input?.isInline ? htmlWithOwnFields(question, prefixOf(input.name)) : htmlWithoutFields(question);
    return input && text !== undefined ? { text, input } : undefined;
  }

  protected override fieldsRead(fields: ShortAnswerFields): void {
    if (!fields.input.isInline) {
      super.fieldsRead(fields);
    }
  }

  protected textRendered(text: HTMLElement): void {
    if (this.fields()?.input.isInline) {
      this.fieldsRendered(text);
    }
  }
}
