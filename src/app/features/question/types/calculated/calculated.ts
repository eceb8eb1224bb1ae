/*
 * Turns the HTML of a question into a number field with an optional unit, chosen from a list or
 * from radio buttons. `read` gathers both, and notes on which side of the number the unit stands.
 * A chosen radio unit is held in the fields record and in the `unit` signal, which `read` and
 * `chooseUnit` keep equal.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { CoreQuestionTypeComponent } from '../../components/question-type';
import { CoreQuestionTextComponent } from '../../components/text/text';
import { htmlWithoutFields, textOf } from '../../services/content';
import { CoreQuestionAnswerRowComponent } from '../answer-row/answer-row';
import { CoreQuestionInput, answerElementOf, answerInputOf } from '../answer-row/input';
import { CoreQuestionSelect, selectOf } from '../select/select-record';
import { CoreQuestionSelectComponent } from '../select/select';

interface CalculatedFields {
  text: string;
  input: CoreQuestionInput;
  /** Units in a list. */
  select?: CoreQuestionSelect;
  /**
   * Whether the list comes ahead of the number field in the site's HTML; false without a list.
   */
  selectFirst: boolean;
  /** Units side by side. */
  options: { text: string; value: string; disabled: boolean }[];
  optionsName: string;
  /**
   * Value of the checked radio button, empty while none is checked. A unit from the list is in
   * `select` instead.
   */
  unit: string;
  optionsFirst: boolean;
}

/** A number, perhaps with its unit. */
@Component({
  selector: 'addon-qtype-calculated',
  imports: [
    CoreQuestionAnswerRowComponent,
    CoreQuestionSelectComponent,
    CoreQuestionTextComponent,
    IonItem,
    IonRadio,
    IonRadioGroup,
    NgTemplateOutlet,
  ],
  templateUrl: './calculated.html',
  host: { class: 'addon-qtype-calculated-container' },
})
export class AddonQtypeCalculatedComponent extends CoreQuestionTypeComponent<CalculatedFields> {
  protected readonly unit = signal('');

  /**
   * Gives nothing without an answer field or a question text. An empty text is accepted, hence the
   * comparison with undefined.
   */
  protected read(content: HTMLElement): CalculatedFields | undefined {
    const input = answerInputOf(content);
    const text = htmlWithoutFields(content.querySelector('.qtext'));
    if (!input || text === undefined) {
      return undefined;
    }
    // Can't be null here: `answerInputOf` made its record from this same lookup.
    const field = answerElementOf(content)!;
    // The bit is set when the number field comes after the element, so a unit ahead of the number
    // gives true.
    const standsBefore = (element: Element | null | undefined): boolean =>
      !!element && !!(element.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING);
    const list = content.querySelector<HTMLSelectElement>('.formulation select[name$="_unit"]');
    const radios = Array.from(
      content.querySelectorAll<HTMLInputElement>('.formulation input[type="radio"][name$="_unit"]'),
    );
    // Also set when nothing is checked, so that no unit of earlier content remains.
    this.unit.set(radios.find(({ checked }) => checked)?.value ?? '');
    return {
      text,
      input,
      select: list ? selectOf(list) : undefined,
      selectFirst: standsBefore(list),
      options: radios.map((radio) => ({
        text: textOf(radio.closest('label') ?? content.querySelector(`label[for="${CSS.escape(radio.id)}"]`)),
        value: radio.value,
        disabled: radio.disabled,
      })),
      optionsName: radios[0]?.name ?? '',
      unit: this.unit(),
      optionsFirst: standsBefore(radios[0]),
    };
  }

  protected chooseUnit(value: string): void {
    // Changing the record in place notifies no signal; setting `unit` does. The fields must have
    // been read by now.
    this.fields()!.unit = value;
    this.unit.set(value);
  }
}
