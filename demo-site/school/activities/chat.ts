import type { ActivityPlan } from '../courses.ts';

export const chats = (): ActivityPlan[] => [
  { type: 'chat', name: 'Evening chat', intro: '<p>Every Thursday at seven.</p>', completion: 2 },
];
