import { Directive } from '@angular/core';
import { CoreQuestionTypeComponent } from '../components/question-type';
import { htmlWithOwnFields, prefixOf, sequenceCheckOf } from '../services/content';

interface TextFields {
  text: string;
}

/** Types whose whole answer stands in the text of the question, in the site's own fields. */
@Directive()
export abstract class CoreQuestionTextTypeComponent extends CoreQuestionTypeComponent<TextFields> {
  protected read(content: HTMLElement): TextFields | undefined {
    const prefix = prefixOf(sequenceCheckOf(content)?.name ?? '');
    const text = htmlWithOwnFields(content.querySelector('.qtext'), prefix);
    return text === undefined ? undefined : { text };
  }

  protected override fieldsRead(): void {
    // They come with the text.
  }

  protected questionRendered(text: HTMLElement): void {
    this.fieldsRendered(text);
  }
}
