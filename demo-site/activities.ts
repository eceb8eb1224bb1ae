import { fileRecord } from './files.ts';
import type { StoredFile } from './files.ts';
import { define } from './registry.ts';
import type { Call } from './registry.ts';
import { int, list, optional } from './schema.ts';
import type { Activity } from './school/courses.ts';
import type { Person } from './school/people.ts';
import { activitiesIn, context } from './school/school.ts';
import { show } from './texts.ts';
import { visited } from './visits.ts';
import { memory } from './world.ts';
import type { World } from './world.ts';

// What all types of activities have in common. README.md shows how a new type uses it.

export interface Warning {
  readonly item: string;
  readonly itemid: number;
  readonly warningcode: string;
  readonly message: string;
}

/** Where the files of an activity's area lie. */
export function areaOf(activity: Activity, area: string, itemId?: number) {
  return { contextId: context.activity(activity.id), component: `mod_${activity.type}`, area, itemId };
}

/** What the record of every activity holds, whatever its type. */
export function commonFields(call: Call, activity: Activity) {
  return {
    id: activity.instance,
    coursemodule: activity.id,
    course: activity.courseId,
    name: show(call, activity.name),
    intro: show(call, activity.intro, areaOf(activity, 'intro')),
    introformat: 1,
    introfiles: call.world.files.list(areaOf(activity, 'intro')).map((file) => fileRecord(call.root, file)),
    section: activity.sectionId % 100,
    visible: Number(activity.visible),
    groupmode: activity.groupMode,
    groupingid: 0,
  };
}

/** The activities of a type that the caller may open, in some courses or in all of their own. */
export function activitiesFor(call: Call, type: string, courseIds: readonly number[]) {
  const { school } = call.world;
  const warnings: Warning[] = [];
  const courses = courseIds.length
    ? courseIds.flatMap((id) => {
        const course = school.courses.find((one) => one.id === id);
        if (course && school.mayEnter(call.person, course)) return [course];
        warnings.push({ item: 'course', itemid: id, warningcode: '1', message: 'No access rights in course context' });
        return [];
      })
    : school.coursesOf(call.person);
  const activities = courses
    .flatMap(activitiesIn)
    .filter((activity) => activity.type === type && school.mayOpen(call.person, activity));
  return { activities, warnings };
}

/** `mod_..._by_courses`: the records of a type under `key`; `more` adds what only this type has. */
export function defineByCourses(
  name: string,
  type: string,
  key: string,
  more: (call: Call, activity: Activity) => object = () => ({}),
): void {
  define(name, { courseids: optional(list(int), []) }, ({ courseids }, call) => {
    const { activities, warnings } = activitiesFor(call, type, courseids);
    const records = activities.map((activity) => ({ ...commonFields(call, activity), ...more(call, activity) }));
    return { [key]: records, warnings };
  });
}

/** Somebody opened an activity: it counts as recently used, and is done when that is enough. */
export function viewed({ world, person }: Call, activity: Activity) {
  visited(world, person, activity);
  world.progress.fulfil(person, activity, 'viewed');
  return { status: true, warnings: [] };
}

/** `mod_..._view_...`, for functions that take nothing but the activity's own id. */
export function defineView(name: string, type: string, argument: string): void {
  define(name, { [argument]: int }, (args, call) =>
    viewed(call, call.world.school.openInstance(call.person, type, args[argument])),
  );
}

/** A file as `core_course_get_contents` lists it. */
export function contentEntry(root: string, activity: Activity, file: StoredFile) {
  return { type: 'file', ...fileRecord(root, file), ...authorship(activity) };
}

export function authorship(activity: Activity) {
  return { timecreated: activity.changed, sortorder: 0, userid: 4, author: 'Daniel Weiss', license: 'unknown' };
}

type Entry = Readonly<Record<string, unknown>> & { readonly filesize: number; readonly timemodified: number };
type Contents = (call: Call, activity: Activity) => Entry[];

const contents = new Map<string, Contents>();

/** Says what `core_course_get_contents` lists for a type; without it the files of its area "content". */
export function defineContents(type: string, make: Contents): void {
  contents.set(type, make);
}

export function contentsOf(call: Call, activity: Activity): Entry[] {
  const make = contents.get(activity.type);
  if (make) return make(call, activity);
  return call.world.files.list(areaOf(activity, 'content', 0)).map((file) => contentEntry(call.root, activity, file));
}

interface Change {
  readonly activityId: number;
  /** As `core_course_check_updates` names it: "discussions", "submissions" ... */
  readonly name: string;
  /** Whose download it makes outdated; 0 for everybody's. */
  readonly personId: number;
  readonly time: number;
}

const changes = memory((): Change[] => []);

/** Tells `core_course_check_updates` that people wrote something, for everybody or only for one of them. */
export function noteChange(world: World, activity: Activity, name: string, person?: Person): void {
  changes(world).push({ activityId: activity.id, name, personId: person?.id ?? 0, time: world.now() });
}

/** What changed in an activity after a moment, for one person. */
export function changesOf(world: World, person: Person, activity: Activity, since: number) {
  const files = (areas: readonly string[]) =>
    Math.max(
      0,
      ...world.files
        .in(context.activity(activity.id))
        .flatMap((one) => (areas.includes(one.area) ? [one.changed] : [])),
    );
  const times = new Map([
    ['configuration', activity.changed],
    ['introfiles', files(['intro'])],
    ['contentfiles', files(['content', 'chapter', 'package'])],
    ['introattachmentfiles', files(['introattachment'])],
  ]);
  for (const { activityId, name, personId, time } of changes(world)) {
    if (activityId === activity.id && (!personId || personId === person.id)) times.set(name, time);
  }
  return [...times].filter(([, time]) => time > since).map(([name, timeupdated]) => ({ name, timeupdated }));
}
