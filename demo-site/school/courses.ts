import type { Content } from '../content.ts';
import type { Role } from './people.ts';
import type { TagName } from './tags.ts';

export interface SchoolFile {
  /** Folders begin and end with "/". */
  readonly path: string;
  readonly name: string;
  readonly content: () => Content;
  readonly type?: string;
  /** Of an activity's files: "content" and 0 when not given. */
  readonly area?: string;
  readonly itemId?: number;
  /** Its text names the site ("{site}") and its own folder ("{place}"). */
  readonly named?: true;
  /** Served without its length, as some servers do. */
  readonly withoutLength?: true;
}

export interface Activity {
  /** Course id times 100 plus its place, so that adding one at the end moves no other. */
  readonly id: number;
  /**
   * Its number among the activities of its type: what its own functions take. Two types share numbers, and none is
   * ever the `id` of an activity, so whoever takes the one for the other is refused.
   */
  readonly instance: number;
  readonly courseId: number;
  sectionId: number;
  /** "page", "forum" ... */
  readonly type: string;
  name: string;
  /** HTML; its own files stand behind "@@PLUGINFILE@@/". */
  intro: string;
  visible: boolean;
  /** On the course page; hidden there it is still open by its address. */
  onCoursePage: boolean;
  indent: number;
  /** 0 none, 1 separate, 2 visible. */
  groupMode: number;
  /** 0 none, 1 by hand, 2 by itself. */
  completion: 0 | 1 | 2;
  /** What its completion by itself waits for: see `Progress.fulfil`. */
  doneWhen: 'viewed' | 'submitted' | 'graded';
  /** HTML that says what is missing, when the students can't open it yet. */
  restriction: string;
  /** Closed to each student until they have done the activity with this name. */
  waitsFor: string;
  /** The course page shows its intro. */
  showsIntro: boolean;
  /** The most points in the gradebook; 0 for no grade. */
  maxGrade: number;
  /** Words in place of points, the lowest first. */
  scale: readonly string[];
  /** What else is judged, each with words of its own. */
  outcomes: readonly { readonly name: string; readonly scale: readonly string[] }[];
  changed: number;
  readonly introFiles: readonly SchoolFile[];
  readonly files: readonly SchoolFile[];
  /** What only this type has: the text of a page, the address of a link ... */
  settings: Readonly<Record<string, unknown>>;
}

export interface Section {
  readonly id: number;
  readonly number: number;
  name: string;
  summary: string;
  visible: boolean;
  restriction: string;
  readonly activities: Activity[];
}

export interface Group {
  readonly id: number;
  readonly name: string;
  readonly description: string;
  readonly members: Set<number>;
}

export interface Category {
  readonly id: number;
  readonly name: string;
  readonly description: string;
  readonly parent: number;
}

export interface Course {
  readonly id: number;
  shortname: string;
  fullname: string;
  summary: string;
  readonly category: number;
  readonly format: 'topics' | 'weeks' | 'site' | 'singleactivity' | 'social' | 'boat';
  readonly lang: string;
  readonly startdate: number;
  readonly enddate: number;
  visible: boolean;
  readonly completion: boolean;
  readonly showGrades: boolean;
  readonly hasPicture: boolean;
  /** Fields that this school adds to its courses. */
  readonly customFields: readonly {
    readonly name: string;
    readonly shortname: string;
    readonly type: string;
    readonly value: string;
  }[];
  readonly tags: readonly TagName[];
  readonly formatOptions: readonly { readonly name: string; readonly value: string | number }[];
  /** How people may join by themselves. */
  readonly selfEnrolment: readonly {
    readonly name: string;
    readonly key?: string;
    /** Why nobody can join this way now. */
    readonly closed?: string;
  }[];
  readonly guests?: { readonly password?: string };
  /** People may buy their place. */
  readonly payment?: true;
  readonly members: Map<number, { role: Role; since: number }>;
  readonly groups: Group[];
  readonly sections: Section[];
}

export interface ActivityPlan extends Partial<
  Omit<Activity, 'id' | 'instance' | 'courseId' | 'sectionId' | 'type' | 'name'>
> {
  /** Its place in the count of ids; the next ones count on from here. */
  readonly place?: number;
  readonly type: string;
  readonly name: string;
}

export interface SectionPlan extends Partial<Omit<Section, 'id' | 'number' | 'activities'>> {
  readonly name: string;
  readonly activities: readonly ActivityPlan[];
}

export interface CoursePlan extends Partial<Omit<Course, 'sections' | 'members' | 'groups'>> {
  readonly id: number;
  readonly shortname: string;
  readonly fullname: string;
  readonly category: number;
  readonly sections: readonly SectionPlan[];
  readonly teachers: readonly number[];
  readonly students: readonly number[];
  readonly groupNames?: readonly string[];
}

/** Types that have a grade unless their plan says otherwise. */
const GRADED = ['assign', 'quiz', 'lesson', 'workshop', 'scorm', 'h5pactivity', 'lti'];

export function buildCourse(plan: CoursePlan, now: number): Course {
  let place = 0;
  const ofType = new Map<string, number>();
  const nextInstance = (type: string) => {
    const next = (ofType.get(type) ?? 0) + 1;
    ofType.set(type, next);
    return 30_000 + plan.id * 100 + next;
  };
  const { sections, teachers, students, groupNames = [], ...own } = plan;
  const since = now - 120 * 86400;
  return {
    summary: '',
    format: 'topics',
    lang: '',
    startdate: since,
    enddate: now + 90 * 86400,
    visible: true,
    completion: true,
    showGrades: true,
    hasPicture: true,
    selfEnrolment: [],
    customFields: [],
    tags: [],
    formatOptions: [{ name: 'coursedisplay', value: 0 }],
    ...own,
    members: new Map<number, { role: Role; since: number }>([
      ...students.map((id) => [id, { role: 'student', since }] as const),
      ...teachers.map((id) => [id, { role: 'teacher', since }] as const),
    ]),
    groups: groupNames.map((name, index) => ({
      id: plan.id * 10 + index,
      name,
      description: '',
      members: new Set(students.filter((_, place) => place % groupNames.length === index)),
    })),
    sections: sections.map((section, number) => ({
      summary: '',
      visible: true,
      restriction: '',
      ...section,
      id: plan.id * 100 + number,
      number,
      activities: section.activities.map(({ place: own = place, ...activity }) => ({
        intro: '',
        visible: true,
        onCoursePage: true,
        indent: 0,
        groupMode: 0,
        completion: activity.type === 'label' || plan.completion === false ? 0 : 1,
        doneWhen: 'viewed',
        restriction: '',
        waitsFor: '',
        showsIntro: activity.type === 'label',
        maxGrade: GRADED.includes(activity.type) ? 100 : 0,
        scale: [],
        outcomes: [],
        changed: now - 30 * 86400,
        introFiles: [],
        files: [],
        settings: {},
        ...activity,
        id: plan.id * 100 + (place = own + 1) - 1,
        instance: nextInstance(activity.type),
        courseId: plan.id,
        sectionId: plan.id * 100 + number,
      })),
    })),
  };
}
