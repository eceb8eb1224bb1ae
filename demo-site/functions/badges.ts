/*
 * Keeps the badges that people have earned and answers the call that lists them for one person.
 * The badges and their pictures are built through memory from a world, with dates counted back
 * from the world's birth. The call filters that list and turns each stored picture into an
 * address.
 */
import { landscape } from '../pictures.ts';
import { bytes } from '../content.ts';
import { fileUrl } from '../files.ts';
import { define } from '../registry.ts';
import { int, optional } from '../schema.ts';
import { SYSTEM_CONTEXT } from '../school/school.ts';
import { memory } from '../world.ts';

const DAY = 86400;

/** Badges that people have earned. */
const badges = memory((world) => {
  // A picture belongs to a badge by position: badge 3 takes pictures[2]. A fourth badge needs its
  // id in this list, or it would have no picture to make an address from.
  const pictures = [1, 2, 3].map((id) => {
    const content = bytes(landscape(70 + id, 120, 120));
    const area = { contextId: SYSTEM_CONTEXT, component: 'badges', area: 'badgeimage', itemId: id };
    return world.files.add(area, { path: '/', name: 'f1.png', content: () => content });
  });
  // Fills in what badges share; more is spread last and so wins over the defaults. Badge 2 is
  // issued 40 days before the world's birth, has type 1 because its courseid is 0, and gets its
  // expiry date from more.
  const badge = (
    id: number,
    userid: number,
    courseid: number,
    name: string,
    description: string,
    more: object = {},
  ) => ({
    id,
    name,
    description,
    userid,
    courseid,
    picture: pictures[id - 1],
    uniquehash: `harbour${id}x${userid}`,
    dateissued: world.birth - id * 20 * DAY,
    dateexpire: null,
    issuername: 'Harbour School',
    issuerurl: 'https://harbour.example/',
    issuercontact: 'office@harbour.example',
    visible: 1,
    type: courseid ? 2 : 1,
    status: 3,
    ...more,
  });
  return [
    badge(1, 3, 2, 'Limpet counter', 'For five hundred limpets, counted and written down.', {
      version: '2',
      language: 'en',
      imageauthorname: 'Maya Okafor',
      imageauthoremail: 'student@harbour.example',
      imageauthorurl: 'https://student.example/',
      imagecaption: 'A limpet at low tide',
      endorsement: {
        id: 1,
        badgeid: 1,
        issuername: 'Society of the Shore',
        issueremail: 'badges@shore.example',
        issuerurl: 'https://shore.example/',
        dateissued: world.birth - 10 * DAY,
        claimid: 'https://shore.example/claims/1',
        claimcomment: 'Careful work.',
      },
      alignment: [
        { id: 1, badgeid: 1, targetname: 'Field methods, level 2', targeturl: 'https://shore.example/methods/2' },
      ],
      relatedbadges: [{ id: 2, name: 'First aid at sea', version: '1', language: 'en', type: 1 }],
    }),
    badge(2, 3, 0, 'First aid at sea', 'Knows what to do until the boat is back.', {
      dateexpire: world.birth - 2 * DAY,
      issuercontact: null,
      alignment: [],
      relatedbadges: [],
    }),
    badge(3, 6, 2, 'Sharp eyes', 'Saw the octopus first.'),
  ];
});

define(
  'core_badges_get_user_badges',
  {
    userid: optional(int, 0),
    courseid: optional(int, 0),
  },
  ({ userid, courseid }, { world, person, root }) => {
    // A userid of 0 means the caller, and a courseid of 0 means badges of any course. The stored
    // userid and picture are taken out of the answer, the picture being replaced by badgeurl.
    const whose = userid || person.id;
    return {
      badges: badges(world)
        .filter((one) => one.userid === whose && (!courseid || one.courseid === courseid))
        .map(({ userid: _, picture, ...one }) => ({
          ...one,
          badgeurl: fileUrl(root, picture).replace('/webservice/', '/'),
          issuedid: one.id,
        })),
      warnings: [],
    };
  },
);
