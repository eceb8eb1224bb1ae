/*
 * Plans two page activities, each with its whole HTML in `settings.content`. The first also
 * carries the picture that its text shows.
 */
import type { ActivityPlan } from '../courses.ts';
import { picture } from '../samples.ts';

export const pages = (): ActivityPlan[] => [
  {
    type: 'page',
    name: 'A day at the field station',
    intro: '<p>From the first boat to the last cup of tea.</p>',
    showsIntro: true,
    completion: 2,
    settings: {
      content:
        '<h3>Morning</h3><p>The boat leaves at eight. <a href="{site}/mod/folder/view.php?id=2030">The maps</a> lie in the wheelhouse.</p><p><img src="@@PLUGINFILE@@/station.png" alt="The field station" width="640" height="360"></p><h3>Evening</h3><p>We write down what we saw while we still remember it.</p>',
    },
    files: [picture('station.png', 51)],
  },
  {
    type: 'page',
    name: 'What to do when the boat is late',
    intro: '<p>Not on the course page, but open to everybody who has the address.</p>',
    onCoursePage: false,
    settings: {
      content:
        '<p>Wait at the pier. Call the school office: +44 117 496 0100.</p><p>Meanwhile:</p><iframe src="{site}/h5p/embed.php?url={site}/pluginfile.php/22081/mod_h5pactivity/package/0/what-grows-where.h5p&amp;frame=0&amp;export=0&amp;embed=0&amp;copyright=0" width="600" height="400" allowfullscreen></iframe>',
    },
  },
];
