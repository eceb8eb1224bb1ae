import type { ActivityPlan } from '../courses.ts';

export const urls = (): ActivityPlan[] => [
  {
    type: 'url',
    name: 'Weather on the pier',
    intro: '<p>Wind, waves and water temperature, every ten minutes.</p>',
    completion: 2,
    settings: { url: 'https://pier.harbour.example/weather?place=north%20bay' },
  },
];
