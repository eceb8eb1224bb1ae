/*
 * Plans the file activities: a document, a small web site, a picture, a sound and a plain text.
 * None of them has settings; what the learner gets lies in `files`, built by the sample helpers on
 * each call.
 */
import type { ActivityPlan } from '../courses.ts';
import { page, pdfFile, picture, song, textFile } from '../samples.ts';

/**
 * In "Find your way" the addresses in the HTML and the places of the files must agree: img/map.png
 * resolves because the picture is put into the folder '/img/', while both pages lie side by side
 * and link to each other by bare name.
 */
export const resources = (): ActivityPlan[] => [
  {
    type: 'resource',
    name: 'Packing list',
    intro: '<p>One page, to be ticked off.</p>',
    completion: 2,
    files: [pdfFile('Packing list.pdf', 'Packing list', ['Boots', 'Notebook and pencil', 'Something warm', 'Lunch'])],
  },
  {
    type: 'resource',
    name: 'Find your way',
    intro: '<p>A small web page with its own pictures and styles.</p>',
    files: [
      page(
        'index.html',
        'Find your way',
        '<p><img src="img/map.png" alt="Map"></p><p><a href="more.html">More</a></p>',
      ),
      page('more.html', 'More', '<p>Follow the blue signs. <a href="index.html">Back</a></p>'),
      textFile('style.css', 'body { font-family: sans-serif; margin: 1em }\n'),
      picture('map.png', 52, '/img/'),
    ],
  },
  {
    type: 'resource',
    name: 'The bay from above',
    intro: '<p>Taken from the lighthouse.</p>',
    files: [picture('bay.png', 59)],
  },
  {
    type: 'resource',
    name: 'Gulls at dawn',
    intro: '<p>Listen first, then guess how many.</p>',
    files: [song('Gulls.wav')],
  },
  {
    type: 'resource',
    name: 'Report form',
    intro: '<p>Fill it in on the way home.</p>',
    files: [textFile('Report form.txt', 'What I saw:\n\nWhere:\n\nWhen:\n')],
  },
];
