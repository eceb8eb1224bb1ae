import { noteChange } from './activities.ts';
import type { Activity } from './school/courses.ts';
import type { Person } from './school/people.ts';
import { memory } from './world.ts';
import type { World } from './world.ts';

export interface Grade {
  /** Points, or the place in the scale from 1 on. */
  readonly raw: number;
  /** HTML */
  readonly feedback: string;
  readonly time: number;
}

/** Grades by "activity item person"; item 0 is the activity's own grade, 1000 and following are its outcomes. */
const grades = memory((world) => {
  const all = new Map<string, Grade>();
  const [student, graded] = [world.accounts.find('student')!, ['Food webs', 'Slopes', 'Mein Zimmer']];
  const activities = world.school.courses.flatMap((course) => course.sections.flatMap((one) => one.activities));
  for (const [index, activity] of activities.filter((one) => graded.includes(one.name)).entries()) {
    const time = world.birth - (index + 1) * 86400;
    all.set(`${activity.id} 0 ${student.id}`, { raw: 72.5 + index * 9, feedback: '<p>Well done.</p>', time });
  }
  return all;
});

export function gradeOf(world: World, person: Person, activity: Activity, item = 0): Grade | undefined {
  return grades(world).get(`${activity.id} ${item} ${person.id}`);
}

/** Puts a grade into the gradebook, or takes it out again with `null`. */
export function giveGrade(
  world: World,
  person: Person,
  activity: Activity,
  raw: number | null,
  { feedback = '', item = 0 } = {},
): void {
  const key = `${activity.id} ${item} ${person.id}`;
  if (raw === null) grades(world).delete(key);
  else grades(world).set(key, { raw, feedback, time: world.now() });
  noteChange(world, activity, 'grades', person);
  if (raw !== null && !item) world.progress.fulfil(person, activity, 'graded');
}
