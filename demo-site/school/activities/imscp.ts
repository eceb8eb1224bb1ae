/*
 * Plans one content package: a table of contents in the settings, and the pages and the picture
 * that it needs as files.
 */
import type { ActivityPlan } from '../courses.ts';
import { page, picture } from '../samples.ts';

/**
 * Each `href` is the path and name of a file without the leading slash: 'knots/bowline.html' is
 * 'bowline.html' in '/knots/'. From there the page reaches the picture at the top with '../'.
 */
export const packages = (): ActivityPlan[] => [
  {
    type: 'imscp',
    name: 'Knots for sailors',
    intro: '<p>Four knots, three of them useful.</p>',
    completion: 2,
    settings: {
      items: [
        {
          title: 'Knots that hold',
          href: '',
          subitems: [
            { title: 'Bowline', href: 'knots/bowline.html', subitems: [] },
            { title: 'Clove hitch', href: 'knots/clove.html', subitems: [] },
          ],
        },
        { title: 'Knots that slip', href: 'slip.html', subitems: [] },
      ],
    },
    files: [
      page(
        'bowline.html',
        'Bowline',
        '<p><img src="../rope.png" alt="A rope"></p><p>The rabbit comes out of its hole.</p>',
        '/knots/',
      ),
      page('clove.html', 'Clove hitch', '<p>Twice around the post.</p>', '/knots/'),
      page('slip.html', 'Slip knot', '<p>Never for people.</p>'),
      picture('rope.png', 57),
    ],
  },
];
