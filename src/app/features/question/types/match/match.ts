/*
 * Reads a table of stems, each with a list, and shows them one below the other. A table row with a
 * named list becomes a record that joins the list's data with its stem and mark. That same record
 * is handed to the list's component, which writes the user's choice into its selected property, so
 * the rows in the fields stay up to date without an event coming back.
 */
import { Component } from '@angular/core';
import { CoreQuestionTypeComponent } from '../../components/question-type';
import { CoreQuestionTextComponent } from '../../components/text/text';
import { correctnessOf, htmlWithoutFields, textOf } from '../../services/content';
import { CoreQuestionCorrectnessComponent, colorOf } from '../correctness/correctness';
import { CoreQuestionSelectComponent } from '../select/select';
import { CoreQuestionSelect, selectOf } from '../select/select-record';

interface MatchRow extends CoreQuestionSelect {
  /** HTML of the stem. */
  text: string;
  /** The stem, to be read aloud with its list. */
  stem: string;
  isCorrect?: number;
}

interface MatchFields {
  text: string;
  rows: MatchRow[];
  loaded: true;
}

/** For each thing, the one that belongs to it. */
@Component({
  selector: 'addon-qtype-match',
  imports: [CoreQuestionCorrectnessComponent, CoreQuestionSelectComponent, CoreQuestionTextComponent],
  template: `
    @if (fields(); as fields) {
      <div class="core-question-row"><core-question-text [text]="fields.text" /></div>
      @for (row of fields.rows; track row.name) {
        <div class="core-question-row addon-qtype-match-row">
          <div [id]="'addon-qtype-match-question-' + row.id"><core-question-text [text]="row.text" /></div>
          <core-question-select [select]="row" [about]="row.stem" [color]="colorOf(row.isCorrect)" />
          <core-question-correctness [isCorrect]="row.isCorrect" />
        </div>
      }
    }
  `,
  host: { class: 'addon-qtype-match-container' },
})
export class AddonQtypeMatchComponent extends CoreQuestionTypeComponent<MatchFields> {
  protected readonly colorOf = colorOf;

  protected read(content: HTMLElement): MatchFields | undefined {
    const rows = Array.from(content.querySelectorAll('table.answer tr')).flatMap((row): MatchRow[] => {
      const list = row.querySelector<HTMLSelectElement>('select[name]');
      const stem = row.querySelector('.text');
      // Table rows without a list, such as a heading, yield an empty array, and flatMap leaves
      // them out.
      return list
        ? [
            {
              ...selectOf(list),
              text: htmlWithoutFields(stem) ?? '',
              stem: textOf(stem),
              isCorrect: correctnessOf(list, list.closest('td'), row),
            },
          ]
        : [];
    });
    // Only a lack of rows makes the question unreadable; a missing text becomes an empty string.
    return rows.length
      ? { text: htmlWithoutFields(content.querySelector('.qtext')) ?? '', rows, loaded: true }
      : undefined;
  }
}
