import { correctnessOf, htmlWithoutFields } from '../../services/content';

export interface MultichoiceOption {
  /** HTML. */
  text: string;
  feedback: string;
  /** Of the option's own field, where several can be chosen. */
  name: string;
  checked: boolean;
  value: string;
  disabled: boolean;
  isCorrect?: number;
}

/** The radio that takes a saved answer back. */
export const CLEAR_CHOICE = '.qtype_multichoice_clearchoice input[type="radio"]';

/** What can be chosen, in the order of the site. */
export function optionsOf(content: Element): { multi: boolean; options: MultichoiceOption[] } {
  const boxes = Array.from(
    content.querySelectorAll<HTMLInputElement>('.answer input[type="radio"], .answer input[type="checkbox"]'),
  ).filter((box) => !box.matches(CLEAR_CHOICE));
  return {
    multi: boxes[0]?.type === 'checkbox',
    options: boxes.map((box) => {
      const row = box.closest('.answer > *');
      const labelId = box.getAttribute('aria-labelledby');
      const label =
        (labelId && row?.querySelector(`#${CSS.escape(labelId)}`)) ||
        (box.id && row?.querySelector(`label[for="${CSS.escape(box.id)}"]`)) ||
        row?.querySelector('label');
      return {
        text: htmlWithoutFields(label || row, '.specificfeedback') ?? '',
        feedback: htmlWithoutFields(row?.querySelector('.specificfeedback')) ?? '',
        name: box.name,
        checked: box.checked,
        value: box.value,
        disabled: box.disabled,
        isCorrect: correctnessOf(box, row),
      };
    }),
  };
}
