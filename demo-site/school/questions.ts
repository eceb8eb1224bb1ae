/*
 * Holds the question bank of the school as one object, keyed by short names. Each entry is plain
 * data, and its `type` decides which other fields it has. `satisfies` checks the entries against
 * the plan type but keeps the exact keys, so a misspelt key is a compile error where the object is
 * used. Texts point into their lists by position, counted from 1: {#2} is the second blank, and
 * [[4]] in `gaps` is 'stones', the fourth item overall and not the fourth of its group. An item
 * inserted in the middle therefore changes what the later numbers mean.
 */
import type { QuestionPicture, QuestionPlan } from '../questions/plan.ts';

/**
 * Only describes a picture; no image is drawn here. The arguments are name, seed, width and
 * height, while the function of the same name in samples.ts, as plan.ts calls it, takes a folder
 * between seed and width, so calls cannot be copied from one to the other. In `layers` the sun and
 * the moon are items 4 and 5, and both are pictures of group 2. The places use the items 1 to 4,
 * which leaves the moon as the wrong choice beside the sun.
 */
const picture = (name: string, seed: number, width: number, height: number): QuestionPicture => ({
  name,
  seed,
  width,
  height,
});
/**
 * Shared by `layers` and `map`, whose coordinates are measured on this 600 by 360 area, so a new
 * size means new coordinates in both. In `layers` the sun goes to 480,30 and, being 60 wide and
 * high, reaches 540,90. In `map` the circle '120,300;50' has its centre at 120,300 and a radius of
 * 50, so it ends at y = 350, just inside the lower edge. The rectangle '380,130;160,60' gives a
 * corner and then a size, and so reaches 540,190.
 */
const coast = picture('coast.png', 7, 600, 360);

/** The school's questions: one of every type, and some in several ways. */
export const QUESTIONS = {
  welcome: {
    type: 'description',
    text: '<p>The next questions are about <strong>the table of tides</strong> at the harbour wall.</p>',
  },
  moon: {
    type: 'shortanswer',
    text: '<p>Which body pulls the water most?</p>',
    answers: [
      { text: 'moon', fraction: 1 },
      { text: 'the moon', fraction: 1 },
      { text: 'the sun', fraction: 0.5 },
    ],
    feedback: 'It is the moon: it is much nearer than the sun.',
  },
  capital: {
    type: 'shortanswer',
    text: '<p>At spring tide the moon is either new or {#1}.</p>',
    answers: [{ text: 'full', fraction: 1 }],
  },
  height: {
    type: 'numerical',
    text: '<p>High water stands at 4.2 m, low water at 0.7 m. What is the range?</p>',
    answer: 3.5,
    tolerance: 0.01,
    units: ['m', 'cm', 'kn'],
  },
  speed: {
    type: 'calculated',
    text: '<p>A boat makes 12 sea miles in 3 hours. How fast is it?</p>',
    answer: 4,
    tolerance: 0.1,
    units: ['kn', 'km/h'],
    unitAs: 'radio',
  },
  period: {
    type: 'multichoice',
    mark: 2,
    text: '<p>How long is it from one high water to the next?</p>',
    choices: [
      { text: 'About six hours', fraction: 0, feedback: 'That is from high to low water.' },
      { text: 'A little more than <em>twelve hours</em>', fraction: 1, feedback: 'Right: 12 hours and 25 minutes.' },
      { text: 'Exactly a day', fraction: 0 },
      {
        text: 'It depends on the wind, on the shape of the bay, and on how many boats are on the water that day',
        fraction: 0,
      },
    ],
  },
  animals: {
    type: 'multichoice',
    several: true,
    text: '<p>Which of these live between the tides?</p>',
    choices: [
      { text: 'Limpets', fraction: 0.5 },
      { text: 'Barnacles', fraction: 0.5, feedback: 'They close their door at low water.' },
      { text: 'Tuna', fraction: -0.5, feedback: 'Tuna need the open sea.' },
    ],
  },
  neap: {
    type: 'truefalse',
    text: '<p>At neap tide the range is at its largest.</p>',
    choices: [
      { text: 'True', fraction: 0 },
      { text: 'False', fraction: 1 },
    ],
  },
  words: {
    type: 'match',
    text: '<p>What do the words mean?</p>',
    pairs: [
      ['<p>Ebb</p>', 'The water falls'],
      ['<p>Flood</p>', 'The water rises'],
      ['<p>Slack water</p>', 'The water stands still'],
    ],
    others: ['The water freezes'],
  },
  report: {
    type: 'essay',
    mark: 5,
    format: 'editorfilepicker',
    attachments: 2,
    fileTypes: '.pdf,.png,.txt',
    text: '<p>Describe one hour at the tide pool. You may attach your notes.</p>',
  },
  note: { type: 'essay', format: 'plain', text: '<p>Write down the weather in one sentence.</p>' },
  log: {
    type: 'essay',
    format: 'monospaced',
    text: '<p>Copy the last three lines of the tide gauge.</p>',
  },
  sketch: {
    type: 'essay',
    format: 'noinline',
    attachments: 1,
    text: '<p>Hand in your sketch of the bay.</p>',
  },
  gaps: {
    type: 'gapselect',
    text: '<p>When the water [[1]], crabs hide under [[4]]. When it [[2]] again, they come out to eat.</p>',
    items: [
      { text: 'falls', group: 1 },
      { text: 'rises', group: 1 },
      { text: 'boils', group: 1 },
      { text: 'stones', group: 2 },
      { text: 'boats', group: 2 },
    ],
  },
  table: {
    type: 'multianswer',
    mark: 4,
    text:
      '<p>Low water is at {#1} o’clock. The next high water comes in the {#2}.</p>' +
      '<div>Is the bridge open then? {#3}</div><div>Take with you: {#4}</div>',
    blanks: [
      { as: 'text', choices: [{ text: '9', fraction: 1 }] },
      {
        as: 'select',
        choices: [
          { text: 'morning', fraction: 0 },
          { text: 'afternoon', fraction: 1 },
        ],
      },
      {
        as: 'radio',
        choices: [
          { text: 'Yes', fraction: 0 },
          { text: 'No', fraction: 1 },
        ],
      },
      {
        as: 'checkbox',
        choices: [
          { text: 'Boots', fraction: 0.5 },
          { text: 'A lamp', fraction: 0.5 },
          { text: 'A tent', fraction: -1 },
        ],
      },
    ],
  },
  sentence: {
    type: 'ddwtos',
    text: '<p>The [[1]] clings to the rock, the [[2]] opens its door under water, and the [[3]] walks sideways.</p><p>All of them live in the [[5]].</p>',
    items: [
      { text: 'limpet', group: 1 },
      { text: 'barnacle', group: 1 },
      { text: 'shore crab', group: 1 },
      { text: 'herring gull', group: 1 },
      { text: 'tide pool', group: 2, infinite: true },
      { text: 'open sea', group: 2, infinite: true },
    ],
  },
  layers: {
    type: 'ddimageortext',
    text: '<p>Name the parts of the view.</p>',
    background: coast,
    items: [
      { text: 'sky', group: 1 },
      { text: 'far hills', group: 1 },
      { text: 'shore', group: 1 },
      { text: 'Sun', group: 2, picture: picture('sun.png', 3, 60, 60) },
      { text: 'Moon', group: 2, picture: picture('moon.png', 12, 60, 60) },
    ],
    places: [
      { x: 60, y: 30, item: 1 },
      { x: 250, y: 170, item: 2 },
      { x: 420, y: 300, item: 3 },
      { x: 480, y: 30, item: 4 },
    ],
  },
  map: {
    type: 'ddmarker',
    text: '<p>Where would you look for crabs, and where is the best view?</p>',
    background: coast,
    markers: [
      { text: 'crabs', count: 2 },
      { text: 'view', count: 1 },
      { text: 'boats', count: 0 },
    ],
    zones: [
      { shape: 'circle', coords: '120,300;50', marker: 1 },
      { shape: 'rectangle', coords: '380,130;160,60', marker: 2 },
      { shape: 'polygon', coords: '230,250;330,240;340,330;220,340', marker: 3 },
    ],
  },
  steer: { type: 'boat', text: '<p>The island lies <em>due east</em>. Steer for it.</p>', course: 90 },
  tone: { type: 'soundwave', text: '<p>Draw the tone of the fog horn.</p>' },
} satisfies Readonly<Record<string, QuestionPlan>>;
