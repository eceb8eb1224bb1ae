/*
 * Builds the plans of the feedback activities, from one with conditions and several pages down to
 * one without any questions. `feedbacks` hands the settings and the general data of each to
 * `planned`, which adds what they have in common and collects the files of the items. Much depends
 * on positions: the answers follow the order of the items, and a file finds its item by its place
 * in the list. Moving an item therefore means looking at the answers too.
 */
import type { ActivityPlan, SchoolFile } from '../courses.ts';
import { picture } from '../samples.ts';

/**
 * One entry of the form. Labels and page breaks are entries like the questions and take up a
 * place, though nobody answers them.
 */
export interface FeedbackItemPlan {
  /** As the site's functions call the type. */
  readonly typ: string;
  /** HTML. */
  readonly name: string;
  /**
   * Conditions refer to an item by this, so it has to be unique among the items that a `when` may
   * name.
   */
  readonly label?: string;
  /**
   * Its form depends on `typ`: choices as `choices` writes them, two numbers with a bar between
   * them for numbers and text, and HTML for a label.
   */
  readonly presentation?: string;
  /**
   * Holds only while the item is shown: 'land' is required, but nobody who answered 'Yes' to
   * 'water' gets to see it.
   */
  readonly required?: true;
  readonly options?: string;
  /** Shown only when the item with this label was answered so: a choice by its words. */
  readonly when?: readonly [label: string, answer: string];
  /**
   * `planned` overwrites `area` and sets `itemId`, so neither has to be given here.
   */
  readonly files?: readonly SchoolFile[];
}

export interface FeedbackPlan {
  /**
   * The order counts for the pages, for `answers` and for the item ids of files.
   */
  readonly items: readonly FeedbackItemPlan[];
  readonly named?: true;
  readonly numbered?: true;
  /** One can answer again and again. */
  readonly repeatable?: true;
  /** Students see the analysis too, once they have answered. */
  readonly published?: true;
  /** Seconds since 1970. */
  readonly opens?: number;
  /**
   * In seconds like `opens`. The ideas for the winter use a day before `now`, so that one is
   * already over.
   */
  readonly due?: number;
  /** HTML that thanks. */
  readonly thanks?: string;
  /** Where the site leads then. */
  readonly nextPage?: string;
  /** What people have answered, in the order of the items that take an answer. */
  readonly answers?: readonly { readonly by: number; readonly values: readonly string[] }[];
}

const DAY = 86400;

/**
 * `choices('r', 'Yes', 'No')` gives 'r>>>>>Yes|No'. Nothing is escaped, so a label must not
 * contain a bar.
 */
const choices = (layout: string, ...labels: string[]): string => `${layout}>>>>>${labels.join('|')}`;
/**
 * One object that stands in the list twice, so it must not be changed in place.
 */
const PAGE_BREAK: FeedbackItemPlan = { typ: 'pagebreak', name: '' };

/**
 * The activity is spread after the defaults and can replace them, but not `settings` or `files`,
 * which come last. Item ids count from 1 and include labels and page breaks: the picture of the
 * first item gets 1, and one at 'seen', the fifth entry, would get 5.
 */
const planned = (settings: FeedbackPlan, activity: Omit<ActivityPlan, 'type' | 'settings'>): ActivityPlan => ({
  type: 'feedback',
  completion: 2,
  doneWhen: 'submitted',
  ...activity,
  settings: { ...settings },
  files: settings.items.flatMap(({ files = [] }, place) =>
    files.map((file) => ({ ...file, area: 'item', itemId: place + 1 })),
  ),
});

/**
 * Ten entries, seven of which take an answer, so each list of answers has seven values, whether or
 * not an item was shown. Choices are counted from 1: person 6 sends '1', '7' and '1|2', which is
 * yes, seven hours, seals and gulls. The '2' for the food is also a place, 'Fine', and not the
 * points written before its hash signs.
 */
const TRIP: readonly FeedbackItemPlan[] = [
  {
    typ: 'label',
    name: '',
    presentation:
      '<p>Think of <strong>last week</strong>.</p><p><img src="@@PLUGINFILE@@/Boat.png" alt="Our boat"></p>',
    files: [picture('Boat.png', 61)],
  },
  {
    typ: 'multichoice',
    name: 'Were you <em>on the water</em>?',
    label: 'water',
    presentation: choices('r', 'Yes', 'No'),
    required: true,
  },
  { typ: 'numeric', name: 'How many hours did you sleep?', label: 'sleep', presentation: '0|12', required: true },
  PAGE_BREAK,
  {
    typ: 'multichoice',
    name: 'What did you see from the boat?',
    label: 'seen',
    presentation: choices('c', 'Seals', 'Gulls', 'Fog &amp; rain'),
    when: ['water', 'Yes'],
  },
  {
    typ: 'textfield',
    name: 'Why did you stay on land?',
    label: 'land',
    presentation: '30|60',
    required: true,
    when: ['water', 'No'],
  },
  PAGE_BREAK,
  {
    typ: 'multichoicerated',
    name: 'How was the food?',
    label: 'food',
    presentation: choices('d', '0####Terrible', '5####Fine', '10####Like at home'),
    options: 'h',
  },
  { typ: 'textarea', name: 'What should we do better?', label: 'better', presentation: '30|5' },
  { typ: 'info', name: 'Answered on', label: 'when', presentation: '1' },
];

/**
 * The answers about the exhibition are computed: person 7 gets 7 % 3 + 1, so '2', 'Things we
 * found', and the people with even numbers add a remark.
 */
export const feedbacks = (now: number): ActivityPlan[] => [
  planned(
    {
      items: TRIP,
      numbered: true,
      thanks: '<p>Thank you! The next trip will be <strong>better</strong>.</p>',
      answers: [
        { by: 6, values: ['1', '7', '1|2', '', '2', 'More tea.', '1750000000'] },
        { by: 7, values: ['2', '9.5', '', 'I get seasick.', '1', '', '1750000100'] },
        { by: 8, values: ['1', '4', '2|3', '', '3', 'Dry socks, and fewer songs at night.', '1750000200'] },
      ],
    },
    { name: 'How was the trip?', intro: '<p>Five questions, without your name.</p>' },
  ),
  planned(
    {
      items: [
        {
          typ: 'multichoice',
          name: 'What do you want to show?',
          label: 'show',
          presentation: choices('r', 'Pictures', 'Things we found', 'A film'),
          required: true,
        },
        { typ: 'textarea', name: 'Tell us more', label: 'more', presentation: '30|5' },
      ],
      named: true,
      published: true,
      nextPage: '{site}/mod/page/view.php?id=2010',
      answers: [6, 7, 8, 9, 10, 11, 12].map((by) => ({
        by,
        values: [String((by % 3) + 1), by % 2 ? '' : 'In colour.'],
      })),
    },
    { name: 'Plan the exhibition', intro: '<p>With your name, so that we can ask back.</p>', groupMode: 1 },
  ),
  planned(
    {
      items: [{ typ: 'textfield', name: 'Your best idea', label: 'idea', presentation: '30|255', required: true }],
      repeatable: true,
      due: now - DAY,
    },
    { name: 'Ideas for the winter' },
  ),
  planned(
    {
      items: [
        { typ: 'textfield', name: 'What do you wish for?', label: 'wish', presentation: '30|255', required: true },
        { typ: 'captcha', name: 'Are you a person?', label: 'person', required: true },
      ],
      repeatable: true,
    },
    { name: 'Wishing well' },
  ),
  planned({ items: [] }, { name: 'Questions to come' }),
];
