import type { ActivityPlan } from '../courses.ts';

export const glossaries = (): ActivityPlan[] => [
  { type: 'glossary', name: 'Words on board', intro: '<p>From aft to yawl.</p>', completion: 2, doneWhen: 'submitted' },
];
