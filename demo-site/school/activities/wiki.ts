import type { ActivityPlan } from '../courses.ts';

export const wikis = (): ActivityPlan[] => [
  { type: 'wiki', name: 'Our log book', intro: '<p>Everybody writes, everybody mends.</p>' },
];
