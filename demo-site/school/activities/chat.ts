import type { ActivityPlan } from '../courses.ts';

/** What was said in them: `school/talks.ts`. */
export const chats = (now: number): ActivityPlan[] => [
  {
    type: 'chat',
    name: 'Evening chat',
    intro: '<p>Every Thursday at seven.</p>',
    completion: 2,
    settings: { talks: 'evening', next: now + 2 * 86400 },
  },
  {
    type: 'chat',
    name: 'Radio room',
    intro: '<p>Each boat has a channel of its own.</p>',
    groupMode: 1,
    settings: { talks: 'radio' },
  },
];
