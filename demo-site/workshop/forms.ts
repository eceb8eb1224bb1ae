/*
 * Writes the assessment form of a workshop as flat name and value pairs, reads it back and works
 * out the grade. Field names end in the dimension's index, and ids are computed from the workshop,
 * the index and the level instead of being stored. `formFields` and `readAnswers` therefore have
 * to agree on both, and `gradeOfAnswers` finds a chosen level by the same computation.
 */
import type { Pair } from './state.ts';
import type { DimensionPlan, WorkshopSettings } from '../school/activities/workshop.ts';

// The form with which a work is judged, in the names that the site and its callers use.

/** What somebody has answered, by dimension. */
export type Answers = readonly Readonly<Record<string, string>>[];

/**
 * `needed` is the field without which a dimension counts as unanswered; those in `other` may be
 * empty.
 */
const ANSWERS: Readonly<Record<WorkshopSettings['strategy'], { needed: string; other: readonly string[] }>> = {
  accumulative: { needed: 'grade', other: ['peercomment'] },
  comments: { needed: 'peercomment', other: [] },
  numerrors: { needed: 'grade', other: ['peercomment'] },
  rubric: { needed: 'chosenlevelid', other: [] },
  boat: { needed: 'boat', other: [] },
};

/**
 * Workshop 7 with index 2 gives 72, and its level 1 gives 721. Indexes and levels must stay below
 * ten: index 10 of workshop 7 would be 80, the same as index 0 of workshop 8.
 */
export const dimensionId = (workshop: number, index: number) => workshop * 10 + index;
const levelId = (workshop: number, index: number, level: number) => workshop * 100 + index * 10 + level;

export function formFields(
  { strategy, dimensions }: WorkshopSettings,
  workshop: number,
  show: (html: string) => string,
): Pair[] {
  return dimensions.flatMap((dimension, index) => {
    const own: Record<string, string> = {
      dimensionid: String(dimensionId(workshop, index)),
      description: show(dimension.description),
    };
    // A number is the highest grade. A dimension judged with words has none and sends -7;
    // `formScales` gives its words.
    if (strategy === 'accumulative') own.grade = String(typeof dimension.grade === 'number' ? dimension.grade : -7);
    // This strategy needs two answers in the plan: the first goes to `grade0`, the second to
    // `grade1`.
    if (strategy === 'numerrors') [own.grade0, own.grade1] = dimension.answers!.map(show);
    // Levels need two indexes in their names, one for the dimension and one for the level. The
    // points of a level aren't sent.
    const levels = (dimension.levels ?? []).flatMap(([, definition], level) => [
      { name: `levelid__idx_${index}__idy_${level}`, value: String(levelId(workshop, index, level)) },
      { name: `definition__idx_${index}__idy_${level}`, value: show(definition) },
    ]);
    // Only the dimension's own fields still lack the index; the names of the levels have theirs
    // already.
    return [...Object.entries(own).map(([name, value]) => ({ name: `${name}__idx_${index}`, value })), ...levels];
  });
}

/** The words of those that are judged with words. */
export function formScales({ dimensions }: WorkshopSettings, workshop: number) {
  return dimensions.map(({ grade }, index) => ({
    id: dimensionId(workshop, index),
    ...(typeof grade === 'object' && { scale: grade.join(',') }),
  }));
}

export function currentAnswers(answers: Answers, reviewId: number): Pair[] {
  // The id of a grade comes from the review: review 4 with index 1 gives 41. `readAnswers` expects
  // the same number back.
  return answers.flatMap((answer, index) =>
    Object.entries({ gradeid: String(reviewId * 10 + index), ...answer }).map(([name, value]) => ({
      name: `${name}__idx_${index}`,
      value,
    })),
  );
}

interface Refusal {
  readonly name: string;
  readonly message: string;
}

/** What was sent as an assessment, or what is wrong with it. */
export function readAnswers(
  { strategy, dimensions }: WorkshopSettings,
  workshop: number,
  reviewId: number,
  isFirst: boolean,
  data: ReadonlyMap<string, string>,
): { answers: Answers } | { unknown: string[] } | { refusals: Refusal[] } {
  // The strategy decides which fields are allowed at all, so an answer meant for another strategy
  // is reported as unknown.
  const { needed, other } = ANSWERS[strategy];
  const known = new Set([
    'nodims',
    'feedbackauthor',
    'feedbackauthorformat',
    'feedbackauthorattachmentsid',
    'weight',
    ...dimensions.flatMap((_, index) =>
      ['dimensionid', 'gradeid', needed, ...other].map((name) => `${name}__idx_${index}`),
    ),
  ]);
  const unknown = [...data.keys()].filter((name) => !known.has(name));
  // A wrong or absent count joins the unknown fields, as do wrong ids below: the form doesn't fit
  // this workshop, whatever was answered.
  if (data.get('nodims') !== String(dimensions.length)) unknown.push('nodims');
  const refusals: Refusal[] = [];
  const answers = dimensions.map((dimension, index) => {
    const read = (name: string) => data.get(`${name}__idx_${index}`) ?? '';
    if (read('dimensionid') !== String(dimensionId(workshop, index))) unknown.push(`dimensionid__idx_${index}`);
    // Before the first assessment there are no grades to name, so the form must send "0".
    if (read('gradeid') !== (isFirst ? '0' : String(reviewId * 10 + index))) unknown.push(`gradeid__idx_${index}`);
    const value = read(needed);
    if (!isAnswer(strategy, dimension, value, (level) => String(levelId(workshop, index, level)))) {
      refusals.push({ name: `${needed}__idx_${index}`, message: 'You must answer this question' });
    }
    // Keeps the answers without the ids, which can be computed again. An optional field that
    // wasn't sent is kept as an empty text.
    return Object.fromEntries([needed, ...other].map((name) => [name, read(name)]));
  });
  // Unknown fields win over unanswered questions, so refusals are reported only for a form that
  // fits.
  if (unknown.length) return { unknown };
  return refusals.length ? { refusals } : { answers };
}

function isAnswer(
  strategy: WorkshopSettings['strategy'],
  { grade, levels = [] }: DimensionPlan,
  value: string,
  idOf: (level: number) => string,
): boolean {
  // The id has to be one of this dimension's own levels; one from a neighbour is refused.
  if (strategy === 'rubric') return levels.some((_, level) => idOf(level) === value);
  if (strategy === 'numerrors') return value === '-1' || value === '1';
  // For the remaining strategies any text will do, but not blanks alone.
  if (strategy !== 'accumulative') return !!value.trim();
  // Numbers run from 0 to the highest grade, words from 1 to their count: with three words, "1" to
  // "3" are valid.
  const [least, most] = typeof grade === 'number' ? [0, grade] : [1, grade!.length];
  // The pattern comes first because `Number('')` is 0 and would pass as a grade. It also keeps out
  // signs and fractions.
  return /^\d+$/.test(value) && Number(value) >= least && Number(value) <= most;
}

/** What a work is worth by these answers, in percent. */
export function gradeOfAnswers({ strategy, dimensions }: WorkshopSettings, workshop: number, answers: Answers): number {
  // Each dimension gives a share, where 1 is full marks, and a weight, which is 1 if the plan has
  // none.
  const shares = dimensions.map((dimension, index) => {
    const { grade = '', chosenlevelid = '' } = answers[index] ?? {};
    const { weight = 1, levels = [] } = dimension;
    if (strategy === 'numerrors') return [Number(grade === '1'), weight] as const;
    if (strategy === 'rubric') {
      const points = levels.map(([one]) => one);
      const chosen = levels.findIndex((_, level) => String(levelId(workshop, index, level)) === chosenlevelid);
      // With levels worth 0, 2 and 4 points, choosing the second gives 2 / 4 = 0.5. If no level
      // matches, the index is -1 and the share 0.
      return [(points[chosen] ?? 0) / Math.max(...points), weight] as const;
    }
    // Strategies without grades give full marks for each dimension.
    if (strategy !== 'accumulative') return [1, weight] as const;
    const most = dimension.grade!;
    // 8 of 10 gives 0.8. Words count from 1, so the first is worth nothing and the last
    // everything: the third of four gives (3 - 1) / (4 - 1), two thirds.
    const share = typeof most === 'number' ? Number(grade) / most : (Number(grade) - 1) / (most.length - 1);
    return [share, weight] as const;
  });
  const whole = shares.reduce((sum, [, weight]) => sum + weight, 0);
  // A share of 0.8 with weight 1 and one of 0.5 with weight 3 give 100 * 2.3 / 4 = 57.5.
  return (100 * shares.reduce((sum, [share, weight]) => sum + share * weight, 0)) / whole;
}
