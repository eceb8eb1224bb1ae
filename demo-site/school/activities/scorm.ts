import type { ActivityPlan } from '../courses.ts';

export const scorms = (): ActivityPlan[] => [
  {
    type: 'scorm',
    name: 'Safety on board',
    intro: '<p>Everybody must pass this before the first trip.</p>',
    completion: 2,
    doneWhen: 'graded',
  },
];
