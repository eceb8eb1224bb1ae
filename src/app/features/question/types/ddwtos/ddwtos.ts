/*
 * Shows a text with gaps into which words are dragged. read gathers the words and the gaps' fields
 * in one block of HTML, apart from the text; the frame renders both and leads through start in the
 * base class to setUp. There the gaps are sized by the words of their group before DragPlaces
 * takes over, which is given a way to find a gap by its number. Nothing has to be loaded for this,
 * so setUp reports no failure.
 */
import { Component } from '@angular/core';
import { htmlWithOwnFields, htmlWithoutFields, prefixOf, sequenceCheckOf, textOf } from '../../services/content';
import { CoreQuestionDragFrameComponent } from '../dragging/drag-frame';
import { CoreQuestionDragTypeComponent } from '../dragging/drag-type';
import { DragPlaces } from '../dragging/places';

interface DdwtosFields {
  text: string;
  /** The items to drag, and the site's field for each gap. HTML. */
  answers: string;
  readOnly: boolean;
}

/** Words that are dragged into the gaps of a text. */
@Component({
  selector: 'addon-qtype-ddwtos',
  imports: [CoreQuestionDragFrameComponent],
  template: `
    @if (fields(); as fields) {
      <core-question-drag-frame
        type="ddwtos"
        [text]="fields.text"
        [items]="fields.answers"
        [readOnly]="fields.readOnly"
        [loaded]="loaded()"
        [failed]="failed()"
        (rendered)="start($event)"
        (tryAgain)="tryAgain()"
      />
    }
  `,
})
export class AddonQtypeDdwtosComponent extends CoreQuestionDragTypeComponent<DdwtosFields> {
  protected read(content: HTMLElement): DdwtosFields | undefined {
    const items = content.querySelector('.answercontainer');
    const inputs = Array.from(content.querySelectorAll('input.placeinput'));
    const text = content.querySelector('.qtext');
    if (!text?.querySelector('.drop') || !items?.querySelector('.draghome') || !inputs.length) {
      return undefined;
    }
    const answers = content.ownerDocument.createElement('div');
    // Moves the words and inputs out of content, so they can't be looked up there any more; items
    // still refers to the moved element.
    answers.append(items, ...inputs);
    return {
      text: htmlWithoutFields(text) ?? '',
      answers: htmlWithOwnFields(answers, prefixOf(sequenceCheckOf(content)?.name ?? '')) ?? '',
      readOnly: this.review() || items.matches('.readonly') || !!items.querySelector('.readonly'),
    };
  }

  protected async setUp(question: HTMLElement): Promise<boolean> {
    const home = question.querySelector<HTMLElement>('.answercontainer')!;
    for (const gap of question.querySelectorAll<HTMLElement>('.drop')) {
      // All gaps of a group are as wide as its longest word: none gives its answer away.
      const group = Array.from(gap.classList).find((name) => /^group\d+$/.test(name));
      // Words of 3 and 7 letters give each gap of their group 7. A gap for which no words are
      // found gets 2, as does one whose words are all shorter.
      const words = Array.from(home.querySelectorAll(`.draghome.${group}`), (item) => textOf(item).length);
      gap.style.setProperty('--core-question-letters', String(Math.max(2, ...words)));
    }
    new DragPlaces(
      question,
      home,
      (number) => question.querySelector(`.drop.place${number}`),
      !!this.fields()?.readOnly,
    );
    return true;
  }
}
