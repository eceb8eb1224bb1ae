/*
 * Remembers when people were last in courses and activities, in one map per world. `visited`
 * writes into the map and the other two functions read it, so `visits(world)` has to give the same
 * map each time. It starts with some past visits of the student.
 */
import type { Activity, Course } from './school/courses.ts';
import type { Person } from './school/people.ts';
import { memory } from './world.ts';
import type { World } from './world.ts';

/** When somebody was last in a course or an activity, by "person course" and "person activity". */
const visits = memory((world) => {
  const student = world.accounts.find('student')!;
  const courses = world.school.coursesOf(student);
  const times = new Map<string, number>();
  for (const [index, course] of courses.entries()) {
    // Later courses lie further back: 600 before the world's birth for the first, 90,600 for the
    // second, 180,600 for the third.
    const time = world.birth - index * 90_000 - 600;
    const [first] = course.sections.flatMap((section) => section.activities);
    times.set(`${student.id} course ${course.id}`, time);
    // A course without activities has no first one.
    if (first) times.set(`${student.id} activity ${first.id}`, time);
  }
  return times;
});

export function visited(world: World, person: Person, place: Course | Activity): void {
  // Only activities have a `courseId`. Opening one counts as a visit to its course too.
  if ('courseId' in place) {
    visits(world).set(`${person.id} activity ${place.id}`, world.now());
    visits(world).set(`${person.id} course ${place.courseId}`, world.now());
  } else {
    visits(world).set(`${person.id} course ${place.id}`, world.now());
  }
}

export function lastVisit(world: World, person: Person, course: Course): number {
  // 0 stands for no visit, and is earlier than any real time.
  return visits(world).get(`${person.id} course ${course.id}`) ?? 0;
}

/** Numbers and times of the activities a person opened, the latest first. */
export function visitedActivities(world: World, person: Person): { readonly id: number; readonly time: number }[] {
  // The spaces belong to the key: with them, person 1 doesn't match the keys of person 12. What
  // follows is the activity's number.
  const start = `${person.id} activity `;
  return [...visits(world)]
    .filter(([key]) => key.startsWith(start))
    .map(([key, time]) => ({ id: Number(key.slice(start.length)), time }))
    .sort((a, b) => b.time - a.time);
}
