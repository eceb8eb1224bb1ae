/*
 * Builds the HTML of questions answered by typing, and grades the answers. Each exported kind
 * names the response fields it uses, draws them from a plan and a showing, tells whether a
 * response is complete and returns a fraction from 0 to 1, or null where nothing can be computed.
 * The one-line kinds share textField. Nothing is kept here between calls: the answer so far and
 * the closed state arrive with the showing.
 */
import type { Kind } from './kind.ts';
import { escaped, markOf, question, select, tag } from './page.ts';
import type { Response, Showing } from './page.ts';
import type { Choice, PlanOf } from './plan.ts';

// Questions that are answered in writing.

const same = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase();

/** The choice that a written answer matches; "*" matches everything. */
export function matching(choices: readonly Choice[], answer: string | undefined): Choice | undefined {
  // A blank answer matches nothing, not even "*". Otherwise the first match wins, so "*" belongs
  // at the end: placed earlier it would hide the choices after it. " Gull " matches "gull".
  return answer?.trim() ? choices.find(({ text }) => text === '*' || same(text, answer)) : undefined;
}

export function textField(showing: Showing, field: string, fraction?: number): string {
  const name = showing.name(field);
  const mark = markOf(showing, fraction) || undefined;
  // The name doubles as the id, because the labels of the questions point to it with their `for`.
  return tag('input', {
    type: 'text',
    name,
    id: name,
    value: showing.response[field] ?? '',
    class: mark,
    readonly: showing.closed,
  });
}

export const shortanswer: Kind<PlanOf<'shortanswer'>> = {
  fields: () => ['answer'],
  html({ text, answers }, showing) {
    const field = textField(showing, 'answer', matching(answers, showing.response.answer)?.fraction ?? 0);
    // A text with a gap gets the field inside the sentence; any other text gets it in a block
    // below.
    if (text.includes('{#1}'))
      return question(
        text.replace('{#1}', `<label class="accesshide" for="${showing.name('answer')}">Answer</label>${field}`),
      );
    const label = `<label for="${showing.name('answer')}">Answer:</label>`;
    return `${question(text)}<div class="ablock">${label} <span class="answer">${field}</span></div>`;
  },
  isComplete: (_, { answer }) => !!answer?.trim(),
  grade: ({ answers }, { answer }) => matching(answers, answer)?.fraction ?? 0,
};

type Calculated = PlanOf<'numerical'>;

export const calculated: Kind<Calculated> = {
  fields: ({ units }) => (units ? ['answer', 'unit'] : ['answer']),
  html(plan, showing) {
    // Marks with the same rule that grades, so what is shown can't drift from the points. A null
    // would become undefined, while a grade of 0 stays 0.
    const field = textField(showing, 'answer', calculated.grade(plan, showing.response) ?? undefined);
    const parts = plan.unitFirst ? [unitsOf(plan, showing), field] : [field, unitsOf(plan, showing)];
    const label = `<label for="${showing.name('answer')}">Answer:</label>`;
    return `${question(plan.text)}<div class="ablock">${label} <span class="answer">${parts.join(' ')}</span></div>`;
  },
  isComplete: ({ units }, { answer, unit }) => !!answer?.trim() && (!units || !!unit),
  grade({ answer, tolerance, units }, response) {
    // A decimal comma is accepted: "3,5" becomes 3.5. An empty answer has to become NaN, since
    // Number('') is 0 and would count as right where 0 is the answer.
    const given = Number((response.answer ?? '').replace(',', '.') || NaN);
    // Written as a negation so that NaN ends here too; a plain `>` would let it through. The
    // limits belong to the range: with answer 10 and tolerance 0.5, 10.5 is right.
    if (!(Math.abs(given - answer) <= tolerance)) return 0;
    // The first unit of the plan is the right one. A right number with another unit, or with none,
    // still earns 0.9.
    return !units || response.unit === units[0] ? 1 : 0.9;
  },
};

function unitsOf({ units, unitAs }: Calculated, showing: Showing): string {
  if (!units) return '';
  if (unitAs !== 'radio') {
    const id = `menu${showing.name('unit')}`;
    // The first option has an empty value, which isComplete takes as no unit chosen.
    const options = [['', 'Choose...'], ...units.map((unit) => [unit, unit])] as [string, string][];
    return `<label class="accesshide" for="${id}">Select one unit</label>${select(showing, 'unit', options, { id })}`;
  }
  const radios = units.map((unit) => {
    // Closed radio buttons are disabled, because `readonly` has no effect on them in HTML.
    const radio = tag('input', {
      type: 'radio',
      name: showing.name('unit'),
      value: unit,
      checked: showing.response.unit === unit,
      disabled: showing.closed,
    });
    return `<label class="unitchoice">${radio} ${unit}</label>`;
  });
  return `<span class="unitchoices">${radios.join('')}</span>`;
}

type Essay = PlanOf<'essay'>;

const takesText = ({ format }: Essay) => format !== 'noinline';
const isPlain = ({ format }: Essay) => format === 'plain' || format === 'monospaced';

export const essay: Kind<Essay> = {
  // These conditions have to agree with the names that html gives its inputs.
  fields: (plan) => [
    ...(takesText(plan) ? ['answer', 'answerformat'] : []),
    ...(plan.format === 'editorfilepicker' ? ['answer:itemid'] : []),
    ...(plan.attachments ? ['attachments'] : []),
  ],
  html(plan, showing) {
    const classes = `qtype_essay_${plan.format} qtype_essay_response`;
    const answer = showing.response.answer ?? '';
    const hidden = (field: string, value: string | number) =>
      tag('input', { type: 'hidden', name: showing.name(field), value });
    let text = '';
    if (takesText(plan) && showing.closed) {
      const shown = isPlain(plan) ? `<textarea readonly>\n${escaped(answer)}</textarea>` : answer;
      text = `<div class="answer"><div class="${classes}">${shown}</div></div>`;
    } else if (takesText(plan)) {
      // HTML drops a line break directly after the opening textarea tag. The extra one is dropped
      // in its place, so an answer that begins with an empty line keeps it.
      const area = `<textarea name="${showing.name('answer')}">\n${escaped(answer)}</textarea>`;
      const format = hidden('answerformat', isPlain(plan) ? 2 : 1);
      const draft = plan.format === 'editorfilepicker' ? hidden('answer:itemid', showing.draft('answer')) : '';
      text = `<div class="answer"><div class="${classes}">${area}${format}${draft}</div></div>`;
    }
    const files = plan.attachments && !showing.closed ? hidden('attachments', showing.draft('attachments')) : '';
    return `${question(plan.text)}<div class="ablock">${text}<div class="attachments">${files}</div></div>`;
  },
  // Where text is taken, attachments alone don't complete the answer; with "noinline" they are all
  // that counts.
  isComplete: (plan, { answer, attachments }) => (takesText(plan) ? !!answer?.trim() : !!attachments),
  // Null, unlike 0, says that there is no computed grade.
  grade: () => null,
};

export const description: Kind<PlanOf<'description'>> = {
  fields: () => [],
  html: ({ text }) => question(text),
  isComplete: () => true,
  grade: () => 0,
};

/** Only on the site's own pages it can be answered. */
export const soundwave: Kind<PlanOf<'soundwave'>> = {
  fields: () => ['answer'],
  html: ({ text }, showing) =>
    `${question(text)}<canvas width="300" height="80"></canvas>${textField(showing, 'answer')}`,
  isComplete: (_, { answer }: Response) => !!answer,
  // Compared as text, so "440.0" earns nothing.
  grade: (_, { answer }) => (answer === '440' ? 1 : 0),
};

/** On the site's own pages a boat turns with the number. */
export const boat: Kind<PlanOf<'boat'>> = {
  fields: () => ['course'],
  html: ({ text }, showing) =>
    `${question(text)}<canvas width="300" height="80"></canvas>${textField(showing, 'course')}`,
  isComplete: (_, { course }: Response) => !!course,
  // The inner Number reads the typed text, so "090" equals 90; the outer one turns true or false
  // into 1 or 0. A missing course becomes NaN, which equals nothing.
  grade: ({ course }, response) => Number(Number(response.course) === course),
};
