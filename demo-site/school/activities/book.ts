/*
 * Describes one book as plain data: a constant holds its chapters, and the activity is built
 * around them.
 */
import type { ActivityPlan } from '../courses.ts';
import { picture } from '../samples.ts';
import { chapterFiles } from '../chapters.ts';
import type { Chapter } from '../chapters.ts';

/**
 * The order matters: a chapter of level 1 follows the one of level 0 it belongs to, as Crabs and
 * Limpets follow the animals. The `src` of a picture has to equal the name of a file in the same
 * chapter.
 */
const GUIDE: readonly Chapter[] = [
  { id: 1, title: 'How to use this guide', level: 0, content: '<p>Look first, touch later, take nothing home.</p>' },
  {
    id: 2,
    title: 'Animals &amp; their homes',
    level: 0,
    content: '<p>Most of them hide under stones. <img src="crab.png" alt="A shore crab"></p>',
    files: [picture('crab.png', 56)],
    tags: ['crabs', 'rock pools'],
  },
  { id: 3, title: 'Crabs', level: 1, content: '<p>They walk sideways, but not always.</p>' },
  { id: 4, title: 'Limpets', level: 1, content: '<p>Each one comes back to its own scar in the rock.</p>' },
  { id: 5, title: 'Mistakes of the last edition', level: 0, hidden: true, content: '<p>To be mended.</p>' },
  { id: 6, title: 'Seaweeds', level: 0, content: '<p>Green at the top, brown in the middle, red below.</p>' },
];

/**
 * The same chapters go into the settings and into chapterFiles, so texts and files can't drift
 * apart.
 */
export const books = (): ActivityPlan[] => [
  {
    type: 'book',
    name: 'Pocket guide to the shore',
    intro: '<p>Small enough for a wet hand.</p>',
    completion: 2,
    settings: { chapters: GUIDE, numbering: 1, navstyle: 2 },
    files: chapterFiles(GUIDE),
  },
];
