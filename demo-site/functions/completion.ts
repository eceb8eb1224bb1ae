/*
 * Reads and changes whether a person has completed single activities. One function lets the caller
 * tick an activity on or off by hand, the other lists the state of a course's tracked activities
 * for a given account. The list takes each state from `completionOf`, which is exported so that
 * other answers can hold the same four fields.
 */
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import { bool, int } from '../schema.ts';
import type { Activity } from '../school/courses.ts';
import type { Person } from '../school/people.ts';
import { activitiesIn } from '../school/school.ts';
import type { World } from '../world.ts';

export function completionOf({ progress, school }: World, person: Person, activity: Activity) {
  const { state, time } = progress.of(person, activity);
  // State 0 forces the time to 0, whatever time the progress record holds.
  return { state, timecompleted: state ? time : 0, overrideby: null, valueused: school.isAwaited(activity) };
}

define(
  'core_completion_update_activity_completion_status_manually',
  { cmid: int, completed: bool },
  ({ cmid, completed }, { world, person }) => {
    const activity = world.school.open(person, cmid);
    // Only mode 1 may be ticked by hand; this must come before `progress.set`.
    if (activity.completion !== 1) {
      throw new SiteError('cannotmanualctrack', 'The activity’s completion can’t be changed by hand');
    }
    world.progress.set(person, activity, completed ? 1 : 0);
    return { status: true, warnings: [] };
  },
);

define(
  'core_completion_get_activities_completion_status',
  { courseid: int, userid: int },
  ({ courseid, userid }, { world, person }) => {
    const course = world.school.enter(person, courseid);
    // From here on `whose` counts, not the caller: activities closed to that account are left out.
    const whose = world.accountSeenBy(person, userid, course);
    return {
      statuses: activitiesIn(course)
        .filter((activity) => activity.completion && world.school.mayOpen(whose, activity))
        .map((activity) => ({
          cmid: activity.id,
          modname: activity.type,
          instance: activity.instance,
          tracking: activity.completion,
          ...completionOf(world, whose, activity),
        })),
      warnings: [],
    };
  },
);
