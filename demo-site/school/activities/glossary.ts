import type { ActivityPlan } from '../courses.ts';

/** What stands in them: `school/words.ts`. */
export const glossaries = (): ActivityPlan[] => [
  {
    type: 'glossary',
    name: 'Words on board',
    intro: '<p>From aft to yawl.</p>',
    completion: 2,
    doneWhen: 'submitted',
    settings: { words: 'boat', format: 'fullwithauthor', assessed: 1, ratingScale: 10, studentsRate: true },
  },
  {
    type: 'glossary',
    name: 'First day questions',
    intro: '<p>Your teachers read every answer before the others do.</p>',
    settings: { format: 'dictionary', modes: ['letter'], approval: true, links: false, comments: false },
  },
  {
    type: 'glossary',
    name: 'The harbour master’s dictionary',
    intro: '<p>Only to read.</p>',
    settings: { words: 12, format: 'encyclopedia', modes: ['letter', 'author'], closed: true },
  },
];
