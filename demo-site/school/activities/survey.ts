import type { ActivityPlan } from '../courses.ts';

export const surveys = (): ActivityPlan[] => [
  { type: 'survey', name: 'How you learn best', intro: '<p>There are no wrong answers.</p>' },
];
