import { noteChange } from './activities.ts';
import type { Activity } from './school/courses.ts';
import type { Person } from './school/people.ts';
import { activitiesIn } from './school/school.ts';
import { memory } from './world.ts';
import type { World } from './world.ts';

export interface Grade {
  /** Points, or the place in the scale from 1 on. */
  readonly raw: number;
  /** HTML */
  readonly feedback: string;
  readonly time: number;
}

/** What was graded before the world began: person, activity, points or place in the scale, item. */
const FIRST: readonly (readonly [username: string, activity: string, raw: number, feedback: string, item?: number])[] =
  [
    ['student', 'Food webs', 72.5, '<p>Look again at question 4.</p>'],
    ['student', 'Slopes', 81.5, ''],
    ['student', 'Mein Zimmer', 90.5, '<p>Sehr schön! Nur die <em>Kommas</em> fehlen.</p>'],
    ['student', 'Microscope in the lab', 64, '<p>Keep both eyes open.</p>'],
    ['yuki', 'A drawing from nature', 3, '<p>One can smell the sea.</p>'],
    ['yuki', 'A drawing from nature', 2, '', 1000],
    ['omar', 'Food webs', 95, ''],
    ['student', 'Essay on the tides', 84, '<p>Clear and honest. <strong>Name your sources</strong> next time.</p>'],
    ['student', 'Your transect, counted again', 41, '<p>Count again, slowly.</p>'],
    ['omar', 'Report of your survey', 77, '<p>What about the shoe?</p>'],
  ];

/** Grades by "activity item person"; item 0 is the activity's own grade, 1000 and following are its outcomes. */
const grades = memory((world) => {
  const activities = new Map(world.school.courses.flatMap(activitiesIn).map((one) => [one.name, one]));
  return new Map<string, Grade>(
    FIRST.map(([username, name, raw, feedback, item = 0], index) => [
      `${activities.get(name)!.id} ${item} ${world.accounts.find(username)!.id}`,
      { raw, feedback, time: world.birth - (index + 1) * 86400 },
    ]),
  );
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
