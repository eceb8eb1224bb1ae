/*
 * Describes lessons as lists of pages whose answers say where to go next, and plans a set of them
 * with different rules. Pages are linked by title: a `jump` names one, and the finished retakes in
 * `done` are keyed by them. Lessons refer to each other by name in the same way, through `after`
 * and `nextActivity`. The small helpers `button`, `bird` and `slide` write pages that follow one
 * pattern, and several lessons share the same page lists, so a change to such a list reaches all
 * that use it.
 */
import type { ActivityPlan } from '../courses.ts';
import { picture, song } from '../samples.ts';

/** Where an answer or a button leads: the title of a page, or one of these. "draw": an unseen question of the cluster. */
export type Jump = 'this' | 'next' | 'end' | 'draw' | (string & {});

/**
 * One choice, button or pattern of a page, with what follows from it. The kind of the page decides
 * how `answer` is read.
 */
export interface LessonAnswer {
  /** HTML; of short answers and numbers a pattern. */
  readonly answer: string;
  /**
   * HTML that is said to whoever gives this answer. In a `matching` page it is the right half of a
   * pair instead.
   */
  readonly response?: string;
  /**
   * Any string is accepted, so the compiler doesn't notice a misspelt title. After renaming a
   * page, look for its old title in the jumps and in `done`.
   */
  readonly jump: Jump;
  /**
   * Wrong answers in the fog leave it out, while the lights and the birds write an explicit 0.
   */
  readonly score?: number;
}

/**
 * The place in the list matters as well as the title: 'next' goes by it, and the pages of a
 * cluster are those between its `cluster` and its `clusterend`.
 */
export interface LessonPagePlan {
  /**
   * A `short` answer uses asterisks as wildcards, a `pattern` is a regular expression, and a
   * `number` can be a range such as '200:280'. In `matching` the first two answers carry what is
   * said and the jumps for right and wrong, and the pairs follow. An `essay` has one answer for
   * its jump and score. The answers of `content` are buttons, and `branchend`, `cluster` and
   * `clusterend` have one that gives just a jump.
   */
  readonly kind:
    | 'short'
    | 'pattern'
    | 'number'
    | 'truefalse'
    | 'choice'
    | 'choices'
    | 'matching'
    | 'essay'
    | 'content'
    | 'branchend'
    | 'cluster'
    | 'clusterend';
  /**
   * Also the key of the page, so it has to be unique in its lesson and must not be one of the four
   * words that `Jump` reserves.
   */
  readonly title: string;
  /**
   * HTML. The picture of the fog is named here by its file name, so it must match a file of the
   * activity in the area `page_contents`.
   */
  readonly contents: string;
  /**
   * The order is part of the data, since `done` refers to answers by place.
   */
  readonly answers: readonly LessonAnswer[];
  /**
   * Set on the three pages of the fog that only steer: the start and end of the cluster and the
   * end of the branch. None of them has an answer in `done`.
   */
  readonly unlisted?: true;
}

/** What a lesson has in its `settings`. */
export interface LessonPlan {
  /**
   * May be an empty list, as in the lesson that is not written yet.
   */
  readonly pages?: readonly LessonPagePlan[];
  readonly password?: string;
  /** Seconds. */
  readonly timeLimit?: number;
  /**
   * Left out for 'Lights at night', whose intro promises one try.
   */
  readonly retake?: true;
  readonly progress?: true;
  readonly menu?: true;
  /** Sites differ in what they call displayed: some say of questions that they aren't. */
  readonly hidesQuestions?: true;
  /** In seconds since 1970. */
  readonly opens?: number;
  readonly closes?: number;
  /**
   * The harbour walk uses 640 by 480. Its pages are made by `slide` and have one button each.
   */
  readonly slideshow?: { readonly width: number; readonly height: number };
  readonly offline?: true;
  /** Answers have scores. */
  readonly scores?: true;
  readonly runningScore?: true;
  readonly practice?: true;
  readonly review?: true;
  /** A wrong answer brings the question back. */
  readonly again?: true;
  readonly defaultFeedback?: true;
  /** Tries for each question. */
  readonly tries?: number;
  readonly fewestQuestions?: number;
  /**
   * The birds set 4 here and have five pages, so with `afterRight` at 1 a retake leaves one of
   * them out.
   */
  readonly mostPages?: number;
  /** After a right answer: 1 an unseen page, 2 an unanswered one. */
  readonly afterRight?: 1 | 2;
  /** Another lesson that must be finished first. */
  readonly after?: string;
  /** Where the end leads: the name of an activity of the course. */
  readonly nextActivity?: string;
  /** Finished retakes from before the world began: who, and what they sent from each page. */
  readonly done?: readonly {
    /**
     * The number of the person. The two retakes take different ways: 6 listens first and goes
     * through 'Sounds in the fog', while 7 rows on and has no answer for that page.
     */
    readonly by: number;
    readonly minutes: number;
    /** By the title of the page; the answers by their place, from 0 on. */
    readonly answers: Readonly<Record<string, string | number | readonly (string | number)[]>>;
  }[];
}

/**
 * An answer without response or score. The pages that only steer use it too, for the sake of its
 * jump.
 */
const button = (answer: string, jump: Jump): LessonAnswer => ({ answer, jump });

/**
 * A route with a cluster and a loop. The three questions from 'A round head' to 'Eight of them'
 * are drawn: a right answer to the first two draws again, while the third leads out to 'Back to
 * the oars'. From there, 'Towards the bell' and 'Drift' both reach 'The bell', because it is the
 * next page; its end leads back to the oars, and only 'Into the quiet water' goes on to 'Signals'.
 * Among the short answers the lone asterisk matches anything, so it has to stay behind the seal
 * and the otter.
 */
const FOG: readonly LessonPagePlan[] = [
  {
    kind: 'content',
    title: 'The fog comes in',
    contents:
      '<p>Ten minutes ago you saw the lighthouse. Now you see the end of your boat, and not much more.</p><p><img src="@@PLUGINFILE@@/fog.png" alt="Grey water under a grey sky" width="320"></p>',
    answers: [button('Stop and listen', 'Sounds in the fog'), button('Row on', 'Which way is north?')],
  },
  {
    kind: 'truefalse',
    title: 'Sounds in the fog',
    contents: '<p>In fog, a horn always sounds from where it really is.</p>',
    answers: [
      {
        answer: 'True',
        response: '<p>Fog bends sound. <em>Never</em> trust a single horn.</p>',
        jump: 'this',
      },
      { answer: 'False', response: '<p>Right: wait for the second one.</p>', jump: 'next', score: 1 },
    ],
  },
  {
    kind: 'choice',
    title: 'Which way is north?',
    contents: '<p>Your phone is wet. What still shows you north?</p>',
    answers: [
      { answer: '<p>The compass in the <strong>lid of the box</strong></p>', jump: 'next', score: 2 },
      { answer: '<p>The moss on the harbour wall</p>', response: '<p>You would have to see it.</p>', jump: 'this' },
      { answer: '<p>The wind</p>', response: '<p>It turns with the fog.</p>', jump: 'The fog comes in' },
    ],
  },
  {
    kind: 'choices',
    title: 'What to put on',
    contents: '<p>You will be out here for a while. What do you put on? Choose all that help.</p>',
    answers: [
      { answer: 'A life jacket', response: '<p>That is the spirit.</p>', jump: 'next', score: 2 },
      { answer: 'A dry hat', jump: 'next', score: 1 },
      { answer: 'Sunglasses', response: '<p>In this?</p>', jump: 'this' },
      { answer: 'Heavy boots', response: '<p>Not in a boat!</p>', jump: 'this' },
    ],
  },
  {
    kind: 'cluster',
    title: 'Something moves',
    contents: '<p>One of three animals.</p>',
    answers: [button('', 'draw')],
    unlisted: true,
  },
  {
    kind: 'short',
    title: 'A round head',
    contents: '<p>A round head with whiskers looks at you and goes under again. Who is it?</p>',
    answers: [
      { answer: '*seal*', response: '<p>It was as curious as you are.</p>', jump: 'draw', score: 2 },
      { answer: '*otter*', response: '<p>Otters have no such necks.</p>', jump: 'this' },
      { answer: '*', jump: 'this' },
    ],
  },
  {
    kind: 'pattern',
    title: 'Black and white',
    contents: '<p>Black above, white below, with a beak like a clown. Write its name.</p>',
    answers: [{ answer: '(a |atlantic )?puffins?', response: '<p>Fish in its beak, too.</p>', jump: 'draw', score: 2 }],
  },
  {
    kind: 'number',
    title: 'Eight of them',
    contents: '<p>Eight arms hold on to your oar. How many suckers may one arm have?</p>',
    answers: [
      { answer: '200:280', response: '<p>And each one tastes.</p>', jump: 'Back to the oars', score: 2 },
      { answer: '8', response: '<p>Those were the arms.</p>', jump: 'this' },
    ],
  },
  {
    kind: 'clusterend',
    title: 'It is gone',
    contents: '',
    answers: [button('', 'next')],
    unlisted: true,
  },
  {
    kind: 'content',
    title: 'Back to the oars',
    contents: '<p>There is a bell to the left, and quiet water to the right.</p>',
    answers: [
      button('Towards the bell', 'The bell'),
      button('Into the quiet water', 'Signals'),
      button('Drift', 'next'),
    ],
  },
  {
    kind: 'content',
    title: 'The bell',
    contents: '<p>It is a buoy. Somebody has painted a number on it: <strong>7</strong>.</p>',
    answers: [button('Look at the chart', 'next')],
  },
  {
    kind: 'branchend',
    title: 'Away from the bell',
    contents: '',
    answers: [button('', 'Back to the oars')],
    unlisted: true,
  },
  {
    kind: 'matching',
    title: 'Signals',
    contents: '<p>Who makes which signal in fog?</p>',
    answers: [
      { answer: '<p>Now they will hear you.</p>', jump: 'next', score: 3 },
      { answer: '<p>Somebody will get a fright.</p>', jump: 'this' },
      { answer: 'A ship under way', response: 'One long blast', jump: 'this' },
      { answer: 'A ship at anchor', response: 'A bell, every minute', jump: 'this' },
      { answer: 'You', response: 'Whatever makes a noise', jump: 'this' },
    ],
  },
  {
    kind: 'essay',
    title: 'Log book',
    contents: '<p>The fog is gone, the harbour is near. What will you do <em>before</em> the next trip?</p>',
    answers: [{ answer: '', jump: 'next', score: 4 }],
  },
  {
    kind: 'content',
    title: 'Land',
    contents: '<p>The harbour master waves. You wave back.</p>',
    answers: [button('Tie up the boat', 'end'), button('Once more around', 'The fog comes in')],
  },
];

/**
 * No answer sends anybody back here, so each page is seen once, and the best result is 5 + 5 + 5 =
 * 15. Three lessons use this list. One takes `slice(0, 2)`, which drops the page that jumps to
 * 'end' and leaves the essay as the last one.
 */
const LIGHTS: readonly LessonPagePlan[] = [
  {
    kind: 'choice',
    title: 'Red and green',
    contents: '<p>You see a red and a green light at once. Where does the ship go?</p>',
    answers: [
      { answer: 'Straight towards you', response: '<p>Time to move.</p>', jump: 'next', score: 5 },
      { answer: 'Away from you', response: '<p>Then you would see a white one.</p>', jump: 'next', score: 0 },
      { answer: 'To the left', response: '<p>Then you would see only the red one.</p>', jump: 'next', score: 1 },
    ],
  },
  {
    kind: 'essay',
    title: 'Explain it',
    contents: '<p>Explain to a child why ships drive on the right.</p>',
    answers: [{ answer: '', jump: 'next', score: 5 }],
  },
  {
    kind: 'truefalse',
    title: 'Under sail',
    contents: '<p>A sailing boat always goes first.</p>',
    answers: [
      { answer: 'True', response: '<p>Tell that to a tanker.</p>', jump: 'end', score: 0 },
      { answer: 'False', response: '<p>A tanker needs two miles to stop.</p>', jump: 'end', score: 5 },
    ],
  },
];

/**
 * Right or wrong, the next page follows; only the score differs, 3 or 0. The response is made from
 * the wrong name: 'Gull' becomes 'A gull would never.' The article is fixed, so a wrong name that
 * begins with a vowel would read badly. `contents` is put into a paragraph and should bring no
 * paragraphs of its own.
 */
const bird = (title: string, contents: string, right: string, wrong: string): LessonPagePlan => ({
  kind: 'choice',
  title,
  contents: `<p>${contents}</p>`,
  answers: [
    { answer: right, jump: 'next', score: 3 },
    { answer: wrong, response: `<p>A ${wrong.toLowerCase()} would never.</p>`, jump: 'next', score: 0 },
  ],
});

/**
 * Each page jumps to 'next', so nothing depends on a certain order. Four right answers, as many as
 * `mostPages` allows, make 12 points.
 */
const BIRDS = [
  bird('On one leg', 'It stands on one leg and waits for hours.', 'Heron', 'Gull'),
  bird('Straight down', 'It falls like a stone and comes up with a fish.', 'Gannet', 'Duck'),
  bird('Wings wide open', 'It dries its wings like washing.', 'Cormorant', 'Tern'),
  bird('Red beak', 'It opens mussels with a long red beak.', 'Oystercatcher', 'Sparrow'),
  bird('Along the edge', 'It runs away from every wave, and back again.', 'Sanderling', 'Swan'),
];

/**
 * The title is used twice, as the key of the page and inside a heading in the HTML. Nothing
 * escapes it, so keep characters with a meaning in HTML out of it. The jump defaults to 'next';
 * the last slide has to pass 'end', as the lighthouse does.
 */
const slide = (title: string, contents: string, jump: Jump = 'next'): LessonPagePlan => ({
  kind: 'content',
  title,
  contents: `<h3>${title}</h3><p>${contents}</p>`,
  answers: [button('Next', jump)],
});

/**
 * The name 'Lost in the fog' is also used by two other lessons, as `nextActivity` and as `after`,
 * so renaming it means changing it there too. The retakes in `done` must fit the pages: a button
 * or a single choice is a place from 0, several choices are a list of places, and the answers to
 * 'Signals' are the right halves in the order of the pairs. Person 6 has them all right, and
 * person 7 has the last two swapped. For 'Eight of them', '240' lies within the range 200 to 280,
 * and '8' meets the answer about the arms.
 */
export const lessons = (): ActivityPlan[] => [
  {
    type: 'lesson',
    name: 'Lost in the fog',
    intro: '<p>Every answer leads somewhere else.</p>',
    completion: 2,
    doneWhen: 'submitted',
    groupMode: 1,
    settings: {
      pages: FOG,
      offline: true,
      retake: true,
      progress: true,
      menu: true,
      runningScore: true,
      defaultFeedback: true,
      review: true,
      again: true,
      tries: 3,
      done: [
        {
          by: 6,
          minutes: 12,
          answers: {
            'The fog comes in': 0,
            'Sounds in the fog': 1,
            'Which way is north?': 0,
            'What to put on': [0, 1],
            'A round head': 'A seal',
            'Black and white': 'puffin',
            'Eight of them': '240',
            'Back to the oars': 1,
            Signals: ['One long blast', 'A bell, every minute', 'Whatever makes a noise'],
            'Log book': '<p>Buy a horn.</p>',
            Land: 0,
          },
        },
        {
          by: 7,
          minutes: 4,
          answers: {
            'The fog comes in': 1,
            'Which way is north?': 0,
            'What to put on': [0, 3],
            'A round head': 'otter',
            'Black and white': 'a penguin',
            'Eight of them': '8',
            'Back to the oars': 2,
            'The bell': 0,
            Signals: ['One long blast', 'Whatever makes a noise', 'A bell, every minute'],
            'Log book': '<p>Stay at home.</p>',
            Land: 0,
          },
        },
      ],
    } satisfies LessonPlan,
    files: [
      { ...picture('fog.png', 71), area: 'page_contents' },
      { ...song('foghorn.wav'), area: 'mediafile' },
    ],
  },
  {
    type: 'lesson',
    name: 'Lights at night',
    intro: '<p>One try, ten minutes. The password hangs at the pier.</p>',
    settings: {
      pages: LIGHTS,
      password: 'lantern',
      timeLimit: 600,
      scores: true,
      runningScore: true,
      offline: true,
      nextActivity: 'Lost in the fog',
    } satisfies LessonPlan,
  },
  {
    type: 'lesson',
    name: 'Night watch on the pier',
    intro: '<p>For those who found their way home.</p>',
    settings: { pages: LIGHTS, after: 'Lost in the fog', scores: true } satisfies LessonPlan,
  },
  {
    type: 'lesson',
    name: 'A walk through the harbour',
    settings: {
      pages: [
        slide('The old crane', 'It lifted barrels, then cars, and now it lifts tourists.'),
        slide('The fish hall', 'Come before six. After that only the cats are left.'),
        slide('The lighthouse', '182 steps, no lift, and the best view of the whole coast.', 'end'),
      ],
      slideshow: { width: 640, height: 480 },
      retake: true,
      progress: true,
    } satisfies LessonPlan,
  },
  {
    type: 'lesson',
    name: 'Knots against the clock',
    settings: { pages: LIGHTS.slice(0, 2), timeLimit: 60, retake: true, defaultFeedback: true } satisfies LessonPlan,
  },
  {
    type: 'lesson',
    name: 'Which bird was that?',
    settings: {
      pages: BIRDS,
      offline: true,
      retake: true,
      scores: true,
      progress: true,
      afterRight: 1,
      mostPages: 4,
      practice: true,
    } satisfies LessonPlan,
  },
  { type: 'lesson', name: 'Not written yet', settings: { pages: [] } satisfies LessonPlan },
];
