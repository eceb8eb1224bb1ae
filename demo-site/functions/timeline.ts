import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, list, optional } from '../schema.ts';
import type { Activity, Course } from '../school/courses.ts';
import { show } from '../texts.ts';

interface Due {
  readonly activity: Activity;
  readonly course: Course;
  readonly time: number;
}

const ACTIONS: Readonly<Record<string, readonly [string, string]>> = {
  assign: ['is due', 'Add submission'],
  quiz: ['closes', 'Attempt quiz now'],
  choice: ['closes', 'View choices'],
};

/** What a person still has to do, the earliest first. */
function dueFor({ world, person }: Call, courses = world.school.coursesOf(person)): Due[] {
  return courses
    .flatMap((course) =>
      course.sections.flatMap((section) => section.activities).map((activity) => ({ activity, course })),
    )
    .flatMap(({ activity, course }) =>
      typeof activity.settings.due === 'number' ? [{ activity, course, time: activity.settings.due }] : [],
    )
    .filter(({ activity }) => world.school.mayOpen(person, activity) && !world.progress.of(person, activity).state)
    .sort((a, b) => a.time - b.time || a.activity.id - b.activity.id);
}

/** The number of an activity's date in the timeline and in the calendar. */
export function eventId(activity: Activity): number {
  return 60_000 + activity.id;
}

function eventRecord(call: Call, { activity, course, time }: Due) {
  const url = `${call.root}/mod/${activity.type}/view.php?id=${activity.id}`;
  const [verb, action] = ACTIONS[activity.type] ?? ['is due', 'View'];
  return {
    id: eventId(activity),
    name: `${show(call, activity.name)} ${verb}`,
    description: show(call, activity.intro),
    descriptionformat: 1,
    location: '',
    categoryid: null,
    groupid: null,
    userid: null,
    repeatid: null,
    eventcount: null,
    component: `mod_${activity.type}`,
    modulename: activity.type,
    instance: activity.instance,
    eventtype: 'due',
    timestart: time,
    timeduration: 0,
    timesort: time,
    visible: 1,
    timemodified: activity.changed,
    icon: { key: 'icon', component: activity.type, alttext: 'Activity event' },
    course: {
      id: course.id,
      fullname: show(call, course.fullname),
      shortname: course.shortname,
      fullnamedisplay: show(call, course.fullname),
      viewurl: `${call.root}/course/view.php?id=${course.id}`,
    },
    url,
    action: { name: action, url, itemcount: 1, actionable: time > call.world.now(), showitemcount: false },
  };
}

function pageOf(call: Call, due: readonly Due[], from: number, to: number, after: number, limit: number) {
  if (limit < 1 || limit > 50) throw new SiteError('limitnumtoolarge', 'Limit must be between 1 and 50 (inclusive)');
  const inside = due.filter(({ time }) => time >= from && (!to || time <= to));
  const start = after ? inside.findIndex(({ activity }) => eventId(activity) === after) + 1 : 0;
  const events = inside.slice(start, start + limit).map((one) => eventRecord(call, one));
  return { events, firstid: events[0]?.id ?? 0, lastid: events.at(-1)?.id ?? 0 };
}

define(
  'core_calendar_get_action_events_by_timesort',
  {
    timesortfrom: optional(int, 0),
    timesortto: optional(int, 0),
    aftereventid: optional(int, 0),
    limitnum: optional(int, 20),
  },
  ({ timesortfrom, timesortto, aftereventid, limitnum }, call) =>
    pageOf(call, dueFor(call), timesortfrom, timesortto, aftereventid, limitnum),
);

define(
  'core_calendar_get_action_events_by_course',
  {
    courseid: int,
    timesortfrom: optional(int, 0),
    timesortto: optional(int, 0),
    aftereventid: optional(int, 0),
    limitnum: optional(int, 20),
  },
  ({ courseid, timesortfrom, timesortto, aftereventid, limitnum }, call) => {
    const due = dueFor(call, [call.world.school.enter(call.person, courseid)]);
    return pageOf(call, due, timesortfrom, timesortto, aftereventid, limitnum);
  },
);

define(
  'core_calendar_get_action_events_by_courses',
  { courseids: list(int), timesortfrom: optional(int, 0), timesortto: optional(int, 0), limitnum: optional(int, 10) },
  ({ courseids, timesortfrom, timesortto, limitnum }, call) => ({
    groupedbycourse: courseids.map((courseid) => {
      const due = dueFor(call, [call.world.school.enter(call.person, courseid)]);
      return { courseid, ...pageOf(call, due, timesortfrom, timesortto, 0, limitnum) };
    }),
  }),
);
