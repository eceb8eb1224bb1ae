import { CoreDomUtils } from '@/singletons/companions';
import { CoreQuestionAnswers, CoreQuestionBehaviourButton, CoreQuestionField, CoreQuestionRecord } from './records';

// What the HTML of a question says. It is only read: nothing of it runs or loads, and nothing of it is shown uncleaned.

/** The elements of a question, in no page. Each caller gets its own and may change them. */
export function contentOf({ html }: Pick<CoreQuestionRecord, 'html'>): HTMLElement {
  return CoreDomUtils.instance.convertToElement(html ?? '');
}

export function sequenceCheckOf(content: Element): CoreQuestionField | undefined {
  return fieldOf(content, 'input[name$=":sequencecheck"]');
}

export function fieldOf(content: Element, selector: string): CoreQuestionField | undefined {
  const input = content.querySelector<HTMLInputElement>(selector);
  return input?.name ? { name: input.name, value: input.value } : undefined;
}

/** What all names of a question's fields begin with: "q7:3_". */
export function prefixOf(fieldName: string): string {
  return /^q\d+:\d+_/.exec(fieldName)?.[0] ?? '';
}

/** The fields of a question with their present values, as a browser would send them. */
export function answersIn(content: Element): CoreQuestionAnswers {
  const form = content.ownerDocument.createElement('form');
  form.append(...Array.from(content.querySelectorAll('.formulation'), (part) => part.cloneNode(true)));
  return CoreDomUtils.instance.readForm(form);
}

/** How the question is attempted: "deferredfeedback". The type can have the same name, so a set of classes won't do. */
export function behaviourOf(content: Element): string {
  return content.querySelector('.que')?.className.split(/\s+/)[2] ?? '';
}

export function textOf(element: Element | null | undefined): string {
  return element?.textContent?.replace(/\s+/g, ' ').trim() ?? '';
}

/**
 * HTML to put between the fields of a form. What other people wrote may hold fields and buttons too: nothing in it
 * counts as an answer.
 */
export function htmlWithoutFields(element: Element | null | undefined, remove = ''): string | undefined {
  if (!element) {
    return undefined;
  }
  const copy = element.cloneNode(true) as Element;
  copy.querySelectorAll(`script, [type="submit"]${remove && `, ${remove}`}`).forEach((part) => part.remove());
  copy.querySelectorAll('[name]').forEach((field) => field.removeAttribute('name'));
  return copy.innerHTML.trim();
}

/** The question's text with those of its own fields that stand in it, and no others. */
export function htmlWithOwnFields(element: Element | null | undefined, prefix: string): string | undefined {
  if (!element) {
    return undefined;
  }
  const copy = element.cloneNode(true) as Element;
  copy.querySelectorAll('script, [type="submit"]').forEach((part) => part.remove());
  copy.querySelectorAll('[name]').forEach((field) => {
    if (!prefix || !field.getAttribute('name')?.startsWith(prefix)) {
      field.removeAttribute('name');
    }
  });
  return copy.innerHTML.trim();
}

export function behaviourButtonsOf(content: Element): CoreQuestionBehaviourButton[] {
  const buttons = content.querySelectorAll<HTMLInputElement | HTMLButtonElement>(
    '.im-controls [type="submit"], .outcome [type="submit"]',
  );
  return Array.from(buttons, (button) => ({
    value: button.localName === 'input' ? button.value : textOf(button),
    disabled: button.disabled,
    answers: button.name ? { [button.name]: button.value } : {},
  }));
}

/** 1 for right, 0 for wrong; otherwise the site doesn't say. A field, its row or its cell can carry the mark. */
export function correctnessOf(...elements: (Element | null | undefined)[]): number | undefined {
  for (const element of elements) {
    if (element?.classList.contains('correct')) {
      return 1;
    }
    if (element?.classList.contains('incorrect')) {
      return 0;
    }
  }
  return undefined;
}

/** The mark of a typed answer, which can also be right in part. */
export function answerMarkOf(...elements: (Element | null | undefined)[]): {
  correctIcon: string;
  correctIconColor: string;
} {
  const is = (name: string): boolean => elements.some((element) => element?.classList.contains(name));
  if (is('partiallycorrect')) {
    return { correctIcon: 'fa-check-square', correctIconColor: 'warning' };
  }
  const isCorrect = correctnessOf(...elements);
  return {
    correctIcon: isCorrect === undefined ? '' : isCorrect ? 'fa-check' : 'fa-remove',
    correctIconColor: isCorrect === undefined ? '' : isCorrect ? 'success' : 'danger',
  };
}
