/*
 * Plans workshops in which people hand in works and judge those of others, spread over the phases
 * from setup to closed. Each plan combines a form (`dimensions`), the works handed in and the
 * reviews of them. A review finds its work through the author's number, and its answers follow the
 * order of the form's questions. `workshop` turns such settings into an activity and adds the
 * defaults. Two forms are shared by several workshops, so a change to one of them reaches every
 * plan that uses it.
 */
import type { ActivityPlan, SchoolFile } from '../courses.ts';
import { picture, textFile } from '../samples.ts';

/** One question of the form with which people judge each other's work. */
export interface DimensionPlan {
  /** HTML */
  readonly description: string;
  /** What it counts; 1 when not given. */
  readonly weight?: number;
  /** Accumulative: the most points, or words, the lowest first. */
  readonly grade?: number | readonly string[];
  /** Number of errors: the two answers, that of a mistake first. */
  readonly answers?: readonly [string, string];
  /** Rubric: points and what they stand for. */
  readonly levels?: readonly (readonly [points: number, definition: string])[];
}

export interface WorkPlan {
  /**
   * Also the key of the work, since reviews name it by its author; each workshop here has at most
   * one work per person.
   */
  readonly by: number;
  /** Hours before now. */
  readonly ago: number;
  /** Plain text. */
  readonly title: string;
  /**
   * HTML, unlike the title, in which an ampersand can stand bare, as in the second report.
   */
  readonly text?: string;
  /**
   * Should keep to the `files` and `maxFiles` of the workshop: the second report brings two where
   * two are allowed.
   */
  readonly files?: readonly SchoolFile[];
  readonly published?: true;
  /** In percent. */
  readonly over?: number;
  /**
   * HTML for the author. In these plans it appears together with `over`, in the closed workshop.
   */
  readonly feedback?: string;
}

/**
 * One person's judgement of one work. Without `answers` the work is merely assigned, as with
 * reviewer 3 in the first workshop, who still has the works of 6 and 7 to judge.
 */
export interface ReviewPlan {
  /**
   * In these plans the reviewers are authors in the same workshop too, and nobody is given their
   * own work.
   */
  readonly by: number;
  /** The author of the work. */
  readonly of: number;
  /**
   * How much this review counts beside others of the same work. The first workshop gives 2 to
   * reviewer 7 of the work by 3, next to a review by 6 that sets none.
   */
  readonly weight?: number;
  /** By dimension, under the names of the form; nothing yet when not given. */
  readonly answers?: readonly Readonly<Record<string, string>>[];
  /**
   * HTML about the work as a whole, addressed to its author, while `feedbackToReviewer` goes the
   * other way.
   */
  readonly feedback?: string;
  readonly files?: readonly SchoolFile[];
  /** In percent. */
  readonly over?: number;
  readonly feedbackToReviewer?: string;
}

export interface WorkshopSettings {
  /** 10 setup, 20 submission, 30 assessment, 40 grading, 50 closed. */
  readonly phase: number;
  /**
   * Decides which field of a dimension is filled: `grade` for accumulative, `answers` for
   * numerrors, `levels` for rubric. The plans with 'comments' and 'boat' give a description alone.
   * The type doesn't enforce this pairing, so a new plan has to keep to it.
   */
  readonly strategy: 'accumulative' | 'comments' | 'numerrors' | 'rubric' | 'boat';
  /**
   * The order matters, because the `answers` of a review are matched to it by position: the first
   * record belongs to the first question.
   */
  readonly dimensions: readonly DimensionPlan[];
  /** 0 no, 1 allowed, 2 required. */
  readonly text?: 0 | 1 | 2;
  /**
   * Same scale as `text`. The poster workshop sets `text` to 0 and this to 2, so a work there
   * consists of a file alone.
   */
  readonly files?: 0 | 1 | 2;
  readonly maxFiles?: number;
  /**
   * Endings with their dots, separated by commas and without spaces.
   */
  readonly fileTypes?: string;
  /**
   * Whether a reviewer writes about the work as a whole, on the same scale as `text`; 2 in the
   * workshop about one sentence.
   */
  readonly feedback?: 0 | 1 | 2;
  readonly feedbackFiles?: number;
  /** Authors and reviewers don't learn each other's names. */
  readonly anonymous?: true;
  /** The teacher's samples must be judged first: before one's own work, or before that of others. */
  readonly examples?: 'submission' | 'assessment';
  /** Whether everybody has done so. */
  readonly examplesDone?: boolean;
  readonly instructAuthors?: string;
  readonly instructReviewers?: string;
  readonly conclusion?: string;
  /**
   * Absent in early plans: the one in setup has none, nor has the poster workshop, where samples
   * come first.
   */
  readonly works?: readonly WorkPlan[];
  /**
   * Each `of` must be the `by` of one of the `works`, or the review has nothing to judge.
   */
  readonly reviews?: readonly ReviewPlan[];
}

/**
 * `more` is spread last and so wins over the defaults: the first workshop passes `completion: 1`
 * and gets that instead of 2, but keeps `doneWhen`. The return type is inferred, and `as const`
 * keeps 2 and 'submitted' from widening to number and string.
 */
const workshop = (name: string, intro: string, settings: WorkshopSettings, more: Partial<ActivityPlan> = {}) => ({
  type: 'workshop',
  name,
  intro,
  completion: 2 as const,
  doneWhen: 'submitted' as const,
  settings: { ...settings },
  ...more,
});

/**
 * Mixes both kinds of `grade`: up to ten points with double weight, then a list of three words.
 * Reviews answer the second with a number as a string, from '1' to '3' in these plans. Shortening
 * the list or lowering the ten means checking the answers of both workshops that use this form.
 */
const REPORT_FORM: readonly DimensionPlan[] = [
  { description: '<p>Is the method <strong>clear enough</strong> to do it again?</p>', grade: 10, weight: 2 },
  { description: '<p>Does it say what went wrong?</p>', grade: ['Not yet', 'Nearly', 'Yes, honestly'] },
];

/**
 * Points rise within each question but needn't be consecutive: 0, 2 and 4 for the drawings, 0 and
 * 3 for the words, so the best work reaches 4 + 3 = 7.
 */
const KNOT_FORM: readonly DimensionPlan[] = [
  {
    description: '<p>The drawings</p>',
    levels: [
      [0, '<p>I got lost.</p>'],
      [2, '<p>I could follow <em>most</em> of them.</p>'],
      [4, '<p>I tied it at the first try.</p>'],
    ],
  },
  {
    description: '<p>The words</p>',
    levels: [
      [0, '<p>Missing, or they say something else than the drawings.</p>'],
      [3, '<p>Short and right.</p>'],
    ],
  },
];

/**
 * What a plan contains follows its phase. At 10 there is just the form and advice to authors, at
 * 20 at most works, and at 30 works with reviews, most of them unanswered. At 40 a reviewer's
 * grade is replaced through `over: 90`, and at 50 come the conclusion, a published work and a
 * work's grade replaced by 95. Moving a plan to another phase means adapting these fields too. In
 * the anonymous workshop 3 and 11 judge each other.
 */
export const workshops = (): ActivityPlan[] => [
  workshop(
    'Read each other’s reports',
    '<p>You get two reports of others and judge them kindly.</p>',
    {
      phase: 30,
      strategy: 'accumulative',
      dimensions: REPORT_FORM,
      files: 1,
      maxFiles: 2,
      feedback: 1,
      feedbackFiles: 1,
      instructReviewers: '<p>Begin with what is good. Then say <strong>one thing</strong> that would help most.</p>',
      works: [
        { by: 3, ago: 70, title: 'Limpets at low tide', text: '<p>Forty limpets on two square metres.</p>' },
        {
          by: 6,
          ago: 66,
          title: '潮だまりの一日 & a night',
          text: '<p>We counted every hour, and <strong>twice</strong> after the rain.</p>',
          files: [picture('Transect.png', 71), textFile('Counts.csv', 'hour,anemones\n6,12\n7,14\n')],
        },
        { by: 7, ago: 60, title: 'One shoe, two crabs', text: '<p>Nobody lost the shoe. It was there before us.</p>' },
        { by: 8, ago: 58, title: 'Zu spät angefangen', text: '<p>Als wir kamen, war das Wasser schon da.</p>' },
      ],
      reviews: [
        { by: 3, of: 6 },
        { by: 3, of: 7 },
        {
          by: 6,
          of: 3,
          answers: [
            { grade: '8', peercomment: 'How long is the rope?' },
            { grade: '2', peercomment: '' },
          ],
          feedback: '<p>I would have liked to be there.</p>',
        },
        { by: 7, of: 3, weight: 2 },
        { by: 7, of: 8 },
        { by: 8, of: 6 },
      ],
    },
    { groupMode: 1, completion: 1 },
  ),
  workshop(
    'A story from the boat',
    '<p>Half a page. It may be true.</p>',
    {
      phase: 20,
      strategy: 'rubric',
      dimensions: KNOT_FORM,
      text: 2,
      files: 1,
      maxFiles: 2,
      fileTypes: '.png,.jpg,.svg,.txt',
      feedback: 1,
      instructAuthors: '<p>Who is on board, and <strong>what do they want</strong>?</p>',
      works: [
        { by: 6, ago: 20, title: 'The gull that stayed', text: '<p>It came with the fish and kept the watch.</p>' },
        { by: 9, ago: 4, title: 'Niebla', text: '<p>No veíamos ni la proa.</p>' },
      ],
    },
    { groupMode: 1 },
  ),
  workshop('Teach us a knot', '<p>Drawings and a few words. No films.</p>', {
    phase: 30,
    strategy: 'rubric',
    dimensions: KNOT_FORM,
    feedback: 1,
    works: [
      { by: 3, ago: 50, title: 'Bowline', text: '<p>The rabbit comes out of its hole.</p>' },
      { by: 10, ago: 48, title: 'Nœud de chaise', text: '<p>Le lapin sort de son terrier.</p>' },
    ],
    reviews: [{ by: 3, of: 10 }],
  }),
  workshop('The sea in one sentence', '<p>Nobody knows who wrote which.</p>', {
    phase: 30,
    strategy: 'comments',
    dimensions: [
      { description: '<p>What did you see when you read it?</p>' },
      { description: '<p>Which word would you change?</p>' },
    ],
    feedback: 2,
    anonymous: true,
    works: [
      { by: 3, ago: 50, title: 'Grey', text: '<p>It breathes and I listen.</p>' },
      { by: 11, ago: 48, title: 'Salt', text: '<p>Everything I own tastes of it now.</p>' },
    ],
    reviews: [
      { by: 3, of: 11 },
      { by: 11, of: 3 },
    ],
  }),
  workshop('Check a species list', '<p>Two eyes see more than one.</p>', {
    phase: 30,
    strategy: 'numerrors',
    dimensions: [
      { description: '<p>All names are in Latin too.</p>', answers: ['<p>Some are missing</p>', '<p>Yes</p>'] },
      { description: '<p>Nothing is counted twice.</p>', answers: ['<p>I found one</p>', '<p>Nothing</p>'] },
    ],
    works: [
      { by: 3, ago: 50, title: 'North side', text: '<ul><li>Patella vulgata</li><li>Limpet</li></ul>' },
      { by: 12, ago: 48, title: 'South side', text: '<ul><li>Actinia equina</li></ul>' },
    ],
    reviews: [{ by: 3, of: 12 }],
  }),
  workshop('Captain’s choice', '<p>Which boat would you take there?</p>', {
    phase: 30,
    strategy: 'boat',
    dimensions: [{ description: '<p>The boat for this trip</p>' }],
    works: [
      { by: 3, ago: 50, title: 'To the lighthouse', text: '<p>Two hours with the tide.</p>' },
      { by: 13, ago: 48, title: 'L’île aux oiseaux', text: '<p>Le matin, sans vent.</p>' },
    ],
    reviews: [{ by: 3, of: 13 }],
  }),
  workshop(
    'Photographs of one wave',
    '<p>One wave, one picture, a few words.</p>',
    {
      phase: 40,
      strategy: 'accumulative',
      dimensions: REPORT_FORM,
      files: 1,
      feedback: 1,
      works: [
        { by: 3, ago: 300, title: 'The third one', text: '<p>I waited for it.</p>', files: [picture('Wave.png', 72)] },
        { by: 6, ago: 290, title: '白い波', text: '<p>風の日でした。</p>', files: [picture('White.png', 73)] },
        { by: 7, ago: 280, title: 'Too late', text: '<p>One sees where it was.</p>' },
      ],
      reviews: [
        {
          by: 3,
          of: 6,
          answers: [
            { grade: '9', peercomment: 'One hears it.' },
            { grade: '3', peercomment: '' },
          ],
          feedback: '<p>I would hang it up.</p>',
        },
        {
          by: 7,
          of: 6,
          answers: [
            { grade: '4', peercomment: 'Too white.' },
            { grade: '1', peercomment: '' },
          ],
        },
        {
          by: 6,
          of: 3,
          answers: [
            { grade: '7', peercomment: '' },
            { grade: '2', peercomment: 'Which day was it?' },
          ],
          over: 90,
          feedbackToReviewer: '<p>Fair and short.</p>',
        },
        { by: 6, of: 7 },
      ],
    },
    { groupMode: 2 },
  ),
  workshop('Letters home', '<p>What would you tell them?</p>', {
    phase: 50,
    strategy: 'comments',
    dimensions: [{ description: '<p>What would they answer?</p>' }],
    feedback: 1,
    conclusion: '<p>Thank you. <strong>Now send them.</strong></p>',
    works: [
      {
        by: 3,
        ago: 900,
        title: 'Dear Grandma',
        text: '<p>I can swim to the buoy and back.</p>',
        over: 95,
        feedback: '<p>She will read it more than once.</p>',
      },
      { by: 6, ago: 890, title: 'お母さんへ', text: '<p>ご飯はおいしいです。</p>', published: true },
      { by: 9, ago: 880, title: 'A mi hermano', text: '<p>No toques mis cosas.</p>' },
    ],
    reviews: [
      { by: 3, of: 6, answers: [{ peercomment: 'Eat more!' }], feedback: '<p>Short and warm.</p>' },
      {
        by: 6,
        of: 3,
        answers: [{ peercomment: 'Take care of the currents.' }],
        feedbackToReviewer: '<p>Say a little more next time.</p>',
      },
      { by: 9, of: 3, answers: [{ peercomment: 'When do you come home?' }] },
    ],
  }),
  workshop('Plans for next summer', '<p>What shall the others do better than we did?</p>', {
    phase: 10,
    strategy: 'comments',
    dimensions: [{ description: '<p>Would you come along?</p>' }],
    instructAuthors: '<p>Dream first, count later.</p>',
  }),
  workshop('A poster for the harbour', '<p>First look at three posters of last year.</p>', {
    phase: 20,
    strategy: 'comments',
    dimensions: [{ description: '<p>Where do your eyes go first?</p>' }],
    text: 0,
    files: 2,
    maxFiles: 1,
    examples: 'submission',
    examplesDone: false,
  }),
];
