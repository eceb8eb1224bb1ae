import { CoreTextUtils, CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import type { AddonModFeedbackField, AddonModFeedbackItem } from './feedback-records';

/** How an item is answered; empty for one that only has a heading. */
export type AddonModFeedbackTemplate =
  '' | 'label' | 'textfield' | 'numeric' | 'textarea' | 'multichoice-r' | 'multichoice-c' | 'multichoice-d' | 'captcha';

export interface AddonModFeedbackChoice {
  /** Its place, from 1 on; 0 for "nothing chosen". */
  value: number;
  /** HTML. */
  label: string;
  checked: boolean;
}

/** An item as the screens draw it. Those of a form change while it is filled in. */
export interface AddonModFeedbackFormItem extends AddonModFeedbackItem {
  template: AddonModFeedbackTemplate;
  value?: string | number | null;
  choices?: AddonModFeedbackChoice[];
  maxlength?: number;
  rangefrom?: number;
  rangeto?: number;
  postfix?: string;
  captcha?: { recaptchapublickey: string };
  /** An answer is missing. */
  isEmpty?: boolean;
  /** The answer can't be taken. */
  hasError?: boolean;
}

/** In place of the time at which the site takes the answer. */
const NOW = '__CURRENT__TIMESTAMP__';
const HIDES_NO_CHOICE = 'h';

/** What each type of item adds to its record. */
const FORMS: Readonly<Record<string, (item: AddonModFeedbackItem) => Partial<AddonModFeedbackFormItem>>> = {
  label: ({ presentation, itemfiles }) => ({
    template: 'label',
    presentation: CoreTextUtils.instance.replacePluginfileUrls(presentation, itemfiles),
  }),
  info: ({ presentation, otherdata }) => {
    const isTime = presentation === '1';
    return {
      template: 'label',
      value: isTime ? NOW : otherdata,
      presentation: isTime ? CoreTimeUtils.instance.userDate(Date.now()) : (otherdata ?? ''),
    };
  },
  textfield: ({ presentation, answer = '' }) => ({
    template: 'textfield',
    value: answer,
    maxlength: Number(presentation.split('|')[1]) || undefined,
  }),
  textarea: ({ answer = '' }) => ({ template: 'textarea', value: answer }),
  numeric: ({ presentation, answer = '' }) => {
    const [rangefrom, rangeto] = presentation.split('|').map(boundOf);
    return { template: 'numeric', value: answer, rangefrom, rangeto, postfix: rangeText(rangefrom, rangeto) };
  },
  multichoice: choiceForm,
  multichoicerated: choiceForm,
  captcha: ({ otherdata }) => {
    const [recaptchapublickey] = (otherdata ? JSON.parse(otherdata) : []) as (string | undefined)[];
    return { template: 'captcha', value: '', captcha: recaptchapublickey ? { recaptchapublickey } : undefined };
  },
};

/**
 * Gets an item ready to be drawn: the same record, with more in it.
 *
 * @param isDisplayOnly It isn't answered here.
 */
export function getItemForm(item: AddonModFeedbackItem, isDisplayOnly: boolean): AddonModFeedbackFormItem {
  return Object.assign(item, { template: '' as const }, isDisplayOnly ? undefined : FORMS[item.typ]?.(item));
}

/** The choices of an item, in HTML. Rated ones have their weight before them. */
export function choicesOf({ presentation }: AddonModFeedbackItem): string[] {
  const [, list = ''] = presentation.split('>>>>>');
  return list
    ? list
        .split('<<<<<')[0]
        .split('|')
        .map((choice) => choice.split('####').at(-1)!.trim())
    : [];
}

/** The answer as the site keeps it; empty for none. */
export function answerOf({ template, value, choices = [] }: AddonModFeedbackFormItem): string {
  if (template === 'multichoice-c') {
    return choices.flatMap((choice) => (choice.checked ? choice.value : [])).join('|');
  }
  return template.startsWith('multichoice') && !value ? '' : String(value ?? '').trim();
}

/** An answer in words, in HTML. */
export function printAnswer(item: AddonModFeedbackItem, answer: string): string {
  const { escapeHTML, replaceNewLines } = CoreTextUtils.instance;
  return item.typ.startsWith('multichoice')
    ? placesOf(answer)
        .map((place) => choicesOf(item)[place - 1])
        .join('<br>')
    : replaceNewLines(escapeHTML(answer), '<br>');
}

/** Whether an item was answered with one of its choices, or with these words. */
export function isAnsweredWith(item: AddonModFeedbackItem, answer: string, wanted: string): boolean {
  return item.typ.startsWith('multichoice')
    ? placesOf(answer).some((place) => choicesOf(item)[place - 1] === wanted.trim())
    : answer.trim() === wanted.trim();
}

/** Marks what can't be taken. Gives whether everything can. */
export function checkAnswers(items: readonly AddonModFeedbackFormItem[]): boolean {
  for (const item of items) {
    const answer = answerOf(item);
    const { template, rangefrom = -Infinity, rangeto = Infinity } = item;
    // Sites don't call it required, but take nothing without it. Without their key it can't be answered at all.
    const isRequired = template === 'captcha' ? !!item.captcha : !!Number(item.required);
    item.isEmpty = !!template && template !== 'label' && isRequired && !answer;
    item.hasError = template === 'numeric' && !!answer && !(Number(answer) >= rangefrom && Number(answer) <= rangeto);
  }
  return !items.some(({ isEmpty, hasError }) => isEmpty || hasError);
}

/** The answers as fields of the site's form. */
export function fieldsOf(items: readonly AddonModFeedbackFormItem[]): AddonModFeedbackField[] {
  return items.flatMap((item) => {
    const name = `${item.typ}_${item.id}`;
    const answer = answerOf(item);
    switch (item.template) {
      case 'multichoice-c':
        return [
          { name: `${name}[0]`, value: 0 },
          ...item.choices!.map(({ value, checked }) => ({ name: `${name}[${value}]`, value: checked ? value : 0 })),
        ];
      case 'multichoice-r':
      case 'multichoice-d':
        return { name: item.typ === 'multichoice' ? `${name}[0]` : name, value: Number(answer) };
      case 'captcha':
        return [
          { name, value: 1 },
          { name: 'g-recaptcha-response', value: answer },
          { name: 'recaptcha_element', value: 'dummyvalue' },
        ];
      case '':
        return [];
      default:
        return item.typ === 'label' ? [] : { name, value: answer };
    }
  });
}

/** The reverse of `fieldsOf`: the answers by the ids of their items. */
export function answersIn(fields: readonly AddonModFeedbackField[]): Map<number, string> {
  const answers = new Map<number, string>();
  for (const { name, value } of fields) {
    const [, type, id, place] = /^([a-z]+)_(\d+)(\[\d+\])?$/.exec(name) ?? [];
    if (id && type !== 'captcha') {
      const before = answers.get(Number(id));
      const isChoice = type.startsWith('multichoice');
      const answer = isChoice && !Number(value) ? '' : String(value);
      answers.set(Number(id), place && before ? [before, answer].filter(Boolean).join('|') : answer);
    }
  }
  return answers;
}

function choiceForm(item: AddonModFeedbackItem): Partial<AddonModFeedbackFormItem> {
  const layout = item.presentation.split('>>>>>')[0].trim();
  const chosen = placesOf(item.answer ?? '');
  const choices = choicesOf(item).map((label, index) => ({
    value: index + 1,
    label,
    checked: chosen.includes(index + 1),
  }));
  if (layout === 'c') {
    return { template: 'multichoice-c', choices };
  }
  const canChooseNothing = !Number(item.required) && !item.options.includes(HIDES_NO_CHOICE);
  const nothing = { value: 0, label: Translate.instance.instant('addon.mod_feedback.not_selected'), checked: false };
  return {
    template: layout === 'd' ? 'multichoice-d' : 'multichoice-r',
    choices: canChooseNothing ? [nothing, ...choices] : choices,
    value: chosen[0] ?? (canChooseNothing ? 0 : null),
  };
}

const placesOf = (answer: string): number[] => answer.split('|').map(Number).filter(Boolean);

function boundOf(bound: string): number | undefined {
  return bound.trim() && bound.trim() !== '-' ? Number(bound) : undefined;
}

function rangeText(from?: number, to?: number): string {
  if (from === undefined && to === undefined) {
    return '';
  }
  return from === undefined ? `(≤ ${to})` : to === undefined ? `(≥ ${from})` : `(${from} – ${to})`;
}
