import type { ActivityPlan } from '../courses.ts';

export const lessons = (): ActivityPlan[] => [
  {
    type: 'lesson',
    name: 'Lost in the fog',
    intro: '<p>Every answer leads somewhere else.</p>',
    completion: 2,
    doneWhen: 'submitted',
  },
];
