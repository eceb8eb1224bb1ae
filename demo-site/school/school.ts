import type { Command } from '../commands.ts';
import { missingRecord, SiteError } from '../errors.ts';
import type { World } from '../world.ts';
import { buildCourse } from './courses.ts';
import type { Activity, Course } from './courses.ts';
import type { Person, Role } from './people.ts';
import { CATEGORIES, coursePlans } from './plan.ts';

/** Numbers of the places that texts and files belong to. */
export const SYSTEM_CONTEXT = 1;
export const context = {
  course: (id: number) => 10_000 + id,
  activity: (id: number) => 20_000 + id,
  person: (id: number) => 50_000 + id,
};

export function activitiesIn(course: Course): Activity[] {
  return course.sections.flatMap((section) => section.activities);
}

/** Courses, who is in them, and who may see what. */
export class School {
  readonly categories = [...CATEGORIES];
  readonly courses: Course[];
  private readonly world: World;
  private readonly activities: Map<number, Activity>;
  private readonly instances: Map<string, Activity>;
  /** Activities that open others, as "course name". */
  private readonly awaitedOnes: ReadonlySet<string>;

  constructor(world: World) {
    this.world = world;
    this.courses = coursePlans(world.now()).map((plan) => buildCourse(plan, world.now()));
    const all = this.courses.flatMap(activitiesIn);
    this.activities = new Map(all.map((one) => [one.id, one]));
    this.instances = new Map(all.map((one) => [`${one.type} ${one.instance}`, one]));
    this.awaitedOnes = new Set(all.filter((one) => one.waitsFor).map((one) => `${one.courseId} ${one.waitsFor}`));
  }

  course(id: number): Course {
    const course = this.courses.find((one) => one.id === id);
    if (!course) throw missingRecord('data record in database table course.');
    return course;
  }

  activity(id: number): Activity {
    const activity = this.activities.get(id);
    if (!activity) throw new SiteError('invalidcoursemodule', 'Invalid course module ID');
    return activity;
  }

  /** By the number that the functions of its type take. */
  activityOf(type: string, instance: number): Activity {
    const activity = this.instances.get(`${type} ${instance}`);
    if (!activity) throw missingRecord(`data record in database table ${type}.`);
    return activity;
  }

  changeActivity({ id, deleted, section: sectionId, settings, ...fields }: NonNullable<Command['activity']>): void {
    const activity = this.activity(id);
    const { sections } = this.course(activity.courseId);
    const list = (section: number) => {
      const found = sections.find((one) => one.id === section);
      if (!found) throw missingRecord('the section');
      return found.activities;
    };
    if (deleted || sectionId) {
      const to = sectionId ? list(sectionId) : [];
      const from = list(activity.sectionId);
      to.push(...from.splice(from.indexOf(activity), 1));
    }
    if (deleted) {
      this.activities.delete(id);
      this.instances.delete(`${activity.type} ${activity.instance}`);
    }
    Object.assign(activity, fields, {
      sectionId: sectionId ?? activity.sectionId,
      settings: { ...activity.settings, ...settings },
      changed: this.world.now(),
    });
  }

  changeSection({ id, deleted, ...fields }: NonNullable<Command['section']>): void {
    for (const { sections } of this.courses) {
      const section = sections.find((one) => one.id === id);
      if (!section) continue;
      Object.assign(section, fields);
      if (!deleted) continue;
      for (const activity of [...section.activities]) this.changeActivity({ id: activity.id, deleted });
      sections.splice(sections.indexOf(section), 1);
    }
  }

  /** All of one type, wherever they stand. */
  allOf(type: string): Activity[] {
    return [...this.activities.values()].filter((activity) => activity.type === type);
  }

  role(person: Person, course: Course): Role | undefined {
    return person.manager ? 'manager' : course.members.get(person.id)?.role;
  }

  /** Whether the person teaches here, or manages the site. */
  teaches(person: Person, course: Course): boolean {
    const role = this.role(person, course);
    return !!role && role !== 'student';
  }

  coursesOf(person: Person): Course[] {
    return this.courses.filter(
      (course) => course.members.has(person.id) && (course.visible || this.teaches(person, course)),
    );
  }

  mayEnter(person: Person, course: Course): boolean {
    if (course.format === 'site' || this.teaches(person, course)) return true;
    return course.visible && (course.members.has(person.id) || (!!course.guests && !course.guests.password));
  }

  /** The course, or a refusal for who may not enter it. */
  enter(person: Person, courseId: number): Course {
    const course = this.course(courseId);
    if (!this.mayEnter(person, course)) {
      throw new SiteError('requireloginerror', 'Course or activity not accessible. (Not enrolled)', {
        exception: 'require_login_exception',
      });
    }
    return course;
  }

  mayOpen(person: Person, activity: Activity): boolean {
    const course = this.course(activity.courseId);
    if (!this.mayEnter(person, course)) return false;
    const section = course.sections.find((one) => one.id === activity.sectionId);
    const open = activity.visible && section?.visible && !section.restriction && !this.restriction(person, activity);
    return !!open || this.teaches(person, course);
  }

  /** HTML that says why students like this one can't open an activity yet. */
  restriction(person: Person, activity: Activity): string {
    const first = this.awaited(activity);
    if (!first || this.world.progress.isDone(person, first)) return activity.restriction;
    return `Not available unless: The activity <strong>${first.name}</strong> is marked complete`;
  }

  /** Whether others open when this one is done. */
  isAwaited({ courseId, name }: Activity): boolean {
    return this.awaitedOnes.has(`${courseId} ${name}`);
  }

  /** The activity that must be done before this one opens. */
  awaited({ waitsFor, courseId }: Activity): Activity | undefined {
    return waitsFor ? activitiesIn(this.course(courseId)).find((one) => one.name === waitsFor) : undefined;
  }

  /** The activity, or a refusal for who may not open it. */
  open(person: Person, activityId: number, type?: string): Activity {
    const activity = this.activity(activityId);
    this.enter(person, activity.courseId);
    if (type && activity.type !== type) throw new SiteError('invalidcoursemodule', 'Invalid course module ID');
    if (!this.mayOpen(person, activity)) {
      throw new SiteError('requireloginerror', 'Course or activity not accessible. (Activity is hidden)', {
        exception: 'require_login_exception',
      });
    }
    return activity;
  }

  /** The same, by the number that the functions of its type take. */
  openInstance(person: Person, type: string, instance: number): Activity {
    return this.open(person, this.activityOf(type, instance).id);
  }

  /** Whether somebody may read what belongs to a place. */
  mayReadContext(person: Person, contextId: number): boolean {
    if (contextId > 50_000 || contextId < 10_000) return true;
    if (contextId > 20_000) return this.mayOpen(person, this.activity(contextId - 20_000));
    return this.mayEnter(person, this.course(contextId - 10_000));
  }
}

const TEACHING = ['student', 'assistant', 'teacher', 'manager'];

/** The lowest role that has a right. Rights that aren't listed belong to everybody. */
const NEEDS = new Map<string, Role>([
  ['site:config', 'manager'],
  ['course:manageactivities', 'teacher'],
  ['course:viewhiddenactivities', 'assistant'],
  ['site:accessallgroups', 'assistant'],
  ['grade:viewall', 'assistant'],
  ['grade:edit', 'assistant'],
]);

export class Rights {
  private readonly school: School;

  constructor(school: School) {
    this.school = school;
  }

  /** In one course, or, without one, anywhere on the site. */
  has(person: Person, capability: string, course?: Course): boolean {
    const needed = TEACHING.indexOf(NEEDS.get(capability) ?? 'student');
    const places = course ? [course] : this.school.courses;
    return needed === 0 || places.some((place) => TEACHING.indexOf(this.school.role(person, place) ?? '') >= needed);
  }
}
