/*
 * Lists the ways into a course and lets people enrol themselves. Both calls build the ways afresh
 * from the course through waysInto, so nothing is stored here; enrolling changes the member list
 * of the course itself.
 */
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import { int, optional, text } from '../schema.ts';
import type { Course } from '../school/courses.ts';

interface Way {
  readonly id: number;
  readonly courseid: number;
  readonly type: 'self' | 'guest' | 'paypal';
  readonly name: string;
  /** True, or why nobody can come in this way now. */
  readonly status: true | string;
  readonly key?: string;
}

function waysInto(course: Course): Way[] {
  const way = { courseid: course.id };
  // Course 7 has 70 for guests, 71 onwards for self enrolment and 79 for payment, so the numbers
  // stay distinct for up to 8 self enrolments. A closed text becomes the status; without one it is
  // true.
  return [
    ...course.selfEnrolment.map(({ name, key, closed }, index) => ({
      ...way,
      id: course.id * 10 + 1 + index,
      type: 'self' as const,
      name,
      status: closed ?? (true as const),
      key,
    })),
    ...(course.guests
      ? [{ ...way, id: course.id * 10, type: 'guest' as const, name: 'Guest access', status: true as const }]
      : []),
    ...(course.payment
      ? [{ ...way, id: course.id * 10 + 9, type: 'paypal' as const, name: 'PayPal', status: true as const }]
      : []),
  ];
}

define('core_enrol_get_course_enrolment_methods', { courseid: int }, ({ courseid }, { world, person }) => {
  const course = world.school.course(courseid);
  if (!course.visible && !world.school.teaches(person, course)) {
    throw new SiteError('coursehidden', 'This course is currently unavailable to students');
  }
  // Takes the key out of each record, so that it isn't sent to the caller.
  return waysInto(course).map(({ key: _, ...way }) => way);
});

define(
  'enrol_self_enrol_user',
  { courseid: int, password: optional(text, ''), instanceid: optional(int, 0) },
  ({ courseid, password, instanceid }, call) => {
    const { world, person } = call;
    const course = world.school.course(courseid);
    // An instanceid of 0 leaves all self enrolments in the running.
    const ways = waysInto(course).filter((way) => way.type === 'self' && (!instanceid || way.id === instanceid));
    if (!ways.length) throw new SiteError('canntenrol', 'Enrolment is disabled or inactive');
    const refuse = (way: Way, warningcode: string, message: string) => ({
      item: 'instance',
      itemid: way.id,
      warningcode,
      message,
    });
    if (course.members.has(person.id)) {
      return { status: false, warnings: [refuse(ways[0], '1', 'You are already enrolled in this course.')] };
    }
    // The ways are tried in order and the first that accepts wins. Refusals gathered before it are
    // then dropped; they are told only when every way has failed.
    const warnings = [];
    for (const way of ways) {
      if (way.status !== true) warnings.push(refuse(way, '1', way.status));
      else if (way.key && password !== way.key) {
        warnings.push(
          refuse(way, '2', password ? 'Incorrect enrolment key, please try again' : 'Enrolment key required'),
        );
      } else {
        course.members.set(person.id, { role: 'student', since: world.now() });
        return { status: true, warnings: [] };
      }
    }
    return { status: false, warnings };
  },
);
