/*
 * Plans two links, each with its address in `settings.url`.
 */
import type { ActivityPlan } from '../courses.ts';

/**
 * `waitsFor` repeats the exact name of the first activity in page.ts; renaming that one means
 * changing it here too.
 */
export const urls = (): ActivityPlan[] => [
  {
    type: 'url',
    name: 'Weather on the pier',
    intro: '<p>Wind, waves and water temperature, every ten minutes.</p>',
    completion: 2,
    settings: { url: 'https://pier.harbour.example/weather?place=north%20bay' },
  },
  {
    type: 'url',
    name: 'Sign up for the boat',
    intro: '<p>Only for those who know what a day is like.</p>',
    waitsFor: 'A day at the field station',
    settings: { url: 'https://boats.harbour.example/' },
  },
];
