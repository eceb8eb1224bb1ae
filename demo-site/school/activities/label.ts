/*
 * Plans a single label, whose text stands in `intro`.
 */
import type { ActivityPlan } from '../courses.ts';

export const labels = (): ActivityPlan[] => [
  {
    type: 'label',
    name: 'Sun, wind and cold water',
    intro:
      '<p><strong>Sun, wind and cold water</strong> come all in one day here. Take a hat <em>and</em> a jumper.</p>',
  },
];
