import type { ActivityPlan } from '../courses.ts';

export const assignments = (now: number): ActivityPlan[] => [
  {
    type: 'assign',
    name: 'Report of your survey',
    intro: '<p>Two pages and a table. <strong>Say what you would do better next time.</strong></p>',
    groupMode: 1,
    completion: 2,
    doneWhen: 'submitted',
    settings: { due: now + 12 * 86400 },
  },
  {
    type: 'assign',
    name: 'A drawing from nature',
    intro: '<p>Pencil or ink. Judged with words, not with points.</p>',
    waitsFor: 'Report of your survey',
    scale: ['Look again', 'Good', 'Excellent'],
    outcomes: [{ name: 'Observes closely', scale: ['Not yet', 'Mostly', 'Always'] }],
  },
];
