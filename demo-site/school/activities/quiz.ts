import type { ActivityPlan } from '../courses.ts';
import type { QUESTIONS } from '../questions.ts';

type QuestionName = keyof typeof QUESTIONS;

/** What a quiz has in its `settings`. */
export interface QuizPlan {
  /** The names of the questions, page by page. */
  readonly pages?: readonly (readonly QuestionName[])[];
  readonly behaviour?: string;
  /** Seconds. */
  readonly timeLimit?: number;
  /** Seconds after the time is up in which an attempt can still be handed in, but not changed. */
  readonly grace?: number;
  readonly due?: number;
  /** 0: any number. */
  readonly attempts?: number;
  /** 1 highest, 2 average, 3 first, 4 last. */
  readonly method?: number;
  readonly password?: string;
  readonly offline?: true;
  readonly sequential?: true;
  /** Seconds between a change and its saving; 60 when absent. */
  readonly autosave?: number;
  /** A rule of a plugin of the site. */
  readonly rule?: string;
  /** What is seen of finished attempts; everything when absent. */
  readonly review?: { readonly marks: 0 | 1 | 2; readonly feedback: 0 | 1; readonly closed?: true };
  /** From how many percent on, the highest first. */
  readonly feedback?: readonly (readonly [percent: number, html: string])[];
  /** Finished attempts from before the world began: who, and the fields that were right. */
  readonly done?: readonly { readonly by: number; readonly answers: Readonly<Record<string, string>> }[];
}

const FEEDBACK: QuizPlan['feedback'] = [
  [80, '<p>You could steer the boat <strong>yourself</strong>.</p>'],
  [0, '<p>Read the chapter about <em>spring tides</em> again.</p>'],
];

export const quizzes = (now: number): ActivityPlan[] => [
  {
    type: 'quiz',
    name: 'Tides and currents',
    intro: '<p>All kinds of questions. Two attempts.</p>',
    completion: 2,
    doneWhen: 'graded',
    settings: {
      due: now + 6 * 86400,
      attempts: 2,
      pages: [
        ['welcome', 'moon', 'period', 'animals', 'neap'],
        ['height', 'speed', 'words', 'gaps', 'capital'],
        ['table', 'note', 'report', 'log', 'sketch'],
        ['sentence', 'layers', 'map'],
      ],
      feedback: FEEDBACK,
    } satisfies QuizPlan,
  },
  {
    type: 'quiz',
    name: 'Boat licence',
    intro: '<p>Ten minutes, one try. Your teacher tells you the password.</p>',
    settings: {
      password: 'kelp',
      timeLimit: 600,
      attempts: 1,
      sequential: true,
      autosave: 5,
      pages: [['moon'], ['period'], ['note']],
      feedback: FEEDBACK,
    } satisfies QuizPlan,
  },
  {
    type: 'quiz',
    name: 'On the way to the island',
    intro: '<p>For the ferry, where no phone has a signal.</p>',
    settings: {
      offline: true,
      pages: [['moon', 'animals'], ['period', 'note'], ['report']],
      feedback: FEEDBACK,
    } satisfies QuizPlan,
  },
  {
    type: 'quiz',
    name: 'Try until you know it',
    settings: {
      behaviour: 'interactive',
      method: 4,
      pages: [['period', 'animals'], ['gaps']],
      done: [{ by: 3, answers: { '1_answer': '1', '2_choice0': '1', '2_choice1': '0', '2_choice2': '0' } }],
      feedback: FEEDBACK,
    } satisfies QuizPlan,
  },
  {
    type: 'quiz',
    name: 'How sure are you?',
    settings: {
      behaviour: 'immediatecbm',
      pages: [['neap', 'period']],
      review: { marks: 1, feedback: 0, closed: true },
      done: [{ by: 3, answers: { '1_answer': '1', '1_-certainty': '3' } }],
    } satisfies QuizPlan,
  },
  {
    type: 'quiz',
    name: 'The fog horn',
    settings: { behaviour: 'echo', rule: 'quizaccess_whistle', pages: [['tone'], ['moon']] } satisfies QuizPlan,
  },
  {
    type: 'quiz',
    name: 'Against the clock',
    settings: { timeLimit: 60, grace: 300, autosave: 2, pages: [['moon', 'note']] } satisfies QuizPlan,
  },
  { type: 'quiz', name: 'Not written yet', settings: { pages: [] } satisfies QuizPlan },
  {
    type: 'quiz',
    name: 'Night watch',
    intro: '<p>On the buoy, with or without a signal. The password is painted on it.</p>',
    settings: { offline: true, password: 'anchor', pages: [['moon'], ['note']] } satisfies QuizPlan,
  },
  {
    type: 'quiz',
    name: 'At the helm',
    intro: '<p>Everything in it comes from plugins of the site.</p>',
    settings: {
      behaviour: 'boat',
      rule: 'quizaccess_boat',
      offline: true,
      pages: [['steer'], ['moon']],
    } satisfies QuizPlan,
  },
];
