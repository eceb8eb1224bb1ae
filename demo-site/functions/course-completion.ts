/*
 * Tells whether a student has completed a course as a whole, and lets students declare a course
 * finished themselves. Both functions first go through `tracked`, which settles the course and the
 * account, and both use the `finished` memory: one writes the time of the declaration, the other
 * reads it. A status is a list of criteria, one for the declaration and one for each activity that
 * counts.
 */
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int } from '../schema.ts';
import type { Course } from '../school/courses.ts';
import type { Person } from '../school/people.ts';
import { activitiesIn } from '../school/school.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';

/** When people said that they have finished a course, by "course person". */
const finished = memory(() => new Map<string, number>());

const SELF = 1;
const ACTIVITY = 4;

function criteria(call: Call, course: Course, whose: Person) {
  const { world } = call;
  const state = (done: boolean) => (done ? 'Yes' : 'No');
  // Without an entry the time is 0, which makes the criterion incomplete and its `timecompleted`
  // null.
  const time = finished(world).get(`${course.id} ${whose.id}`) ?? 0;
  const self = {
    type: SELF,
    title: 'Self completion',
    status: state(!!time),
    complete: !!time,
    timecompleted: time || null,
    details: {
      type: 'Self completion',
      criteria: 'Self completion',
      requirement: 'Marking yourself complete',
      status: '',
    },
  };
  // An activity counts only if it is tracked, visible and has a maximum grade other than 0.
  const needed = activitiesIn(course).filter(({ completion, visible, maxGrade }) => completion && visible && maxGrade);
  const activities = needed.map((activity) => {
    const done = world.progress.isDone(whose, activity);
    const link = `<a href="${call.root}/mod/${activity.type}/view.php?id=${activity.id}">${show(call, activity.name)}</a>`;
    return {
      type: ACTIVITY,
      title: 'Activity completion',
      status: state(done),
      complete: done,
      timecompleted: done ? world.progress.of(whose, activity).time : null,
      details: {
        type: 'Activity completion',
        criteria: link,
        requirement: activity.doneWhen === 'graded' ? 'Achieving grade' : 'Marking as done',
        status: done ? 'Completed' : '',
      },
    };
  });
  return [self, ...activities];
}

/**
 * Fails with the same error for a course without completion, for somebody who isn't a member and
 * for a member who isn't a student.
 */
function tracked({ world, person }: Call, courseId: number, userId: number): { course: Course; whose: Person } {
  const course = world.school.enter(person, courseId);
  const whose = world.accountSeenBy(person, userId, course);
  if (!course.completion || course.members.get(whose.id)?.role !== 'student') {
    throw new SiteError('usernotenroled', 'User is not enrolled in this course');
  }
  return { course, whose };
}

define('core_completion_get_course_completion_status', { courseid: int, userid: int }, ({ courseid, userid }, call) => {
  const { course, whose } = tracked(call, courseid, userid);
  const completions = criteria(call, course, whose);
  // The self criterion is in every list, so a course without counting activities isn't complete
  // either until the student says so.
  const completed = completions.every((one) => one.complete);
  return { completionstatus: { completed, aggregation: 1, completions }, warnings: [] };
});

define('core_completion_mark_course_self_completed', { courseid: int }, ({ courseid }, call) => {
  const { course, whose } = tracked(call, courseid, call.person.id);
  // Must be put together as in `criteria`, course first, or the entry wouldn't be found there.
  const key = `${course.id} ${whose.id}`;
  if (finished(call.world).has(key))
    throw new SiteError('useralreadymarkedcomplete', 'User is already marked complete');
  finished(call.world).set(key, call.world.now());
  return { status: true, warnings: [] };
});
