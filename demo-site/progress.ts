import type { Activity, Course } from './school/courses.ts';
import type { Person } from './school/people.ts';
import type { World } from './world.ts';

interface Done {
  /** 0 not done, 1 done, 2 done and passed, 3 done and failed. */
  readonly state: 0 | 1 | 2 | 3;
  readonly time: number;
}

/** Who has done which activity. */
export class Progress {
  private readonly world: World;
  private readonly done = new Map<string, Done>();

  constructor(world: World) {
    this.world = world;
    this.startStudent();
  }

  of(person: Person, activity: Activity): Done {
    return this.done.get(`${activity.id} ${person.id}`) ?? { state: 0, time: 0 };
  }

  isDone(person: Person, activity: Activity): boolean {
    return [1, 2].includes(this.of(person, activity).state);
  }

  set(person: Person, activity: Activity, state: Done['state']): void {
    this.done.set(`${activity.id} ${person.id}`, { state, time: this.world.now() });
  }

  /** Says what somebody did in an activity: it is done when this is what its completion waits for. */
  fulfil(person: Person, activity: Activity, what: Activity['doneWhen'], state: Done['state'] = 1): void {
    const waits = activity.completion === 2 && activity.doneWhen === what;
    if (waits && this.of(person, activity).state !== state) this.set(person, activity, state);
  }

  /** Whole percent, or null where nobody's progress is followed. */
  inCourse(person: Person, course: Course): number | null {
    const tracked = course.sections
      .flatMap((section) => section.activities)
      .filter((activity) => activity.completion && activity.visible);
    if (!course.completion || !tracked.length || !course.members.has(person.id)) return null;
    return Math.round((100 * tracked.filter((activity) => this.isDone(person, activity)).length) / tracked.length);
  }

  /** The student is halfway through every course, and has finished those that are over. */
  private startStudent(): void {
    const student = this.world.accounts.find('student')!;
    for (const course of this.world.school.coursesOf(student)) {
      const over = course.enddate < this.world.birth;
      const tracked = course.sections
        .flatMap((section) => section.activities)
        .filter((activity) => activity.completion && (over || (activity.completion === 1 && !activity.settings.due)));
      for (const activity of tracked.slice(0, over ? undefined : Math.floor(tracked.length / 2))) {
        this.done.set(`${activity.id} ${student.id}`, { state: 1, time: this.world.birth - 86400 });
      }
    }
  }
}
