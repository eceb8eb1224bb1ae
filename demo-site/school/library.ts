/*
 * Generates one very large course by arithmetic instead of by hand. The course function walks the
 * sections and places, and a helper turns each pair into a running number that decides type,
 * completion, indent and files. Nothing is random, so the same `now` gives the same plan.
 */
import type { ActivityPlan, CoursePlan } from './courses.ts';
import { textFile } from './samples.ts';

const SECTIONS = 40;
const IN_EACH = 15;
/**
 * Picked by remainder, so the order matters: number 9 must land on 'glossary', or no glossary gets
 * the 5000 words.
 */
const TYPES = ['page', 'resource', 'url', 'forum', 'label', 'quiz', 'folder', 'assign', 'book', 'glossary'];

function activity(section: number, place: number): ActivityPlan {
  // Runs from 1 to 600 without gaps: section 3, place 4 gives 3 * 15 + 4 + 1 = 50, and 50 % 10 = 0
  // makes it a page.
  const number = section * IN_EACH + place + 1;
  const type = TYPES[number % TYPES.length];
  const name = `Shelf ${section + 1}, item ${place + 1}`;
  // A false condition spreads nothing, so a forum or quiz ends up with empty settings.
  return {
    type,
    name,
    intro: `<p>Found in box ${number}, with a note in <em>faded ink</em>.</p>`,
    showsIntro: number % 4 === 0,
    completion: type === 'label' ? 0 : number % 3 ? 1 : 2,
    indent: number % 7 ? 0 : 1,
    files: ['resource', 'folder'].includes(type) ? [textFile(`box ${number}.txt`, `Contents of box ${number}\n`)] : [],
    settings: {
      ...(type === 'page' && { content: `<h3>Box ${number}</h3><p>Letters, a compass and three maps.</p>` }),
      ...(type === 'url' && { url: `https://library.harbour.example/box/${number}` }),
      // One is as large as they get.
      ...(type === 'glossary' && { words: number === 9 ? 5000 : 50 }),
    },
  };
}

/** A course as large as courses get, to measure with: 40 sections with 600 activities. Only "archivist" is in it. */
export function libraryCourse(now: number): CoursePlan {
  // Student 35 and teacher 4 are ids from people.ts, where the id is the row's index plus 2.
  return {
    id: 90,
    shortname: 'LIBRARY',
    fullname: 'The whole library of the harbour',
    summary: '<p>Everything that was ever written down here.</p>',
    category: 6,
    startdate: now - 100 * 86400,
    teachers: [4],
    students: [35],
    sections: Array.from({ length: SECTIONS }, (_, section) => ({
      name: `Shelf ${section + 1}`,
      summary: section % 5 ? '' : `<p>From the years ${1911 + section} to ${1915 + section}.</p>`,
      activities: Array.from({ length: IN_EACH }, (_, place) => activity(section, place)),
    })),
  };
}
