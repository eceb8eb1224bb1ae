import type { ActivityPlan } from '../courses.ts';

export const choices = (now: number): ActivityPlan[] => [
  {
    type: 'choice',
    name: 'Which boat?',
    intro: '<p>Twelve places on each.</p>',
    completion: 2,
    doneWhen: 'submitted',
    settings: { due: now + 3 * 86400 },
  },
];
