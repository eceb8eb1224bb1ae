import type { ActivityPlan } from '../courses.ts';

export const databases = (): ActivityPlan[] => [
  { type: 'data', name: 'What we counted', intro: '<p>One entry for each place and day.</p>' },
];
