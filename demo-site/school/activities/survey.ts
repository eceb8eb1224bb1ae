/*
 * Plans surveys out of three kinds of question: grids with rows, a choice among options, and open
 * questions with neither. `planned` joins a list of questions with the name and intro of its
 * activity and fills in what the surveys have in common.
 */
import type { ActivityPlan } from '../courses.ts';

/** A question with rows below it is a grid: each row is answered by one of its options. */
export interface SurveyQuestionPlan {
  readonly text: string;
  readonly intro?: string;
  /**
   * For a grid the columns that all its rows share, otherwise the answers to choose from. Without
   * options the question is answered in words.
   */
  readonly options?: readonly string[];
  /**
   * Goes with `options`; the grids planned here also set `asks`.
   */
  readonly rows?: readonly string[];
  /** What a grid asks about: what people found, what they would prefer, or both. */
  readonly asks?: 'found' | 'preferred' | 'both';
}

export interface SurveyPlan {
  readonly questions: readonly SurveyQuestionPlan[];
  /** Who has answered it. */
  readonly by?: readonly number[];
}

const OFTEN = ['Almost never', 'Seldom', 'Sometimes', 'Often', 'Almost always'];

/**
 * `activity` is spread last, so a plan can replace `completion` and `doneWhen`. Its type leaves
 * out `type` and `settings`, which stay as set here.
 */
const planned = (settings: SurveyPlan, activity: Omit<ActivityPlan, 'type' | 'settings'>): ActivityPlan => ({
  type: 'survey',
  completion: 2,
  doneWhen: 'submitted',
  settings: { ...settings },
  ...activity,
});

/**
 * The last plan is the one with `by`, so it begins as answered by three people, while the others
 * begin without answers.
 */
export const surveys = (): ActivityPlan[] => [
  planned(
    {
      questions: [
        {
          text: 'On the water',
          intro: 'On this trip ...',
          options: OFTEN,
          rows: ['I learn by doing.', 'I ask when I don’t understand.', 'the others explain things to me.'],
          asks: 'found',
        },
        {
          text: 'Your teachers',
          intro: 'On this trip ...',
          options: OFTEN,
          rows: ['my teacher makes me think.', 'my teacher shows how it is done.'],
          asks: 'both',
        },
        {
          text: 'How long did this survey take?',
          options: ['under a minute', '1 to 2 minutes', '3 to 5 minutes', 'more than 5 minutes'],
        },
        { text: 'Do you want to say anything else?' },
      ],
    },
    { name: 'How you learn best', intro: '<p>There are no wrong answers.</p>' },
  ),
  planned(
    {
      questions: [{ text: 'At what moment were you most engaged as a learner?' }, { text: 'What surprised you most?' }],
    },
    { name: 'Moments of the week', intro: '<p>Two questions, in your own words.</p>' },
  ),
  planned(
    {
      questions: [
        {
          text: 'Attitudes towards learning',
          intro: 'In discussion ...',
          options: ['Strongly disagree', 'Disagree', 'Neither agree nor disagree', 'Agree', 'Strongly agree'],
          rows: ['I like to argue both sides.'],
          asks: 'preferred',
        },
      ],
      by: [3, 6, 7],
    },
    { name: 'Before the summer', intro: '<p>You have done this one.</p>' },
  ),
];
