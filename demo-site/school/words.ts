/*
 * Supplies glossary entries in two ways: a list written by hand, and a generator that makes any
 * number of invented words for measuring. Both give WordPlan records, in which categories are
 * positions in CATEGORIES and times are days counted backwards. In the written list, special
 * entries come first and the plain rows follow, each with an author and an age worked out from its
 * position. Changing the order of rows or categories therefore changes more than the order on the
 * screen.
 */
import type { SchoolFile } from './courses.ts';
import { pdfFile, picture } from './samples.ts';
import type { TagName } from './tags.ts';

/** What the school has written in its glossaries before anybody signs in. */
export interface WordPlan {
  /**
   * May hold markup, as the entry for the lifebuoy does with one span for each language, so it
   * can't be treated as plain text.
   */
  readonly concept: string;
  readonly definition: string;
  /** The places of its categories among those of the glossary. */
  readonly categories: readonly number[];
  readonly author: number;
  /** Days before the site was made. */
  readonly ago: number;
  /** Waits for a teacher's approval. */
  readonly pending?: true;
  /**
   * The type admits only names from TAGS, so a misspelt tag fails the type check. tagRecords would
   * otherwise number it 0, from an indexOf of -1.
   */
  readonly tags?: readonly TagName[];
  /** Those of the text have the area "entry", the others are attached. */
  readonly files?: readonly SchoolFile[];
}

/**
 * Entries refer to these by position, so a new category belongs at the end. The names are HTML
 * already, hence the "&amp;".
 */
export const CATEGORIES = ['Hull', 'Sails and ropes', 'Knots', 'Wind and water', 'Q&amp;A of the crew'];
/**
 * keys() yields the positions 0 to 4, so HULL is 0 and CREW is 4. The constants must stand in the
 * same order as the names above.
 */
const [HULL, SAILS, KNOTS, WATER, CREW] = CATEGORIES.keys();

/**
 * The definition is wrapped in a paragraph later, so it holds inline markup only.
 */
type Row = readonly [concept: string, category: number, definition: string];

/**
 * Position decides author and age. Bow, at index 6, gets author AUTHORS[0] = 4 and an age of 10 +
 * 42 % 40 = 12 days. As 7 and 40 have no common factor, the 40 rows get 40 different ages, from 10
 * to 49 days. A row put in the middle shifts the author and age of those after it.
 */
const ROWS: readonly Row[] = [
  ['Aft', HULL, 'Towards the back of the boat. The opposite is <em>forward</em>.'],
  ['Anchor', HULL, 'Iron that holds us where we want to stay. It holds by its chain more than by its weight.'],
  ['Ballast', HULL, 'Weight low in the hull that keeps the boat upright.'],
  ['Beam', HULL, 'How wide a boat is, at its widest.'],
  ['Bilge', HULL, 'The lowest place inside. All water, and everything that you have dropped, ends up here.'],
  ['Boom', SAILS, 'The spar along the foot of the mainsail. It has its name from the sound it makes on a head.'],
  ['Bow', HULL, 'The front of the boat.'],
  ['Bowline', KNOTS, 'Makes a loop that never slips, and opens easily afterwards. <b>Learn this one first.</b>'],
  ['Cleat', SAILS, 'Two horns to which a rope is made fast.'],
  ['Clove hitch', KNOTS, 'Two turns around a post. Quick, and good enough for a fender.'],
  ['Ebb', WATER, 'The water goes out.'],
  ['Fathom', WATER, 'Six feet, or 1.83 metres: as far as a sailor’s arms reach.'],
  ['Fender', HULL, 'A cushion between the boat and anything that is harder.'],
  ['Figure of eight', KNOTS, 'A stopper at the end of a rope, so that it doesn’t run out.'],
  ['Flood', WATER, 'The water comes in.'],
  ['Föhn', WATER, 'A warm wind that falls from mountains. Not here, but Lena misses it.'],
  ['Galley', CREW, 'The kitchen. Who asks what there is for dinner peels the potatoes.'],
  ['Gunwale', HULL, 'The upper edge of the side. Say “gunnel”.'],
  ['Halyard', SAILS, 'The rope that pulls a sail up.'],
  ['Jib', SAILS, 'The sail in front of the mast.'],
  ['Keel', HULL, 'The backbone of the boat.'],
  ['Knot', WATER, 'One nautical mile in an hour. Also what you make of every rope that you don’t coil.'],
  ['Leeward', WATER, 'The side to which the wind blows. This is the side to be sick on.'],
  ['Log book', CREW, 'What happened, when, and who was at the helm.'],
  ['Mainsail', SAILS, 'The large one behind the mast.'],
  ['Neap tide', WATER, 'The smallest difference between high and low water, at half moon.'],
  ['Port', HULL, 'Left, when you look forward. Its light is red.'],
  ['Reef knot', KNOTS, 'Ties two ends of the same thickness. Right over left, then left over right.'],
  ['Reefing', SAILS, 'Making the sail smaller. If you ask yourself whether it is time: it is.'],
  ['Rudder', HULL, 'Steers the boat, as long as it moves.'],
  ['Sheet', SAILS, 'A rope, not a sail: it pulls the sail in.'],
  ['Sheet bend', KNOTS, 'Ties two ropes of different thickness.'],
  ['Slack water', WATER, 'The quarter of an hour in which the tide can’t decide.'],
  ['Spring tide', WATER, 'The largest difference between high and low water, at full and new moon.'],
  ['Starboard', HULL, 'Right, when you look forward. Its light is green.'],
  ['Stern', HULL, 'The back of the boat.'],
  ['Tiller', HULL, 'The handle of the rudder. Push it left, and the boat turns right.'],
  ['Watch', CREW, 'Four hours in which others can sleep because you don’t.'],
  ['Windward', WATER, 'The side from which the wind blows.'],
  ['Yawl', HULL, 'Two masts, the smaller one behind the rudder.'],
];

const AUTHORS = [4, 8, 11, 3, 15, 6];

/** Some that show what an entry can hold, then the plain ones. */
export const boatWords: readonly WordPlan[] = [
  {
    concept: 'Tide pool',
    definition:
      '<p>What the sea leaves between the rocks, with everybody who missed the way out.</p><p><img src="@@PLUGINFILE@@/pool.png" alt="A tide pool" width="640" height="360"></p><p>It fills with the <a href="{site}/mod/glossary/showentry.php?eid={Flood}">flood</a>.</p>',
    categories: [WATER, CREW],
    author: 8,
    ago: 3,
    tags: ['rock pools', 'photography'],
    files: [
      { ...picture('pool.png', 91), area: 'entry' },
      pdfFile('Who lives here.pdf', 'Who lives here', ['Crabs', 'Anemones', 'One very old boot']),
    ],
  },
  {
    concept: '<span lang="en" class="multilang">Lifebuoy</span><span lang="de" class="multilang">Rettungsring</span>',
    definition: '<p>Throw it <em>beside</em> the person, not at the head.</p>',
    categories: [CREW],
    author: 4,
    ago: 20,
    tags: ['first aid'],
  },
  { concept: 'Éclairage', definition: '<p>The lights that others see of us.</p>', categories: [], author: 10, ago: 9 },
  { concept: '😀 Crew mood', definition: '<p>Depends on the galley.</p>', categories: [], author: 15, ago: 5 },
  {
    concept: 'Landlubber',
    definition: '<p>Somebody who calls a sheet a rope.</p>',
    categories: [CREW],
    author: 11,
    ago: 1,
    pending: true,
  },
  ...ROWS.map(([concept, category, text], index) => ({
    concept,
    definition: `<p>${text}</p>`,
    categories: [category],
    author: AUTHORS[index % AUTHORS.length],
    ago: 10 + ((index * 7) % 40),
  })),
];

/**
 * Fifteen syllables in four positions give 15 ** 4 = 50,625 words, the modulus in manyWords; with
 * fewer syllables words would repeat. Each starts with a different letter, so two different
 * sequences never join into the same word.
 */
const SYLLABLES = [
  'ba',
  'cor',
  'del',
  'fin',
  'gar',
  'hal',
  'lin',
  'mar',
  'nor',
  'pel',
  'ros',
  'sal',
  'tan',
  'vel',
  'wy',
];

/** As many words as a glossary can have, all different, to measure with. */
export function manyWords(count: number): WordPlan[] {
  // 7919 shares no factor with 50,625, so the products run through all remainders before one
  // returns. Words are different up to a count of 50,625; the next one would be the first again.
  return Array.from({ length: count }, (_, index) => {
    // 7919 is prime: neighbours in the alphabet were written at different times.
    let rest = (index * 7919) % 50_625;
    // Reads rest as a number in base 15, lowest digit first. Index 1 gives 7919, with the digits
    // 14, 2, 5 and 2, and so "wydelhaldel". The loop runs four times even when rest reaches 0,
    // which makes index 0 "babababa".
    let concept = '';
    for (let part = 0; part < 4; part++) {
      concept += SYLLABLES[rest % SYLLABLES.length];
      rest = Math.floor(rest / SYLLABLES.length);
    }
    // Every third word, from the first on, has no category; index 4 gets category 4. Dividing by
    // 24 puts the words one hour apart, so index 48 is two days old.
    return {
      concept: concept[0].toUpperCase() + concept.slice(1),
      definition: `<p>Word ${index + 1} of the old harbour: <em>${concept}</em> is what the people of pier ${(index % 30) + 1} called their boats.</p>`,
      categories: index % 3 ? [index % CATEGORIES.length] : [],
      author: 35,
      ago: index / 24,
    };
  });
}
