import type { ActivityPlan } from '../courses.ts';

export const workshops = (): ActivityPlan[] => [
  {
    type: 'workshop',
    name: 'Read each other’s reports',
    intro: '<p>You get two reports of others and judge them kindly.</p>',
  },
];
