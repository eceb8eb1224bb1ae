import type { ActivityPlan } from '../courses.ts';

export const feedbacks = (): ActivityPlan[] => [
  {
    type: 'feedback',
    name: 'How was the trip?',
    intro: '<p>Five questions, without your name.</p>',
    completion: 2,
    doneWhen: 'submitted',
  },
];
