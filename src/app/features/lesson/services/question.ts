import { FormControl, FormGroup } from '@angular/forms';
import { convertToElement } from '@/services/utils/text/html';
import type { AddonModLessonFormData, AddonModLessonPageData } from './lesson-records';

// A page comes with the form of the site's own web page. Screens show controls of their own, made from it.

/** A button of a page without a question. */
export interface AddonModLessonPageButton {
  id: string;
  /** Plain text. */
  content: string;
  data: AddonModLessonFormData;
}

export interface AddonModLessonOption {
  id: string;
  /** HTML */
  text: string;
  /** Of the only one that can be chosen. */
  value: string;
  /** Of the control, where several can be chosen. */
  name: string;
  disabled: boolean;
}

export interface AddonModLessonRow {
  id: string;
  /** HTML */
  text: string;
  name: string;
  options: { value: string; label: string }[];
}

/** What the form of a question shows. Which members there are depends on the template. */
export interface AddonModLessonQuestion {
  template: 'shortanswer' | 'essay' | 'multichoice' | 'matching' | '';
  submitLabel: string;
  hiddenInputs: readonly { name: string; value: string }[];
  input?: { id: string; name: string; type: string; maxlength?: number };
  textarea?: { name: string };
  control?: FormControl<string>;
  /** HTML of an essay that was sent before. */
  useranswer?: string;
  multi?: boolean;
  controlName?: string;
  options?: AddonModLessonOption[];
  rows?: AddonModLessonRow[];
}

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const HIDDEN = 'input[type="hidden"]';
const SUBMIT = 'input[type="submit"], button[type="submit"], button:not([type])';

/** The text of a page, without the controls. Clusters and the ends of branches have nothing that sets it apart. */
export function getPageContents({ pagecontent = '' }: AddonModLessonPageData): string {
  const element = convertToElement(pagecontent);
  const contents = element.querySelector('.contents');
  if (!contents) {
    element.querySelectorAll('form').forEach((form) => form.remove());
  }
  return (contents ?? element).innerHTML.trim();
}

export function getPageButtons({ pagecontent = '' }: AddonModLessonPageData): AddonModLessonPageButton[] {
  return [...convertToElement(pagecontent).querySelectorAll('form')].flatMap((form) => {
    const submit = form.querySelector<HTMLInputElement | HTMLButtonElement>(SUBMIT);
    const label = submit?.textContent?.trim() || submit?.getAttribute('value') || '';
    return submit ? { id: submit.id, content: label, data: pairsToRecord(readHidden(form)) } : [];
  });
}

/** The question of a page, with a form for its answer. What was answered before stands in it. */
export function getQuestion({ pagecontent = '' }: AddonModLessonPageData): {
  question: AddonModLessonQuestion;
  form: FormGroup;
} {
  const element = convertToElement(pagecontent);
  const root = element.querySelector('form') ?? element;
  const form = new FormGroup<Record<string, FormControl>>({});
  const question: AddonModLessonQuestion = {
    template: '',
    submitLabel: root.querySelector('input[type="submit"]')?.getAttribute('value') ?? '',
    hiddenInputs: readHidden(root),
  };
  const addControl = <T>(control: Control, name: string, value: T): FormControl<T> => {
    const isFixed = control.disabled || control.hasAttribute('readonly');
    const added = new FormControl({ value, disabled: isFixed }, { nonNullable: true });
    form.addControl(name, added);
    return added;
  };

  const choices = [...root.querySelectorAll<HTMLInputElement>('input[type="radio"], input[type="checkbox"]')];
  const selects = [...root.querySelectorAll('select')];
  const textarea = root.querySelector('textarea');
  const review = root.querySelector('.reviewessay');
  const text = root.querySelector<HTMLInputElement>('input[type="text"], input[type="number"]');
  if (choices.length) {
    const multi = choices[0].type === 'checkbox';
    const options = choices.map((choice) => toOption(root, choice));
    if (multi) {
      choices.forEach((choice) => addControl(choice, choice.name, choice.checked));
    } else {
      const chosen = choices.find(({ checked }) => checked);
      form.addControl(choices[0].name, new FormControl(chosen?.value ?? '', { nonNullable: true }));
    }
    Object.assign(question, { template: 'multichoice', multi, controlName: choices[0].name, options });
  } else if (selects.length) {
    selects.forEach((select) => addControl(select, select.name, select.value));
    Object.assign(question, { template: 'matching', rows: selects.map((select) => toRow(root, select)) });
  } else if (textarea || review) {
    question.template = 'essay';
    if (textarea) {
      question.textarea = { name: textarea.name };
      question.control = addControl(textarea, textarea.name, textarea.value);
    } else {
      question.useranswer = review!.innerHTML;
    }
  } else if (text) {
    const { id, name, type, maxLength } = text;
    addControl(text, name, text.value);
    Object.assign(question, {
      template: 'shortanswer',
      input: { id, name, type, ...(maxLength > 0 && { maxlength: maxLength }) },
    });
  }
  return { question, form };
}

/** What the site gets for a question: all hidden inputs, and the controls as its own form would send them. */
export function prepareQuestionData(
  { hiddenInputs }: AddonModLessonQuestion,
  values: Readonly<Record<string, unknown>>,
): AddonModLessonFormData {
  const answers = Object.entries(values).flatMap(([name, value]) => {
    // A box that isn't ticked sends nothing, and neither does a group in which nothing was chosen.
    if (value === false || value === null || value === undefined || (value === '' && name === 'answerid')) {
      return [];
    }
    return [[name, value === true ? '1' : String(value)]];
  });
  return { ...pairsToRecord(hiddenInputs), ...(Object.fromEntries(answers) as AddonModLessonFormData) };
}

function toOption(root: Element, choice: HTMLInputElement): AddonModLessonOption {
  const label = choice.closest('label') ?? labelOf(root, choice);
  const text = label?.cloneNode(true) as Element | undefined;
  text?.querySelector('input')?.remove();
  const { id, value, name, disabled } = choice;
  return { id, value, name, disabled, text: text?.innerHTML.trim() ?? '' };
}

function toRow(root: Element, select: HTMLSelectElement): AddonModLessonRow {
  const options = [...select.options].map(({ value, text }) => ({ value, label: text.trim() }));
  const label = labelOf(root, select) ?? select.closest('.answeroption')?.querySelector('label');
  return { id: select.id, name: select.name, options, text: label?.innerHTML.trim() ?? '' };
}

function labelOf(root: Element, control: Element): Element | null | undefined {
  return [...root.querySelectorAll('label')].find((label) => label.htmlFor && label.htmlFor === control.id);
}

function readHidden(root: Element): { name: string; value: string }[] {
  return [...root.querySelectorAll<HTMLInputElement>(HIDDEN)].map(({ name, value }) => ({ name, value }));
}

function pairsToRecord(pairs: readonly { name: string; value: string }[]): Record<string, string> {
  return Object.fromEntries(pairs.map(({ name, value }) => [name, value]));
}
