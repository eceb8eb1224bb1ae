/*
 * Holds the choices of the site as plain data, each made by a helper that adds what they have in
 * common. Opening and closing times are counted in seconds from `now`, so a choice stays open,
 * over or still to come whenever the site starts.
 */
import type { ActivityPlan } from '../courses.ts';

export interface ChoicePlan {
  /** HTML; `by` are those who have chosen it, `places` how many can. */
  readonly options: readonly { readonly text: string; readonly places?: number; readonly by?: readonly number[] }[];
  /**
   * Says when the results may be seen. 'closed' suits the dinghy's name, which was due two days
   * ago.
   */
  readonly results: 'never' | 'answered' | 'closed' | 'always';
  /** Seconds since 1970. */
  readonly opens?: number;
  readonly due?: number;
  /**
   * Only with this may a person stand under more than one option: at the picnic, 6 and 8 do.
   */
  readonly several?: true;
  /** Everybody sees who has chosen what. */
  readonly named?: true;
  /** An answer is given once and for all. */
  readonly final?: true;
  /** How many have chosen an option is said before one chooses. */
  readonly showsPlaces?: true;
  /** The options can be read before the choice opens. */
  readonly previewed?: true;
}

const DAY = 86400;

/**
 * `activity` is spread last, so an entry can replace the shared completion rules, but its type
 * keeps it from replacing `type` or `settings`.
 */
const planned = (settings: ChoicePlan, activity: Omit<ActivityPlan, 'type' | 'settings'>): ActivityPlan => ({
  type: 'choice',
  completion: 2,
  doneWhen: 'submitted',
  settings: { ...settings },
  ...activity,
});

/**
 * The first choice covers every state of `places`: the blue boat has 5 of 6 taken, the red one 2
 * of 6, and the small one is full with 1 of 1.
 */
export const choices = (now: number): ActivityPlan[] => [
  planned(
    {
      options: [
        { text: 'The blue boat', places: 6, by: [6, 7, 8, 9, 10] },
        { text: 'The red boat', places: 6, by: [11, 12] },
        { text: 'The <em>small</em> one', places: 1, by: [13] },
      ],
      results: 'answered',
      due: now + 3 * DAY,
      named: true,
      showsPlaces: true,
    },
    { name: 'Which boat?', intro: '<p>Six places on each, and one in the dinghy.</p>' },
  ),
  planned(
    {
      options: [
        { text: 'Bread &amp; cheese', by: [6, 8, 14] },
        { text: 'Fruit', by: [7, 8] },
        { text: 'Something sweet', by: [6] },
        { text: 'Tea, in a very large flask that somebody carries all the way to the lighthouse and back again' },
      ],
      results: 'always',
      several: true,
      named: true,
    },
    { name: 'What do you bring to the picnic?', intro: '<p>As much as you can carry.</p>' },
  ),
  planned(
    {
      options: [{ text: 'Periwinkle', by: [3, 6, 7, 8, 9] }, { text: 'Stormy', by: [10, 11] }, { text: 'Boaty' }],
      results: 'closed',
      opens: now - 20 * DAY,
      due: now - 2 * DAY,
    },
    { name: 'A name for the dinghy' },
  ),
  planned(
    {
      options: [{ text: 'The long beach' }, { text: 'Seal island' }],
      results: 'always',
      opens: now + 2 * DAY,
      previewed: true,
    },
    { name: 'Where do we land?' },
  ),
  planned(
    {
      options: [{ text: 'Yes' }, { text: 'No' }, { text: 'Only when I read' }],
      results: 'never',
      final: true,
    },
    { name: 'Do you get seasick?', intro: '<p>Only your teachers see this.</p>' },
  ),
];
