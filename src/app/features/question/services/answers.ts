import { prefixOf, sequenceCheckOf } from './content';
import type { CoreQuestionAnswers } from './records';

/** The answers by the question that they belong to: by what the names of its fields begin with. */
export function byQuestion(answers: CoreQuestionAnswers): Map<string, CoreQuestionAnswers> {
  const questions = new Map<string, CoreQuestionAnswers>();
  for (const [name, value] of Object.entries(answers)) {
    const prefix = prefixOf(name);
    const own = questions.get(prefix) ?? {};
    own[name] = value;
    questions.set(prefix, own);
  }
  questions.delete('');
  return questions;
}

/**
 * The answers as a site keeps them: files in a text stand in the draft area that goes with it, and are named by the
 * placeholder of the site. The area is gone when the answer has been taken.
 */
export function withPlaceholders(answers: CoreQuestionAnswers): CoreQuestionAnswers {
  const texts = Object.entries(answers).map(([name, text]) => {
    const draft = answers[`${name}:itemid`];
    return [name, /^\d+$/.test(draft ?? '') ? text.replace(addressesIn(draft), placeholderFor) : text];
  });
  return Object.fromEntries(texts) as CoreQuestionAnswers;
}

/** Sites empty draft areas of some days ago. What the answers had in them lies in those that came with the question now. */
export function withDraftsOf(saved: CoreQuestionAnswers, answers: CoreQuestionAnswers): CoreQuestionAnswers {
  const drafts = Object.keys(answers).filter(
    (name) => name.endsWith(':itemid') || (name.endsWith('_attachments') && !answers[name]),
  );
  return { ...answers, ...Object.fromEntries(drafts.map((name) => [name, saved[name] ?? answers[name]])) };
}

/** Sites have two forms: ".../draftfile.php/5/user/draft/77/name", and the same as an encoded "?file=". */
function addressesIn(draft: string): RegExp {
  const slash = '(?:/|%2F)';
  const folder = ['\\d+', 'user', 'draft', draft].join(slash);
  return new RegExp(`[^"'\\s()<>]*/draftfile\\.php(?:\\?file=)?${slash}${folder}(${slash}[^"'\\s()<>]*)`, 'gi');
}

function placeholderFor(_address: string, path: string): string {
  return `@@PLUGINFILE@@${path.replace(/%2F/gi, '/')}`;
}

/** Numbers of draft areas: those that came with the question hold the files of today. */
const DRAFT_FIELD = /_attachments$|:itemid$/;

/**
 * Gives the fields of a question other answers, in its HTML. Says whether there were any for it.
 *
 * @param answers All that was answered: a box that isn't named is not ticked.
 */
export function fillIn(content: Element, answers: CoreQuestionAnswers): boolean {
  const check = sequenceCheckOf(content);
  const own = check && byQuestion(answers).get(prefixOf(check.name));
  if (!own || own[check.name] !== check.value) {
    // Answers to an older state: the site would refuse them, and what it shows now would be hidden.
    return false;
  }
  const prefix = prefixOf(check.name);
  const drafts = new Map<string, string>();
  for (const field of content.querySelectorAll(`.formulation [name^="${prefix}"]:not([type="submit"])`)) {
    const name = field.getAttribute('name') ?? '';
    if (name === check.name) {
      continue;
    }
    if (!DRAFT_FIELD.test(name)) {
      fillField(field, Object.hasOwn(own, name) ? own[name] : undefined);
    } else if (own[name]) {
      drafts.set(own[name], field.getAttribute('value') ?? '');
    }
  }
  for (const area of content.querySelectorAll(`.formulation textarea[name^="${prefix}"]`)) {
    // Pictures in the text lie in the draft area that the text was written with.
    area.textContent = (area.textContent ?? '').replace(/(\/draft\/)(\d+)(?=\/)/g, (whole, path: string, id: string) =>
      drafts.has(id) ? path + drafts.get(id) : whole,
    );
  }
  return true;
}

// Only attributes survive in HTML, so properties won't do.
function fillField(field: Element, value: string | undefined): void {
  if (field.localName === 'select') {
    field
      .querySelectorAll('option')
      .forEach((option) => option.toggleAttribute('selected', (option.getAttribute('value') ?? '') === value));
  } else if (field.matches('[type="radio"], [type="checkbox"]')) {
    field.toggleAttribute('checked', (field.getAttribute('value') ?? 'on') === value);
  } else if (value !== undefined && field.localName === 'textarea') {
    // The parser drops the first line break of the element.
    field.textContent = `\n${value}`;
  } else if (value !== undefined && !isCompanion(field)) {
    field.setAttribute('value', value);
  }
}

/** The hidden "0" that stands before a box, for when it isn't ticked. */
function isCompanion(field: Element): boolean {
  const name = CSS.escape(field.getAttribute('name') ?? '');
  return (
    field.getAttribute('type') === 'hidden' &&
    !!field.closest('.formulation')?.querySelector(`[type="checkbox"][name="${name}"]`)
  );
}
