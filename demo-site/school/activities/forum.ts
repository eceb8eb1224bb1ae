import type { ActivityPlan } from '../courses.ts';

export const forums = (now: number): ActivityPlan[] => [
  {
    type: 'forum',
    name: 'Talk at the pier',
    intro: '<p>Questions, finds and plans for the weekend.</p>',
    groupMode: 2,
    completion: 2,
    doneWhen: 'submitted',
    settings: { kind: 'general' },
    changed: now - 40 * 86400,
  },
];
