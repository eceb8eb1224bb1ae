/*
 * Tells clients which groups of a course somebody belongs to or may choose, and gives two commands
 * that change them. The commands edit the group lists and member sets of the school in place, so
 * the functions below read the new state at their next call. Both group lists go out through
 * groupRecord.
 */
import { defineCommand } from '../commands-of-areas.ts';
import { define } from '../registry.ts';
import { int, optional } from '../schema.ts';
import type { Course, Group } from '../school/courses.ts';

// An id that no course has leaves the groups as they are.
defineCommand<number>('removeGroup', undefined, ({ school }, id) => {
  for (const { groups } of school.courses) {
    const place = groups.findIndex((group) => group.id === id);
    if (place >= 0) groups.splice(place, 1);
  }
});

interface Move {
  readonly username: string;
  readonly group: number;
}

// The group must exist, as the course is found through it. The person leaves all groups of that
// course before joining, so the removal can't undo the move; groups of other courses stay
// untouched.
defineCommand<Move>('moveToGroup', ['username', 'group'], ({ school }, { username, group }, named) => {
  const { id } = named(username);
  const { groups } = school.courses.find((course) => course.groups.some((one) => one.id === group))!;
  for (const one of groups) one.members.delete(id);
  groups.find((one) => one.id === group)!.members.add(id);
});

function groupRecord(course: Course, group: Group) {
  return {
    id: group.id,
    name: group.name,
    description: group.description,
    descriptionformat: 1,
    idnumber: '',
    courseid: course.id,
  };
}

define('core_group_get_activity_groupmode', { cmid: int }, ({ cmid }, { world, person }) => ({
  groupmode: world.school.open(person, cmid).groupMode,
  warnings: [],
}));

define(
  'core_group_get_activity_allowed_groups',
  { cmid: int, userid: optional(int, 0) },
  ({ cmid, userid }, { world, person }) => {
    const { school, rights } = world;
    const activity = school.open(person, cmid);
    const course = school.course(activity.courseId);
    const whose = world.accountSeenBy(person, userid, course);
    // Group mode 2 lists all groups even for somebody without the right, while canaccessallgroups
    // below reports the right alone.
    const all = rights.has(whose, 'site:accessallgroups', course) || activity.groupMode === 2;
    // Also without a group mode: the name of a team is found here.
    const groups = course.groups.filter((group) => all || group.members.has(whose.id));
    return {
      groups: groups.map((group) => groupRecord(course, group)),
      canaccessallgroups: rights.has(whose, 'site:accessallgroups', course),
      warnings: [],
    };
  },
);

define(
  'core_group_get_course_user_groups',
  { courseid: optional(int, 0), userid: optional(int, 0) },
  ({ courseid, userid }, { world, person }) => {
    const { school } = world;
    // A courseid of 0 means no single course: the groups then come from all courses that coursesOf
    // gives.
    const whose = world.accountSeenBy(person, userid, courseid ? school.enter(person, courseid) : undefined);
    const courses = courseid ? [school.enter(person, courseid)] : school.coursesOf(whose);
    return {
      groups: courses.flatMap((course) =>
        course.groups.filter((group) => group.members.has(whose.id)).map((group) => groupRecord(course, group)),
      ),
      warnings: [],
    };
  },
);
