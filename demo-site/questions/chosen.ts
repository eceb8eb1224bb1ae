/*
 * Draws and grades the questions that are answered by picking from a list. In each kind, `fields`,
 * `html`, `isComplete` and `grade` must agree on the field names, since `AskedQuestion` refuses
 * names that `fields` does not list. They must also agree on how places are counted: multiple
 * choice and blanks in a text send them from 0, whereas matching and gaps send them from 1 and
 * keep 0 or nothing for "not chosen".
 */
import { SiteError } from '../errors.ts';
import { range, share } from './kind.ts';
import type { Kind } from './kind.ts';
import { markOf, question, select, tag } from './page.ts';
import type { Response, Showing } from './page.ts';
import type { Blank, Choice, PlanOf } from './plan.ts';
import { matching, textField } from './written.ts';

// Questions whose answers are there to be chosen.

/** As the site's server reads a number that was sent as text: nothing counts as 0. */
const place = (value: string) => Number.parseInt(value, 10) || 0;

/** What was chosen of one list. -1 takes a choice back. */
function chosenOf<T>(choices: readonly T[], value: string | undefined): T | undefined {
  // Only a missing value or -1 means no choice. An empty text is read as place 0 and picks the
  // first one, and a place past the end gives undefined.
  return value === undefined || value === '-1' ? undefined : choices[place(value)];
}

function isTicked(value: string | undefined): boolean {
  if (value !== undefined && !/^[01]$/.test(value)) {
    // Any other text would count as a tick, "false" too.
    throw new SiteError('invalidparameter', `A box is sent as 1 or 0, not as "${value}"`);
  }
  return value === '1';
}

/**
 * Index 0 gives `a`, index 2 gives `c`.
 */
const letter = (index: number) => `<span class="answernumber">${String.fromCharCode(97 + index)}. </span>`;

const feedbackOf = (showing: Showing, choice: Choice, chosen: boolean) =>
  showing.graded && chosen && choice.feedback ? `<div class="specificfeedback">${choice.feedback}</div>` : '';

type Choices = PlanOf<'multichoice'>;

export const multichoice: Kind<Choices> = {
  // With several answers each box has its own field, `choice0`, `choice1` and so on; otherwise all
  // buttons share `answer`.
  fields: ({ choices, several }) => (several ? range(choices.length).map((index) => `choice${index}`) : ['answer']),
  html(plan, showing) {
    const { choices, several } = plan;
    const { response, closed } = showing;
    const chosen = chosenOf(choices, response.answer);
    const rows = choices.map((choice, index) => {
      const field = several ? `choice${index}` : 'answer';
      // Radio buttons share a name but need separate ids, hence `answer0`, `answer1`, which are
      // never sent as fields.
      const id = showing.name(several ? field : `answer${index}`);
      const checked = several ? isTicked(response[field]) : choice === chosen;
      const box = tag('input', {
        type: several ? 'checkbox' : 'radio',
        name: showing.name(field),
        value: several ? 1 : index,
        id,
        'aria-labelledby': `${id}_label`,
        checked,
        disabled: closed,
      });
      // Browsers send nothing for an empty box, so a hidden 0 says that it was left empty. It
      // stands before the box, so the 1 of a ticked one comes after it.
      const unticked = several && !closed ? tag('input', { type: 'hidden', name: showing.name(field), value: 0 }) : '';
      const label = `<div id="${id}_label">${plan.type === 'truefalse' ? '' : letter(index)}${choice.text}</div>`;
      // Any choice that earns something is marked as right, even if it is worth only a part.
      const mark = checked ? markOf(showing, choice.fraction > 0 ? 1 : 0) : '';
      return `<div class="r${index % 2} ${mark}">${unticked}${box} ${label}${feedbackOf(showing, choice, checked)}</div>`;
    });
    // Sends -1, which `chosenOf` takes as no choice.
    const none = tag('input', { type: 'radio', name: showing.name('answer'), value: -1, checked: !chosen });
    const clear =
      several || closed || plan.type === 'truefalse'
        ? ''
        : `<div class="qtype_multichoice_clearchoice">${none} Clear my choice</div>`;
    const prompt = `<div class="prompt">${several ? 'Select one or more:' : 'Select one:'}</div>`;
    return `${question(plan.text)}<div class="ablock">${prompt}<div class="answer">${rows.join('')}</div>${clear}</div>`;
  },
  // One tick is enough, as the number of right choices is not given away.
  isComplete: ({ choices, several }, response) =>
    several ? choices.some((_, index) => isTicked(response[`choice${index}`])) : !!chosenOf(choices, response.answer),
  grade({ choices, several }, response) {
    if (!several) return chosenOf(choices, response.answer)?.fraction ?? 0;
    const sum = choices.reduce(
      (total, { fraction }, index) => total + (isTicked(response[`choice${index}`]) ? fraction : 0),
      0,
    );
    // Wrong ticks may carry negative fractions, but the sum stops at 0. Rounding to thousandths
    // lets three choices of 0.3333 reach 1 instead of 0.9999, and `finish` calls an answer right
    // only from 1 on.
    return Math.max(0, Math.min(1, Math.round(sum * 1000) / 1000));
  },
};

type Match = PlanOf<'match'>;

/**
 * The numbers sent are places in this list, which is built anew for drawing and for grading.
 * Sorting gives both the same order, and the set leaves one entry for an answer that several pairs
 * share.
 */
const answersOf = ({ pairs, others = [] }: Match) =>
  [...new Set([...pairs.map(([, answer]) => answer), ...others])].sort();

export const match: Kind<Match> = {
  fields: ({ pairs }) => range(pairs.length).map((index) => `sub${index}`),
  html(plan, showing) {
    const answers = answersOf(plan);
    const options = [['0', 'Choose...'], ...answers.map((answer, index) => [`${index + 1}`, answer])] as [
      string,
      string,
    ][];
    const rows = plan.pairs.map(([stem, answer], index) => {
      const field = `sub${index}`;
      const id = `menu${showing.name(field)}`;
      const label = `<label class="accesshide" for="${id}">Answer ${index + 1}</label>`;
      // Option 1 is the first answer. With nothing chosen the index is -1, which finds undefined
      // and so matches no answer.
      const right = answers[place(showing.response[field] ?? '') - 1] === answer;
      const control = `${label}${select(showing, field, options, { id })}`;
      return `<tr class="r${index % 2}"><td class="text">${stem}</td><td class="control ${markOf(showing, right ? 1 : 0)}">${control}</td></tr>`;
    });
    return `${question(plan.text)}<div class="ablock"><table class="answer"><tbody>${rows.join('')}</tbody></table></div>`;
  },
  // Every row needs a choice; `Choose...` has the value 0 and does not count.
  isComplete: ({ pairs }, response) => pairs.every((_, index) => place(response[`sub${index}`] ?? '') > 0),
  grade(plan, response) {
    const answers = answersOf(plan);
    return share(
      plan.pairs.map(([, answer], index) => Number(answers[place(response[`sub${index}`] ?? '') - 1] === answer)),
    );
  },
};

type Gaps = PlanOf<'gapselect'> | PlanOf<'ddwtos'>;

/** For each gap of a text, the place of the right item. */
const gapsOf = ({ text }: Gaps) => Array.from(text.matchAll(/\[\[(\d+)\]\]/g), ([, item]) => Number(item) - 1);

/** Choices count from 1 in each group. */
export function inGroup<Item extends { readonly group: number }>(items: readonly Item[], group: number): Item[] {
  // Keeps the order and the same objects, which the callers compare by identity. If the groups are
  // 1, 2, 1, the third item is number 2 of group 1.
  return items.filter((item) => item.group === group);
}

export const gapselect: Kind<PlanOf<'gapselect'>> = {
  // Fields are numbered by the position of the gap, not by the item in it, so one item can be
  // right for two gaps.
  fields: (plan) => gapsOf(plan).map((_, index) => `p${index + 1}`),
  html(plan, showing) {
    // `replace` goes from left to right, so this count gives the same numbers as `gapsOf`.
    let count = 0;
    const text = plan.text.replace(/\[\[(\d+)\]\]/g, (_, item) => {
      const field = `p${++count}`;
      // The number in the text counts over all items, while the options count within the group of
      // the right one.
      const right = plan.items[Number(item) - 1];
      const choices = inGroup(plan.items, right.group);
      const name = showing.name(field);
      const options = [['', '&nbsp;'], ...choices.map((choice, index) => [`${index + 1}`, choice.text])] as [
        string,
        string,
      ][];
      const mark = markOf(showing, Number(choices[place(showing.response[field] ?? '') - 1] === right));
      const label = `<label class="accesshide" for="${name}">Blank ${count}</label>`;
      const control = select(showing, field, options, { id: name, class: `place${count} ${mark}` });
      return `<span class="control group${right.group}">${label}${control}</span>`;
    });
    return question(text);
  },
  isComplete: (plan, response) => gapsOf(plan).every((_, index) => !!response[`p${index + 1}`]),
  grade: gradeGaps,
};

/**
 * Takes the sent number as a place within the group of the right item. With groups 1, 2, 1, a gap
 * `[[3]]` is right when 2 is sent. Identity is compared, so another item with the same text does
 * not count.
 */
export function gradeGaps(plan: Gaps, response: Response): number {
  return share(
    gapsOf(plan).map((item, index) => {
      const right = plan.items[item];
      return Number(inGroup(plan.items, right.group)[place(response[`p${index + 1}`] ?? '') - 1] === right);
    }),
  );
}

export { gapsOf };

type Cloze = PlanOf<'multianswer'>;

function fractionOf({ as, choices }: Blank, field: string, response: Response): number {
  if (as === 'text') return matching(choices, response[field])?.fraction ?? 0;
  // The check for an empty value is needed because `chosenOf` would read it as place 0 and credit
  // the first choice.
  if (as !== 'checkbox') return response[field] ? (chosenOf(choices, response[field])?.fraction ?? 0) : 0;
  const ticked = choices.map(({ fraction }, index) => (isTicked(response[choiceField(field, index)]) ? fraction : 0));
  // Keeps the sum of the ticked boxes between 0 and 1, whatever wrong ones take off.
  return Math.max(
    0,
    Math.min(
      1,
      ticked.reduce((sum, fraction) => sum + fraction, 0),
    ),
  );
}

/**
 * Field `sub2_answer` and index 1 give `sub2_choice1`.
 */
const choiceField = (field: string, index: number) => field.replace(/answer$/, `choice${index}`);
const fieldsOf = ({ as, choices }: Blank, field: string) =>
  as === 'checkbox' ? range(choices.length).map((index) => choiceField(field, index)) : [field];

export const multianswer: Kind<Cloze> = {
  fields: ({ blanks }) => blanks.flatMap((blank, index) => fieldsOf(blank, `sub${index + 1}_answer`)),
  html({ text, blanks }, showing) {
    // `{#2}` in the text is replaced by the second blank, whose fields begin with `sub2_`.
    return question(
      text.replace(/\{#(\d+)\}/g, (_, number) => blankHtml(blanks[Number(number) - 1], Number(number), showing)),
    );
  },
  // A blank of boxes is answered once one is ticked. The text `0`, which stands for the first
  // choice of a list, counts as filled because only the empty string is falsy.
  isComplete: ({ blanks }, response) =>
    blanks.every((blank, index) => fieldsOf(blank, `sub${index + 1}_answer`).some((field) => !!response[field])),
  grade: ({ blanks }, response) =>
    share(blanks.map((blank, index) => fractionOf(blank, `sub${index + 1}_answer`, response))),
};

function blankHtml(blank: Blank, number: number, showing: Showing): string {
  const field = `sub${number}_answer`;
  const name = showing.name(field);
  const fraction = fractionOf(blank, field, showing.response);
  const comment = showing.graded
    ? `<span class="feedbackspan accesshide">${fraction === 1 ? 'Correct' : 'Not quite. Look at the table again.'}</span>`
    : '';
  const label = `<label class="accesshide" for="${name}">Answer ${number}</label>`;
  if (blank.as === 'text')
    return `<span class="subquestion">${label}${textField(showing, field, fraction)}${comment}</span>`;
  if (blank.as === 'select') {
    // Places start at 0 here, so the entry for no choice has an empty value instead of 0.
    const options = [['', ''], ...blank.choices.map(({ text }, index) => [`${index}`, text])] as [string, string][];
    const control = select(showing, field, options, { id: name, class: markOf(showing, fraction) });
    return `<span class="subquestion">${label}${control}${comment}</span>`;
  }
  const rows = blank.choices.map(({ text }, index) => {
    const several = blank.as === 'checkbox';
    const own = several ? choiceField(field, index) : field;
    // The index keeps the ids of radio buttons apart, which all have the same name.
    const id = `${showing.name(own)}_${index}`;
    const value = several ? '1' : String(index);
    const checked = showing.response[own] === value;
    const box = tag('input', { type: blank.as, name: showing.name(own), value, id, checked, disabled: showing.closed });
    // A chosen row is marked by the result of the whole blank, not by its own fraction.
    return `<div class="r${index % 2} ${checked ? markOf(showing, fraction) : ''}">${box} <label for="${id}">${text}</label></div>`;
  });
  return `<div class="answer">${rows.join('')}</div>${comment}`;
}
