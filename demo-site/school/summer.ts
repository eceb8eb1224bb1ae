/*
 * Puts together the plan of one large course that draws on the activity lists of all the imported
 * modules, plus a boat activity that only a plugin can show. Each list is given a fixed block of
 * places before it goes into its section, so activities keep their numbers when a list grows. The
 * current time is handed on to those lists that take it, such as forums and quizzes. The result is
 * only a description; buildCourse makes courses out of plans of this type.
 */
import { assignments } from './activities/assign.ts';
import { books } from './activities/book.ts';
import { chats } from './activities/chat.ts';
import { choices } from './activities/choice.ts';
import { databases } from './activities/data.ts';
import { feedbacks } from './activities/feedback.ts';
import { folders } from './activities/folder.ts';
import { forums } from './activities/forum.ts';
import { glossaries } from './activities/glossary.ts';
import { h5pActivities } from './activities/h5pactivity.ts';
import { packages } from './activities/imscp.ts';
import { labels } from './activities/label.ts';
import { lessons } from './activities/lesson.ts';
import { tools } from './activities/lti.ts';
import { pages } from './activities/page.ts';
import { quizzes } from './activities/quiz.ts';
import { resources } from './activities/resource.ts';
import { scorms } from './activities/scorm.ts';
import { surveys } from './activities/survey.ts';
import { urls } from './activities/url.ts';
import { wikis } from './activities/wiki.ts';
import { workshops } from './activities/workshop.ts';
import type { ActivityPlan, CoursePlan } from './courses.ts';

/** A type that only a plugin of the site can show. */
const boats = (): ActivityPlan[] => [
  { type: 'boat', name: 'Book a boat', intro: '<p>Bring it back dry.</p>', completion: 2 },
];

/** A course with activities of every type: each type has ten ids, so that one more moves none of the others. */
export function summerCourse(now: number): CoursePlan {
  // Takes the first id of a block and stores the distance from 2000: the second page gets 2010 -
  // 2000 + 1 = 11. The place comes after the spread, so it replaces one that the activity brought
  // along. A list may hold ten activities at most, since an eleventh label would get place 10,
  // which belongs to the first page. A chat in talks.ts links to page 2010, so the blocks can't be
  // moved freely.
  const from = (id: number, activities: readonly ActivityPlan[]) =>
    activities.map((activity, index) => ({ ...activity, place: id - 2000 + index }));
  // The order of groupNames matters: the radio talks refer to groups by position, 0 for the blue
  // boat and 1 for the red one. The last two sections show two ways of being closed. One has a
  // restriction and the other isn't visible, and School.mayOpen turns students away from both
  // while it lets teachers in. "Programme" takes place 230, the first one after the block of the
  // boats.
  return {
    id: 20,
    shortname: 'COAST',
    fullname: 'One summer on the coast',
    summary: '<p>Six weeks, two boats and <em>every way to learn</em> that this school knows.</p>',
    category: 4,
    tags: ['boats', 'rock pools'],
    customFields: [{ name: 'Season', shortname: 'season', type: 'text', value: 'Summer' }],
    teachers: [4, 5],
    students: [3, 6, 7, 8, 9, 10, 11, 12, 13, 14],
    groupNames: ['Blue boat', 'Red boat'],
    sections: [
      {
        name: 'Before we leave',
        summary: '<p>Read this in the <strong>first week</strong>.</p>',
        activities: [
          ...from(2000, labels()),
          ...from(2010, pages()),
          ...from(2020, resources()),
          ...from(2030, folders()),
          ...from(2040, urls()),
        ],
      },
      {
        name: 'Read, watch and try',
        activities: [
          ...from(2050, books()),
          ...from(2060, packages()),
          ...from(2070, scorms()),
          ...from(2080, h5pActivities()),
          ...from(2090, tools()),
        ],
      },
      {
        name: 'Talk and write together',
        summary: '<p>Nobody knows the sea alone.</p>',
        activities: [
          ...from(2100, forums(now)),
          ...from(2110, chats(now)),
          ...from(2120, wikis()),
          ...from(2130, glossaries()),
          ...from(2140, databases(now)),
        ],
      },
      {
        name: 'Show what you can',
        activities: [
          ...from(2150, assignments(now)),
          ...from(2160, quizzes(now)),
          ...from(2170, lessons()),
          ...from(2180, workshops()),
        ],
      },
      {
        name: 'Tell us',
        activities: [
          ...from(2190, choices(now)),
          ...from(2200, feedbacks(now)),
          ...from(2210, surveys()),
          ...from(2220, boats()),
        ],
      },
      {
        name: 'The exhibition',
        restriction: 'Available from <strong>the last week</strong>',
        summary: '<p>Families are welcome.</p>',
        activities: [
          { type: 'page', name: 'Programme', place: 230, settings: { content: '<p>Doors open at five.</p>' } },
        ],
      },
      {
        name: 'Notes of the teachers',
        visible: false,
        activities: [{ type: 'page', name: 'Marking', settings: { content: '<p>Be generous.</p>' } }],
      },
    ],
  };
}
