/*
 * Holds the assignments of the site as plain data, with the work already handed in and the files
 * given back. Two clocks are used: deadlines are counted in seconds from `now`, while `ago` counts
 * hours back. In the essay on the tides the work is 21 * 24 = 504 hours old and was due 20 days
 * ago, so it came one day early. `satisfies` has the compiler check works and feedback against the
 * types below. An assignment is referred to by its name in `waitsFor`, so a new name has to be
 * changed in both places.
 */
import type { ActivityPlan, SchoolFile } from '../courses.ts';
import { pdfFile, picture, textFile } from '../samples.ts';

/** What somebody, or a team, has handed in before the world began. */
export interface WorkPlan {
  /** Numbers of the people of a team: one of them is enough. */
  readonly by: number;
  /** Hours before now. */
  readonly ago: number;
  /** The first attempt first; the last one is the current one. */
  readonly attempts: readonly {
    /**
     * Drafts occur below only in assignments that set `drafts` to 1. A reopened attempt follows a
     * submitted one and starts out empty, as in the transect that is counted again.
     */
    readonly status: 'draft' | 'submitted' | 'reopened';
    /**
     * HTML, not plain text. It is left out where only files are handed in, as for the drawing, and
     * in a reopened attempt.
     */
    readonly text?: string;
    /**
     * These should respect the assignment's own `submission` settings: there has to be a `file`
     * entry, no more files than `maxfilesubmissions`, and a listed ending if there is a
     * `filetypeslist`. Gull.png fits the drawing, which takes one file ending in .png, .jpg or
     * .txt.
     */
    readonly files?: readonly SchoolFile[];
  }[];
  /**
   * Either true or left out; the type has no room for false.
   */
  readonly locked?: true;
  /**
   * Goes with an assignment that sets `workflow` to 1: the work about the boats stands at
   * 'inmarking' there.
   */
  readonly state?: string;
}

/** The files that a teacher gives back. */
export interface FeedbackPlan {
  /**
   * The number of a person, as in `by` of a work. Both entries below go to person 3, whose essay
   * is among the works of the same assignment.
   */
  readonly to: number;
  /**
   * The two areas keep different files apart: below, the marked copy of the essay lies in
   * 'download' and the extra reading in 'feedback_files'.
   */
  readonly area: 'feedback_files' | 'download';
  /**
   * One file for each entry, so somebody who gets two files needs two entries.
   */
  readonly file: SchoolFile;
}

/**
 * Shared by the logbook, which has drafts, and the promise to the sea, which doesn't set them; a
 * change of wording reaches both.
 */
const STATEMENT =
  '<p>This is <strong>my own work</strong>. I have named everybody who helped me, and every text that I used.</p>';

/**
 * A function rather than a constant, so that each deadline keeps its distance from `now`. The
 * distances make the cases: the logbook is due in 9 hours and cut off after 33, which leaves 24
 * hours for late work. The letter was due 48 hours ago, so the one sent 90 hours ago was in time
 * and the one sent 40 hours ago was 8 hours late. Change `ago` and `due` together, or a case may
 * turn into another. Limits inside `submission` are texts, even numbers: 5 * 1024 * 1024 is passed
 * as '5242880'.
 */
export const assignments = (now: number): ActivityPlan[] => [
  {
    type: 'assign',
    name: 'Report of your survey',
    intro: '<p>Two pages and a table. <strong>Say what you would do better next time.</strong></p>',
    groupMode: 1,
    completion: 2,
    doneWhen: 'submitted',
    files: [{ ...textFile('Table to fill in.csv', 'species,count\nlimpet,\n'), area: 'introattachment', itemId: 0 }],
    settings: {
      due: now + 12 * 86400,
      submission: {
        onlinetext: {},
        file: { maxfilesubmissions: '3', maxsubmissionsizebytes: String(5 * 1024 * 1024) },
        comments: {},
      },
      works: [
        {
          by: 6,
          ago: 30,
          attempts: [
            {
              status: 'submitted',
              text: '<p>潮だまりで<strong>十二種</strong>を数えました。 The anemones close when a cloud passes.</p>',
              files: [picture('Transect.png', 44)],
            },
          ],
        },
        { by: 7, ago: 400, attempts: [{ status: 'submitted', text: '<p>Forty limpets, two crabs, one shoe.</p>' }] },
        { by: 8, ago: 5, attempts: [{ status: 'submitted', text: '<p>Wir haben zu spät angefangen.</p>' }] },
      ] satisfies WorkPlan[],
    },
  },
  {
    type: 'assign',
    name: 'A drawing from nature',
    intro: '<p>Pencil or ink. Judged with words, not with points.</p>',
    waitsFor: 'Report of your survey',
    scale: ['Look again', 'Good', 'Excellent'],
    outcomes: [{ name: 'Observes closely', scale: ['Not yet', 'Mostly', 'Always'] }],
    settings: {
      submission: { file: { maxfilesubmissions: '1', filetypeslist: '.png,.jpg,.txt' } },
      works: [
        { by: 6, ago: 200, attempts: [{ status: 'submitted', files: [picture('Gull.png', 45)] }] },
      ] satisfies WorkPlan[],
    },
  },
  {
    type: 'assign',
    name: 'Pages from your logbook',
    intro: '<p>Three days on the water, in your own words. Nothing is too small to be noted.</p>',
    settings: {
      due: now + 9 * 3600,
      cutoff: now + 33 * 3600,
      drafts: 1,
      statement: STATEMENT,
      submission: { onlinetext: { wordlimitenabled: '1', wordlimit: '300' }, file: { maxfilesubmissions: '2' } },
      works: [
        {
          by: 3,
          ago: 20,
          attempts: [
            {
              status: 'draft',
              text: '<p>Monday. Fog until ten; we heard the <em>seals</em> before we saw them.</p>',
              files: [textFile('Monday.txt', 'Fog. Seals. Tea.\n')],
            },
          ],
        },
        { by: 9, ago: 3, attempts: [{ status: 'draft', text: '<p>Lunes: niebla.</p>' }] },
        { by: 10, ago: 8, attempts: [{ status: 'submitted', text: '<p>Lundi : brume, puis soleil.</p>' }] },
      ] satisfies WorkPlan[],
    },
  },
  {
    type: 'assign',
    name: 'A chart of the bay',
    intro: '<p>Each boat draws one chart. Everybody has to say that it is finished.</p>',
    groupMode: 2,
    settings: {
      due: now + 6 * 86400,
      drafts: 1,
      team: 1,
      teamOnly: 1,
      everybodySubmits: 1,
      submission: { onlinetext: {}, file: { maxfilesubmissions: '5' } },
      works: [
        { by: 7, ago: 26, attempts: [{ status: 'draft', text: '<p>Depths along the northern shore are done.</p>' }] },
      ] satisfies WorkPlan[],
    },
  },
  {
    type: 'assign',
    name: 'Letter to a harbour master',
    intro: '<p>Ask for something that he can give. Your name isn’t shown to those who mark it.</p>',
    settings: {
      due: now - 2 * 86400,
      blind: 1,
      submission: { onlinetext: { wordlimitenabled: '1', wordlimit: '20' } },
      works: [
        { by: 7, ago: 90, attempts: [{ status: 'submitted', text: '<p>Dear Sir, may we moor on Sundays?</p>' }] },
        {
          by: 13,
          ago: 40,
          attempts: [{ status: 'submitted', text: '<p>Monsieur, la lumière du quai est cassée.</p>' }],
        },
      ] satisfies WorkPlan[],
    },
  },
  {
    type: 'assign',
    name: 'Essay on the tides',
    intro: '<p>Why twice a day?</p>',
    settings: {
      due: now - 20 * 86400,
      method: 'rubric',
      submission: { onlinetext: {}, file: { maxfilesubmissions: '1' } },
      feedback: ['comments', 'editpdf', 'file'],
      works: [
        {
          by: 3,
          ago: 21 * 24,
          attempts: [
            {
              status: 'submitted',
              text: '<p>The moon pulls the sea, and the earth turns below it. On the far side the water is left behind.</p>',
              files: [pdfFile('Tides.pdf', 'Why twice a day?', ['The moon pulls the sea.'])],
            },
          ],
        },
      ] satisfies WorkPlan[],
      given: [
        { to: 3, area: 'download', file: pdfFile('Tides, marked.pdf', 'Why twice a day?', ['Well seen! D. W.']) },
        { to: 3, area: 'feedback_files', file: textFile('Further reading.txt', 'Try the almanac in the library.\n') },
      ] satisfies FeedbackPlan[],
    },
  },
  {
    type: 'assign',
    name: 'Your transect, counted again',
    intro: '<p>Count a second time. What changed?</p>',
    settings: {
      reopen: 'manual',
      maxAttempts: 3,
      submission: { onlinetext: {}, file: { maxfilesubmissions: '2' } },
      works: [
        {
          by: 3,
          ago: 12 * 24,
          attempts: [
            {
              status: 'submitted',
              text: '<p>Twelve anemones, nine whelks.</p>',
              files: [textFile('First count.txt', 'anemones 12\nwhelks 9\n')],
            },
            { status: 'reopened' },
          ],
        },
      ] satisfies WorkPlan[],
    },
  },
  {
    type: 'assign',
    name: 'Which boat, and why',
    intro: '<p>Choose the boat for the long trip.</p>',
    settings: {
      workflow: 1,
      submission: { onlinetext: {}, boat: {} },
      feedback: ['comments', 'boat'],
      works: [
        {
          by: 6,
          ago: 50,
          state: 'inmarking',
          attempts: [{ status: 'submitted', text: '<p>Old Molly. She is dry.</p>' }],
        },
      ] satisfies WorkPlan[],
    },
  },
  {
    type: 'assign',
    name: 'A promise to the sea',
    intro: '<p>One sentence is enough.</p>',
    settings: { statement: STATEMENT, submission: { onlinetext: { wordlimitenabled: '1', wordlimit: '20' } } },
  },
  {
    type: 'assign',
    name: 'Thank your crew',
    intro: '<p>A card, a song, a cake.</p>',
    settings: { from: now + 3 * 86400, due: now + 9 * 86400 },
  },
];
