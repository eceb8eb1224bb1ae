import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreFilepool } from '@/services/filepool';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { CoreCourse } from './course';
import { moduleNotFound } from './module-not-found';

/** What the records of all types of activities have. */
export interface CoreActivityRecord {
  /** The activity's own number: `instance` of its module. */
  id: number;
  course: number;
  /** The module's number. */
  coursemodule: number;
  /** HTML, like the introduction. */
  name: string;
  intro?: string;
  introfiles?: CoreWSFileRecord[];
}

/** Reads the records of one type of activity. The site answers for a whole course at once. */
export class CoreActivityRecords<Activity extends CoreActivityRecord> {
  /**
   * @param method The site's function: "mod_page_get_pages_by_courses".
   * @param list The name of the list in its answer: "pages". Absent when the answer is the list itself.
   * A function where it has yet another shape.
   */
  constructor(
    private readonly method: string,
    private readonly list?: string | ((reply: never) => Activity[]),
  ) {}

  /** The record of a module. */
  get(courseId: number, cmId: number, options?: CoreReadOptions): Promise<Activity> {
    return this.find(courseId, ({ coursemodule }) => coursemodule === cmId, options);
  }

  /** The record with the activity's own number. */
  getByInstance(courseId: number, instance: number, options?: CoreReadOptions): Promise<Activity> {
    return this.find(courseId, ({ id }) => id === instance, options);
  }

  /** Those of a course, or of all courses of the user. */
  getAll(courseId?: number, options: CoreReadOptions = {}): Promise<Activity[]> {
    return this.read(courseId, options);
  }

  private async find(
    courseId: number,
    isWanted: (activity: Activity) => boolean,
    options: CoreReadOptions = {},
  ): Promise<Activity> {
    const found =
      (await this.read(courseId, options)).find(isWanted) ??
      // The stored answer may be older than the activity.
      (options.readingStrategy === undefined
        ? (await this.read(courseId, { ...options, readingStrategy: ReadingStrategy.PreferNetwork })).find(isWanted)
        : undefined);
    if (!found) {
      throw moduleNotFound();
    }
    return found;
  }

  private async read(courseId: number | undefined, options: CoreReadOptions): Promise<Activity[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const known = courseId && !site.wsAvailable(this.method) ? await this.readFromCourse(courseId, options) : [];
    if (known.length) {
      return known;
    }
    const reply = await site.read<unknown>(
      this.method,
      courseId ? { courseids: [courseId] } : {},
      // Without a component: several modules share the answer, so it must not go with the data of one of them.
      getReadingStrategyPreSets(options.readingStrategy),
    );
    // Some types have another name for the number of the module.
    return (this.listOf(reply) as (Activity & { cmid?: number })[]).map((activity) => ({
      ...activity,
      coursemodule: activity.coursemodule ?? activity.cmid,
    }));
  }

  /** Older sites have no such function for resources. What these consist of stands in their course anyway. */
  private async readFromCourse(courseId: number, options: CoreReadOptions): Promise<Activity[]> {
    const modules = (await CoreCourse.instance.getSections(courseId, options)).flatMap((section) => section.modules);
    return modules
      .filter(({ modname, contents }) => contents && this.method.startsWith(`mod_${modname}_`))
      .map(({ id, instance, name, description }) => {
        const record = { id: instance ?? 0, course: courseId, coursemodule: id, name, intro: description };
        return record satisfies CoreActivityRecord as Activity;
      });
  }

  private listOf(reply: unknown): Activity[] {
    if (typeof this.list === 'function') {
      return this.list(reply as never);
    }
    return this.list ? ((reply as Record<string, Activity[] | undefined>)[this.list] ?? []) : (reply as Activity[]);
  }
}

/** The files of an activity's introduction. Older sites don't list them, but the text names them. */
export function introFilesOf({ introfiles, intro }: CoreActivityRecord): CoreWSFileRecord[] {
  return introfiles ?? CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(intro ?? '');
}
