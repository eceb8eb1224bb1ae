/*
 * Runs the calendar: views by month, day and coming weeks, a list by filters, single events, and
 * the form that creates, changes and deletes them. A world has one stored Calendar, and dates of
 * activities are worked out anew at each reading. allFor joins the two and leaves out what the
 * person may not see; the views and find() build on it, and eventRecord turns the result into an
 * answer. Changes act directly on the stored entries, so what allFor hands out must be those same
 * objects and not copies. Times are in seconds, and days are divided by the calendar's zone.
 */
import { defineCommand } from '../commands-of-areas.ts';
import { missingCapability, missingRecord, SiteError } from '../errors.ts';
import { escapeHtml } from '../escape.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, optional, record, text } from '../schema.ts';
import { firstEntries } from '../school/calendar.ts';
import type { Entry, EventType } from '../school/calendar.ts';
import type { Activity, Course } from '../school/courses.ts';
import { activitiesIn } from '../school/school.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';
import { eventId } from './timeline.ts';

interface Calendar {
  /**
   * The highest id given out so far. It is raised before each new entry and not lowered on
   * deletion, so an id isn't used twice.
   */
  last: number;
  /**
   * The list itself stays the same while its contents change, so entries are pushed and spliced in
   * place.
   */
  readonly entries: Entry[];
  /** The time zone in which people see the calendar on the site. */
  zone: string;
}

const calendars = memory((world): Calendar => ({
  last: 1000,
  entries: firstEntries(world.birth, world.school),
  zone: Intl.DateTimeFormat().resolvedOptions().timeZone,
}));

/** An entry, or the date of an activity. */
interface Shown {
  readonly id: number;
  readonly entry: Entry;
  /**
   * Set for the date of an activity, whose entry is not in the calendar and can't be edited there.
   */
  readonly activity?: Activity;
}

/**
 * The first word becomes the eventtype of the answer, the second completes the name, as in "Knots
 * closes" for a quiz. Other types of activity fall back to 'due' and 'is due'.
 */
const ACTIVITY_DATES: Readonly<Record<string, readonly [type: string, words: string]>> = {
  assign: ['due', 'is due'],
  quiz: ['close', 'closes'],
  choice: ['close', 'closes'],
};

/**
 * Returns a list so that flatMap drops activities without a numeric due date. The entry is made as
 * a course event and so passes through the same filters and records as stored ones.
 */
function dateOf(activity: Activity): Shown[] {
  const { due } = activity.settings;
  if (typeof due !== 'number') return [];
  const [, words] = ACTIVITY_DATES[activity.type] ?? ['due', 'is due'];
  const id = eventId(activity);
  const entry: Entry = {
    id,
    name: `${activity.name} ${words}`,
    description: activity.intro,
    location: '',
    timestart: due,
    timeduration: 0,
    type: 'course',
    courseId: activity.courseId,
    userId: 0,
  };
  return [{ id, entry, activity }];
}

function coursesFor({ world, person }: Call): Course[] {
  return person.manager ? world.school.courses : world.school.coursesOf(person);
}

/** The category and those around it. */
function lineOf({ school }: World, categoryId: number): number[] {
  const parent = school.categories.find(({ id }) => id === categoryId)?.parent;
  // Climbs from the category outwards: for category 5 inside top category 2 it gives [5, 2]. An id
  // that belongs to no category ends the climb, so a top category needs a parent that is defined
  // but matches none.
  return parent === undefined ? [] : [categoryId, ...lineOf({ school } as World, parent)];
}

function maySee(call: Call, { type, userId, courseId, groupId, categoryId }: Entry): boolean {
  const { world, person } = call;
  const course = courseId ? world.school.courses.find(({ id }) => id === courseId) : undefined;
  switch (type) {
    case 'site':
      return true;
    case 'user':
      return userId === person.id;
    case 'category':
      // An event of a category also reaches the courses in the categories below it: a course in 5,
      // which lies in 2, brings the events of both.
      return coursesFor(call).some(({ category }) => lineOf(world, category).includes(categoryId ?? 0));
    case 'course':
      return !!course && coursesFor(call).includes(course);
    case 'group':
      // Being in the course is not enough for a group event: the person must also belong to the
      // group or have the right to see all groups.
      return (
        !!course &&
        coursesFor(call).includes(course) &&
        (world.rights.has(person, 'site:accessallgroups', course) ||
          !!course.groups.find(({ id }) => id === groupId)?.members.has(person.id))
      );
  }
}

/** All that a person finds in their calendar, the earliest first. */
function allFor(call: Call): Shown[] {
  const { world, person } = call;
  // Being in a course doesn't open each activity in it, so dates are checked activity by activity.
  const dates = coursesFor(call)
    .flatMap(activitiesIn)
    .filter((activity) => world.school.mayOpen(person, activity))
    .flatMap(dateOf);
  const entries = calendars(world).entries.filter((entry) => maySee(call, entry));
  // The stored entry is passed on as it is, since changing and deleting look it up in the calendar
  // by identity. Events that start together are ordered by id, which keeps the order the same from
  // one call to the next.
  return [...dates, ...entries.map((entry) => ({ id: entry.id, entry }))].sort(
    (a, b) => a.entry.timestart - b.entry.timestart || a.id - b.id,
  );
}

/**
 * Lists the types a person may create at all. A courseId of 0 looks through all courses, so
 * teaching a single one is enough for 'course', and one with groups for 'group'.
 */
function typesFor({ world, person }: Call, courseId = 0): EventType[] {
  const { school } = world;
  const taught = (courseId ? [school.course(courseId)] : school.courses).filter(
    (course) => course.format !== 'site' && school.teaches(person, course),
  );
  return [
    'user',
    ...(person.manager ? (['site', 'category'] as const) : []),
    ...(taught.length ? (['course'] as const) : []),
    ...(taught.some(({ groups }) => groups.length) ? (['group'] as const) : []),
  ];
}

/**
 * Decides about one particular event: its owner for a personal one, a manager for the site or a
 * category, and a teacher of that very course for the rest.
 */
function mayChange(call: Call, { type, userId, courseId }: Pick<Entry, 'type' | 'userId' | 'courseId'>): boolean {
  if (type === 'user') return userId === call.person.id;
  if (type === 'site' || type === 'category') return call.person.manager;
  return !!courseId && call.world.school.teaches(call.person, call.world.school.course(courseId));
}

function eventRecord(call: Call, { entry, activity }: Shown) {
  const { world, root } = call;
  const { school } = world;
  const course = entry.courseId ? school.course(entry.courseId) : undefined;
  const category = school.categories.find(({ id }) => id === entry.categoryId);
  const group = course?.groups.find(({ id }) => id === entry.groupId);
  const mayEdit = !activity && mayChange(call, entry);
  const day = `${root}/calendar/view.php?view=day&amp;time=${entry.timestart}`;
  // Counts the whole series as it stands now, so the number falls when single events are deleted.
  // An entry without a repeatId gets null.
  const series = entry.repeatId && calendars(world).entries.filter(({ repeatId }) => repeatId === entry.repeatId);
  return {
    id: entry.id,
    name: show(call, entry.name),
    description: show(call, entry.description),
    descriptionformat: 1,
    location: entry.location,
    timestart: entry.timestart,
    timeduration: entry.timeduration,
    timesort: entry.timestart,
    timemodified: world.birth,
    visible: 1,
    formattedtime: `<a href="${day}">${new Date(entry.timestart * 1000).toISOString().slice(11, 16)}</a>`,
    eventtype: activity ? (ACTIVITY_DATES[activity.type]?.[0] ?? 'due') : entry.type,
    normalisedeventtype: entry.type,
    modulename: activity?.type ?? null,
    instance: activity?.instance ?? null,
    url: activity ? `${root}/mod/${activity.type}/view.php?id=${activity.id}` : `${day}#event_${entry.id}`,
    icon: { key: 'i/event', component: 'core', alttext: 'Event' },
    repeatid: entry.repeatId ?? null,
    eventcount: series ? series.length : null,
    ...(course && {
      course: {
        id: course.id,
        fullname: show(call, course.fullname),
        shortname: course.shortname,
        viewurl: `${root}/course/view.php?id=${course.id}`,
      },
    }),
    ...(category && { category: { id: category.id, name: category.name, nestedname: nameOf(world, category.id) } }),
    categoryid: entry.categoryId ?? null,
    groupid: entry.groupId ?? null,
    groupname: group?.name ?? null,
    userid: entry.userId || null,
    canedit: mayEdit,
    candelete: mayEdit,
  };
}

function nameOf(world: World, categoryId: number): string {
  // lineOf runs from the inside out, so the names are turned round to read from the outermost
  // category, as in "Sea / Boats".
  const names = lineOf(world, categoryId).map((one) => world.school.categories.find(({ id }) => id === one)?.name);
  return names.reverse().join(' / ');
}

// Days are those of the people's time zone on the site.

const formats = new Map<string, Intl.DateTimeFormat>();

/** The day on which a moment falls, such as "2026-05-04". */
function dayIn(zone: string, time: number): string {
  const known = formats.get(zone);
  // The Swedish locale writes dates as year-month-day, and dates in that form sort as plain text,
  // which the comparisons below rely on. Formats are kept by zone because making one is slow
  // compared with using it.
  const format = known ?? new Intl.DateTimeFormat('sv-SE', { timeZone: zone, dateStyle: 'short' });
  if (!known) formats.set(zone, format);
  return format.format(time * 1000);
}

/**
 * Builds and prints in UTC, so the zone of the machine can't shift the day. Months count from 1
 * here and from 0 in Date.
 */
const dateText = (year: number, month: number, day: number): string =>
  new Date(Date.UTC(year, month - 1, day)).toISOString().slice(0, 10);

/** An event that ends at midnight doesn't touch the next day. */
function lastDayOf(zone: string, { timestart, timeduration }: Entry): string {
  // An event from 22:00 with 7200 seconds ends at midnight; one second less puts its end at
  // 23:59:59 of the same day. Without a duration nothing is taken off, or an event at midnight
  // would end the day before it starts.
  return dayIn(zone, timeduration ? timestart + timeduration - 1 : timestart);
}

define('core_calendar_get_calendar_monthly_view', { year: int, month: int }, ({ year, month }, call) => {
  const { zone } = calendars(call.world);
  // Day 0 is the last day of the month before, and month, counted from 1, already points at the
  // next one for Date: (2026, 2, 0) gives 28 February.
  const length = new Date(Date.UTC(year, month, 0)).getUTCDate();
  const [from, to] = [dateText(year, month, 1), dateText(year, month, length)];
  // Works out the first and last day once for each event and keeps those that touch the month,
  // including ones that began earlier. The record is made here too, so an event over several days
  // is not built again for each day.
  const shown = allFor(call)
    .map((one) => ({ one, first: dayIn(zone, one.entry.timestart), last: lastDayOf(zone, one.entry) }))
    .filter(({ first, last }) => first <= to && last >= from)
    .map((found) => ({ ...found, event: eventRecord(call, found.one) }));
  const today = dayIn(zone, call.world.now());
  const days = Array.from({ length }, (_, index) => {
    const date = dateText(year, month, index + 1);
    const here = shown.filter(({ first, last }) => first <= date && last >= date);
    // A date without a time is read as UTC, hence getUTCDay. Sunday is 0 and Saturday 6, the two
    // values for which weekday % 6 is 0.
    const weekday = new Date(date).getUTCDay();
    return {
      mday: index + 1,
      wday: weekday,
      istoday: date === today,
      isweekend: weekday % 6 === 0,
      hasevents: here.length > 0,
      haslastdayofevent: here.some(({ first, last }) => last === date && first !== date),
      calendareventtypes: [...new Set(here.map(({ one }) => one.entry.type))],
      events: here.map(({ event }) => event),
    };
  });
  // Weeks begin on Monday here.
  const before = (days[0].wday + 6) % 7;
  const weeks = [];
  // Starts before the first day when the month doesn't begin on a Monday. May 2026 begins on a
  // Friday, so before is 4: the first week has four empty places and three days. In June 2026 the
  // last week starts at index 28 and needs 28 + 7 - 30 = 5 places after it.
  for (let index = -before; index < length; index += 7) {
    // The start is held at 0 because slice would count a negative one from the end of the month.
    const inside = days.slice(Math.max(0, index), index + 7);
    weeks.push({
      prepadding: Array.from({ length: Math.max(0, -index) }, (_, place) => place),
      postpadding: Array.from({ length: Math.max(0, index + 7 - length) }, (_, place) => place),
      days: inside,
    });
  }
  return { daynames: [1, 2, 3, 4, 5, 6, 0].map((dayno) => ({ dayno })), weeks };
});

define('core_calendar_get_calendar_day_view', { year: int, month: int, day: int }, ({ year, month, day }, call) => {
  const { zone } = calendars(call.world);
  const date = dateText(year, month, day);
  const here = allFor(call).filter(
    ({ entry }) => dayIn(zone, entry.timestart) <= date && lastDayOf(zone, entry) >= date,
  );
  return { events: here.map((one) => eventRecord(call, one)) };
});

/** The site looks three weeks ahead, and names ten events at most. */
define('core_calendar_get_calendar_upcoming_view', {}, (_, call) => {
  const now = call.world.now();
  // Measured by the end of the event, so one that is under way still counts as coming.
  const coming = allFor(call).filter(
    ({ entry }) => entry.timestart + entry.timeduration >= now && entry.timestart < now + 21 * 86400,
  );
  return { events: coming.slice(0, 10).map((one) => eventRecord(call, one)) };
});

const ids = optional(list(int), []);
const asked = record({ eventids: ids, courseids: ids, groupids: ids, categoryids: ids });
const NOTHING = { eventids: [], courseids: [], groupids: [], categoryids: [] };
const range = record({
  userevents: optional(bool, true),
  siteevents: optional(bool, true),
  timestart: optional(int, 0),
  timeend: optional(int, 0),
  ignorehidden: optional(bool, true),
});
/**
 * Takes the place of options when they are left out altogether. It repeats the defaults in range,
 * so the two must be changed together.
 */
const ALWAYS = { userevents: true, siteevents: true, timestart: 0, timeend: 0, ignorehidden: true };

define(
  'core_calendar_get_calendar_events',
  { events: optional(asked, NOTHING), options: optional(range, ALWAYS) },
  ({ events: { eventids, courseids, groupids, categoryids }, options }, call) => {
    const { userevents, siteevents, timestart: from, timeend: to } = options;
    // An event is wanted when its id is named or its type is asked for. Dates of activities have
    // type 'course' and so come with courseids, while a group's event needs its own group id and
    // doesn't come with the course.
    const isAsked = ({ id, entry: { type, courseId = 0, groupId = 0, categoryId = 0 } }: Shown): boolean =>
      eventids.includes(id) ||
      (type === 'user' && userevents) ||
      (type === 'site' && siteevents) ||
      (type === 'course' && courseids.includes(courseId)) ||
      (type === 'group' && groupids.includes(groupId)) ||
      (type === 'category' && categoryids.includes(categoryId));
    const found = allFor(call)
      .filter(isAsked)
      .filter(({ id, entry: { timestart, timeduration } }) => {
        // A limit of 0 leaves that end open. Events that merely overlap the range count as inside,
        // and those named by id are returned whatever their time.
        const isInside = (!to || timestart <= to) && (!from || timestart + timeduration >= from);
        return isInside || eventids.includes(id);
      });
    return {
      events: found.map((one) => {
        const { name, description, eventtype, timestart, timeduration, modulename, categoryid, groupid, userid } =
          eventRecord(call, one);
        return {
          id: one.id,
          name,
          description,
          format: 1,
          eventtype,
          timestart,
          timeduration,
          modulename,
          courseid: one.entry.courseId ?? null,
          categoryid,
          groupid,
          userid,
          repeatid: one.entry.repeatId ?? null,
          instance: one.activity?.instance ?? null,
          visible: 1,
          timemodified: call.world.birth,
        };
      }),
      warnings: [],
    };
  },
);

/**
 * Searches what the person can see, so an event hidden from them gives the same error as one that
 * doesn't exist.
 */
function find(call: Call, id: number): Shown {
  const found = allFor(call).find((one) => one.id === id);
  if (!found) throw missingRecord('data record in database table event.');
  return found;
}

define('core_calendar_get_calendar_event_by_id', { eventid: int }, ({ eventid }, call) => ({
  event: eventRecord(call, find(call, eventid)),
  warnings: [],
}));

define('core_calendar_get_allowed_event_types', { courseid: optional(int, 0) }, ({ courseid }, call) => ({
  allowedeventtypes: typesFor(call, courseid),
  warnings: [],
}));

/**
 * The names a form may contain. Submitting refuses the whole form when it finds another, so a new
 * field has to be added here before a client sends it.
 */
const FIELDS = [
  'id',
  'userid',
  'visible',
  'instance',
  'name',
  'timestart',
  'eventtype',
  'location',
  'courseid',
  'groupcourseid',
  'groupid',
  'categoryid',
  'description[text]',
  'description[format]',
  'description[itemid]',
  'duration',
  'timedurationuntil',
  'timedurationminutes',
  'repeat',
  'repeats',
  'repeatid',
  'repeateditall',
  'sesskey',
  '_qf__core_calendar_local_event_forms_create',
  '_qf__core_calendar_local_event_forms_update',
];

/** What a form says of an entry, or nothing when the form is refused. */
function readForm(call: Call, form: URLSearchParams): Omit<Entry, 'id' | 'userId'> | undefined {
  // A missing field counts as 0, and text that is no number becomes NaN, which as a start time
  // fails the test timestart > 0.
  const number = (name: string) => Number(form.get(name) ?? 0);
  const { school } = call.world;
  const name = (form.get('name') ?? '').trim();
  const timestart = number('timestart');
  const type = form.get('eventtype') as EventType;
  // Course and group events name their course in different fields. For other types it is 0, so a
  // course left over in the form is ignored.
  const courseId = type === 'course' ? number('courseid') : type === 'group' ? number('groupcourseid') : 0;
  const course = courseId ? school.courses.find((one) => one.id === courseId) : undefined;
  const groupId = type === 'group' ? number('groupid') : 0;
  const categoryId = type === 'category' ? number('categoryid') : 0;
  const duration = number('duration');
  // Duration 1 gives the moment of the end, 2 a number of minutes, so 90 becomes 5400 seconds;
  // otherwise the event has no length. An end at or before the start gives 0 or less, which
  // isComplete refuses.
  const timeduration =
    duration === 1 ? number('timedurationuntil') - timestart : duration === 2 ? number('timedurationminutes') * 60 : 0;
  // Checks that the ids exist and fit together, such as a group that belongs to the chosen course.
  // Whether this person may use them is left to the caller.
  const isComplete =
    name &&
    timestart > 0 &&
    (!['course', 'group'].includes(type) || course) &&
    (type !== 'group' || course?.groups.some((group) => group.id === groupId)) &&
    (type !== 'category' || school.categories.some((one) => one.id === categoryId)) &&
    (duration === 0 || timeduration > 0) &&
    (!number('repeat') || (number('repeats') >= 1 && number('repeats') <= 99));
  // The name is escaped because it was typed as plain text and is later shown as markup. Ids of 0
  // become undefined, so that records report them as null.
  return isComplete
    ? {
        name: escapeHtml(name),
        description: form.get('description[text]') ?? '',
        location: form.get('location') ?? '',
        timestart,
        timeduration,
        type,
        courseId: courseId || undefined,
        groupId: groupId || undefined,
        categoryId: categoryId || undefined,
      }
    : undefined;
}

define('core_calendar_submit_create_update_form', { formdata: text }, ({ formdata }, call) => {
  const calendar = calendars(call.world);
  const form = new URLSearchParams(formdata);
  const unknown = [...form.keys()].filter((name) => !FIELDS.includes(name));
  if (unknown.length) throw new SiteError('invalidparameter', `Unknown fields: ${unknown.join(', ')}`);
  const id = Number(form.get('id') ?? 0);
  // The form must carry the marker for what it means to do: an id calls for the update marker, no
  // id or 0 for the create one.
  if (form.get(`_qf__core_calendar_local_event_forms_${id ? 'update' : 'create'}`) !== '1') {
    return { validationerror: true };
  }
  const values = readForm(call, form);
  if (!values) return { validationerror: true };
  const userId = call.person.id;
  // The first check is about the type in general, the second about the chosen course. Someone who
  // teaches course 2 passes the first with an event for course 3 but not the second.
  if (!typesFor(call).includes(values.type) || !mayChange(call, { ...values, userId })) {
    throw missingCapability('calendar:manageentries');
  }

  const changed = id ? find(call, id).entry : undefined;
  if (!changed) {
    const weeks = form.get('repeat') === '1' ? Number(form.get('repeats')) : 1;
    // Fixed before the loop raises the counter, since the first event's id also names the series.
    // With last at 1000 and three weeks, the ids are 1001 to 1003 and all three carry repeatId
    // 1001.
    const first = calendar.last + 1;
    for (let week = 0; week < weeks; week++) {
      const start = new Date(values.timestart * 1000);
      // Moves by calendar days rather than by seconds, so the local hour stays the same when the
      // clocks change between two weeks.
      start.setDate(start.getDate() + 7 * week);
      calendar.entries.push({
        ...values,
        timestart: start.getTime() / 1000,
        id: ++calendar.last,
        userId,
        ...(weeks > 1 && { repeatId: first }),
      });
    }
    return { event: eventRecord(call, find(call, first)), validationerror: false };
  }
  // Dates of activities are made on the fly and so are not found in the list. The rights are
  // checked here against the event as it was; above, they were checked against what it is to
  // become.
  if (!calendar.entries.includes(changed) || !mayChange(call, changed)) {
    throw missingCapability('calendar:manageentries');
  }
  // Must be worked out before anything is assigned, because the assignment overwrites the old
  // start.
  const moved = values.timestart - changed.timestart;
  const all =
    form.get('repeateditall') === '1' && changed.repeatId
      ? calendar.entries.filter(({ repeatId }) => repeatId === changed.repeatId)
      : [changed];
  // Shifts each event by the same amount instead of giving all one start: a move from 10:00 to
  // 11:00 adds 3600 to each, and they keep their weeks. The values hold no id, userId or repeatId,
  // so those stay.
  for (const entry of all) Object.assign(entry, values, { timestart: entry.timestart + moved });
  return { event: eventRecord(call, find(call, id)), validationerror: false };
});

define(
  'core_calendar_delete_calendar_events',
  { events: list(record({ eventid: int, repeat: bool })) },
  ({ events }, call) => {
    const { entries } = calendars(call.world);
    for (const { eventid, repeat } of events) {
      const { entry } = find(call, eventid);
      if (!entries.includes(entry) || !mayChange(call, entry)) throw missingCapability('calendar:manageentries');
      // Collects the events first and removes them afterwards, so the list isn't altered while it
      // is being searched. Without repeat just the one event goes, even if it belongs to a series.
      const gone = entries.filter(
        (one) => one === entry || (repeat && entry.repeatId && one.repeatId === entry.repeatId),
      );
      for (const one of gone) entries.splice(entries.indexOf(one), 1);
    }
    return null;
  },
);

/** What happens to the calendar while others have it on their devices. */
defineCommand<{
  /** The time zone in which the site divides days. */
  zone?: string;
  /** What a colleague changes in an event. */
  change?: Partial<Entry> & { id: number };
  /**
   * The id of a single entry; others of its series stay.
   */
  remove?: number;
  /** Events of the site for a whole month, to measure with. */
  fill?: { year: number; month: number; count: number };
}>('calendar', ['zone', 'change', 'remove', 'fill'], (world, { zone, change, remove, fill }) => {
  const calendar = calendars(world);
  const { entries } = calendar;
  calendar.zone = zone ?? calendar.zone;
  // Without a change, or with an unknown id, nothing is found and nothing happens. The given
  // fields are laid over the stored entry, and the rest keep their values.
  const changed = entries.find(({ id }) => id === change?.id);
  if (changed) Object.assign(changed, change);
  const place = entries.findIndex(({ id }) => id === remove);
  // The test matters because splice(-1, 1) would take the last entry when the id isn't found.
  if (place >= 0) entries.splice(place, 1);
  for (let count = 0; fill && count < fill.count; count++) {
    // Spreads the events over the month and starts again at day 1 when it is full: in a month of
    // 30 days, count 29 falls on day 30 and count 30 on day 1. The hours run from 8 to 17, and
    // every third event belongs to course 2.
    const day = 1 + (count % new Date(fill.year, fill.month, 0).getDate());
    entries.push({
      id: ++calendar.last,
      name: `Guided tour ${count + 1}`,
      description: '<p>Meet at the gate.</p>',
      location: 'Gate',
      timestart: new Date(fill.year, fill.month - 1, day, 8 + (count % 10)).getTime() / 1000,
      timeduration: 1800,
      type: (['site', 'user', 'course'] as const)[count % 3],
      courseId: count % 3 === 2 ? 2 : undefined,
      userId: 3,
    });
  }
});
