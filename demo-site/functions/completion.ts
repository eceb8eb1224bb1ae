import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import { bool, int, optional } from '../schema.ts';
import type { Activity, Course } from '../school/courses.ts';
import type { Person } from '../school/people.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';

interface Done {
  /** 0 not done, 1 done, 2 done and passed, 3 done and failed. */
  readonly state: number;
  readonly time: number;
}

/** Who has done what: the student is halfway through the first weeks of every course. */
const done = memory((world) => {
  const states = new Map<string, Done>();
  const student = world.accounts.find('student')!;
  for (const course of world.school.coursesOf(student)) {
    const tracked = course.sections
      .flatMap((section) => section.activities)
      .filter((activity) => activity.completion && !activity.settings.due);
    for (const activity of tracked.slice(0, Math.floor(tracked.length / 2))) {
      states.set(`${activity.id} ${student.id}`, { state: 1, time: world.birth - 86400 });
    }
  }
  return states;
});

export function setCompletion(world: World, person: Person, activity: Activity, state: number): void {
  done(world).set(`${activity.id} ${person.id}`, { state, time: world.now() });
}

export function completionOf(world: World, person: Person, activity: Activity) {
  const { state, time } = done(world).get(`${activity.id} ${person.id}`) ?? { state: 0, time: 0 };
  return { state, timecompleted: state ? time : 0, tracking: activity.completion, overrideby: null, valueused: false };
}

/** Whole percent, or null where nobody's progress is followed. */
export function progressOf(world: World, person: Person, course: Course): number | null {
  const tracked = course.sections
    .flatMap((section) => section.activities)
    .filter((activity) => activity.completion && activity.visible);
  if (!course.completion || !tracked.length || !course.members.has(person.id)) return null;
  const finished = tracked.filter((activity) => [1, 2].includes(completionOf(world, person, activity).state));
  return Math.round((100 * finished.length) / tracked.length);
}

define(
  'core_completion_update_activity_completion_status_manually',
  { cmid: int, completed: bool },
  ({ cmid, completed }, { world, person }) => {
    const activity = world.school.open(person, cmid);
    if (activity.completion !== 1) {
      throw new SiteError('cannotmanualctrack', 'The activity’s completion can’t be changed by hand');
    }
    setCompletion(world, person, activity, Number(completed));
    return { status: true, warnings: [] };
  },
);

define(
  'core_completion_get_activities_completion_status',
  { courseid: int, userid: optional(int, 0) },
  ({ courseid, userid }, { world, person }) => {
    const course = world.school.enter(person, courseid);
    const whose = world.accountSeenBy(person, userid, course);
    const activities = course.sections.flatMap((section) => section.activities);
    return {
      statuses: activities
        .filter((activity) => activity.completion && world.school.mayOpen(whose, activity))
        .map((activity) => ({
          cmid: activity.id,
          modname: activity.type,
          instance: activity.instance,
          ...completionOf(world, whose, activity),
        })),
      warnings: [],
    };
  },
);
