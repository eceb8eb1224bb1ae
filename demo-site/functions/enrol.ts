import { missingRecord, SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, optional, text } from '../schema.ts';
import type { Course } from '../school/courses.ts';

/** Numbers of the ways into a course. */
const waysIn = { self: (course: Course) => course.id * 10 + 1, guest: (course: Course) => course.id * 10 + 2 };

function methods(course: Course) {
  const common = { courseid: course.id, status: true };
  return [
    ...(course.selfEnrolment
      ? [
          {
            ...common,
            id: waysIn.self(course),
            type: 'self',
            name: course.selfEnrolment.name,
            wsfunction: 'enrol_self_get_instance_info',
          },
        ]
      : []),
    ...(course.guests
      ? [
          {
            ...common,
            id: waysIn.guest(course),
            type: 'guest',
            name: 'Guest access',
            wsfunction: 'enrol_guest_get_instance_info',
          },
        ]
      : []),
  ];
}

function courseOf({ world }: Call, type: 'self' | 'guest', instanceId: number): Course {
  const course = world.school.courses.find((one) =>
    methods(one).some((way) => way.type === type && way.id === instanceId),
  );
  if (!course) throw missingRecord('data record in database table enrol.');
  return course;
}

define('core_enrol_get_course_enrolment_methods', { courseid: int }, ({ courseid }, { world, person }) => {
  const course = world.school.course(courseid);
  if (!course.visible && !world.school.teaches(person, course)) {
    throw new SiteError('coursehidden', 'This course is currently unavailable to students');
  }
  return methods(course);
});

define(
  'enrol_self_enrol_user',
  { courseid: int, password: optional(text, ''), instanceid: optional(int, 0) },
  ({ courseid, password, instanceid }, call) => {
    const { world, person } = call;
    const course = instanceid ? courseOf(call, 'self', instanceid) : world.school.course(courseid);
    const { selfEnrolment } = course;
    if (course.id !== courseid || !selfEnrolment) {
      throw new SiteError('canntenrol', 'Enrolment is disabled or inactive');
    }
    const refuse = (warningcode: string, message: string) => ({
      status: false,
      warnings: [{ item: 'instance', itemid: waysIn.self(course), warningcode, message }],
    });
    if (course.members.has(person.id)) return refuse('1', 'You are already enrolled in this course.');
    if (selfEnrolment.key && password !== selfEnrolment.key) {
      return refuse('2', password ? 'Incorrect enrolment key, please try again' : 'Enrolment key required');
    }
    course.members.set(person.id, { role: 'student', since: world.now() });
    return { status: true, warnings: [] };
  },
);
