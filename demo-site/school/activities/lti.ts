/*
 * Supplies the plan of one external tool, whose endpoint begins with a {site} placeholder.
 */
import type { ActivityPlan } from '../courses.ts';

export const tools = (): ActivityPlan[] => [
  {
    type: 'lti',
    name: 'Microscope in the lab',
    intro: '<p>Look through the microscope of the university.</p>',
    completion: 2,
    settings: { endpoint: '{site}/tools/microscope' },
  },
];
