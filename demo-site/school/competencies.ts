/**
 * Holds fixed tables of competencies, of ratings and of learning plans, tied together by plain
 * numbers. A learning plan lists competency ids and names its owner in userid; ratingOf takes such
 * a pair and finds the rating, if there is one.
 */
export interface Competency {
  readonly id: number;
  /**
   * Id of the competency above it, 0 at the top: 2 and 3 lie under 1.
   */
  readonly parent: number;
  readonly shortname: string;
  readonly idnumber: string;
  readonly description: string;
  /**
   * Nothing mirrors these links; 2 and 3 each list the other by hand.
   */
  readonly related: readonly number[];
  readonly courses: readonly number[];
}

export const FRAMEWORK = { id: 1, name: 'At home by the sea' };

/**
 * The fields in more are spread last, so they replace the empty lists. Id 3 gives the idnumber
 * "SEA-3".
 */
const competency = (
  id: number,
  parent: number,
  shortname: string,
  description = '',
  more: Partial<Competency> = {},
): Competency => ({ id, parent, shortname, idnumber: `SEA-${id}`, description, related: [], courses: [], ...more });

export const COMPETENCIES: readonly Competency[] = [
  competency(1, 0, 'Observing', '<p>Seeing what is there, not what one expects.</p>', { courses: [20] }),
  competency(2, 1, 'Counting in the field', '<p>With a frame, a line and <strong>patience</strong>.</p>', {
    courses: [2, 20],
    related: [3],
  }),
  competency(3, 1, 'Naming what lives here', '<p>Sixty species, by sight.</p>', { courses: [2], related: [2] }),
  competency(4, 0, 'Working safely', '', { courses: [2, 20] }),
  competency(5, 4, 'Reading the weather', '<p>Clouds, wind and the tide table.</p>', { courses: [20] }),
  competency(6, 4, 'First aid', '', { related: [5] }),
];

export interface Rating {
  readonly name: string;
  readonly proficient: boolean;
  /** 0 none, 1 waiting for a review, 2 in review. */
  readonly review: 0 | 1 | 2;
  readonly note: string;
}

/**
 * Keys are person id, one space, competency id, just as ratingOf builds them: "3 2" is person 3 on
 * competency 2.
 */
const RATINGS = new Map<string, Rating>([
  ['3 2', { name: 'Competent', proficient: true, review: 0, note: 'Counted for three hours, in the rain.' }],
  ['3 3', { name: 'Not yet competent', proficient: false, review: 1, note: '' }],
  ['3 4', { name: 'Competent', proficient: true, review: 0, note: '' }],
  ['6 3', { name: 'Competent', proficient: true, review: 0, note: '' }],
]);

/**
 * Undefined means not rated: person 3 has competency 5 in a plan, but no entry "3 5".
 */
export function ratingOf(personId: number, competencyId: number): Rating | undefined {
  return RATINGS.get(`${personId} ${competencyId}`);
}

export interface LearningPlan {
  readonly id: number;
  readonly name: string;
  readonly description: string;
  readonly userid: number;
  /** From today to its end. */
  readonly days?: number;
  /** 0 draft, 1 active, 2 complete, 3 waiting for review, 4 in review. */
  readonly status: 0 | 1 | 2 | 3 | 4;
  readonly template?: string;
  readonly competencies: readonly number[];
}

/**
 * Negative days lie behind today, so plan 2 ended 100 days ago; plan 3 has no end.
 */
export const PLANS: readonly LearningPlan[] = [
  {
    id: 1,
    name: 'Field assistant',
    description: '<p>All you need to <strong>lead a small group</strong> on the shore.</p>',
    userid: 3,
    days: 60,
    status: 1,
    template: 'Field work, level 1',
    competencies: [2, 3, 4, 5],
  },
  { id: 2, name: 'First year', description: '', userid: 3, days: -100, status: 2, competencies: [1, 2] },
  { id: 3, name: 'Own project', description: '', userid: 3, status: 3, competencies: [6] },
  { id: 4, name: 'Field assistant', description: '', userid: 6, days: 60, status: 0, competencies: [2, 3] },
];
