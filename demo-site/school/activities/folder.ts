/*
 * Plans one folder whose files lie in nested directories as well as at its top.
 */
import type { ActivityPlan } from '../courses.ts';
import { pdfFile, picture, song, textFile } from '../samples.ts';

/**
 * A path begins and ends with a slash. '/Maps/' holds two pictures of its own besides the
 * directory 'Details'.
 */
export const folders = (): ActivityPlan[] => [
  {
    type: 'folder',
    name: 'Maps and recordings',
    intro: '<p>Everything you need where there is no network.</p>',
    completion: 2,
    files: [
      pdfFile('Legend.pdf', 'Legend', ['Blue: low water', 'Green: high water']),
      picture('North bay.png', 53, '/Maps/'),
      picture('South bay.png', 54, '/Maps/'),
      picture('Rock pools.png', 55, '/Maps/Details/'),
      song('Gulls.wav', '/Recordings/'),
      textFile('Read me first.txt', 'The maps are two years old.\n'),
    ],
  },
];
