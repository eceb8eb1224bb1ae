import type { ActivityPlan } from '../courses.ts';

export const h5pActivities = (): ActivityPlan[] => [
  {
    type: 'h5pactivity',
    name: 'Who lives where?',
    intro: '<p>Drag each animal to its zone.</p>',
    completion: 2,
    doneWhen: 'submitted',
  },
];
