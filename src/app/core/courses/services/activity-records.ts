import type { CoreSiteRequestPreSets } from '@/classes/site';
import { translatedError } from '@/classes/translated-error';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreFilepool } from '@/services/filepool';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';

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
  getAll(courseId?: number, { readingStrategy, siteId }: CoreReadOptions = {}): Promise<Activity[]> {
    return this.read(courseId, getReadingStrategyPreSets(readingStrategy), siteId);
  }

  async invalidate(courseId: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.invalidateWsCacheForKey(this.cacheKey(courseId));
  }

  private async find(
    courseId: number,
    isWanted: (activity: Activity) => boolean,
    { readingStrategy, siteId }: CoreReadOptions = {},
  ): Promise<Activity> {
    const found =
      (await this.read(courseId, getReadingStrategyPreSets(readingStrategy), siteId)).find(isWanted) ??
      // The stored answer may be older than the activity.
      (readingStrategy === undefined
        ? (await this.read(courseId, getReadingStrategyPreSets(ReadingStrategy.PreferNetwork), siteId)).find(isWanted)
        : undefined);
    if (!found) {
      throw translatedError('core.course.modulenotfound');
    }
    return found;
  }

  private async read(
    courseId: number | undefined,
    preSets: CoreSiteRequestPreSets,
    siteId?: string,
  ): Promise<Activity[]> {
    const site = await CoreSites.instance.getSite(siteId);
    const reply = await site.read<unknown>(
      this.method,
      courseId ? { courseids: [courseId] } : {},
      // Without a component: several modules share the answer, so it must not go with the data of one of them.
      { cacheKey: this.cacheKey(courseId), ...preSets },
    );
    // Some types have another name for the number of the module.
    return (this.listOf(reply) as (Activity & { cmid?: number })[]).map((activity) => ({
      ...activity,
      coursemodule: activity.coursemodule ?? activity.cmid,
    }));
  }

  private listOf(reply: unknown): Activity[] {
    if (typeof this.list === 'function') {
      return this.list(reply as never);
    }
    return this.list ? ((reply as Record<string, Activity[] | undefined>)[this.list] ?? []) : (reply as Activity[]);
  }

  private cacheKey(courseId?: number): string {
    return `${this.method}:${courseId ?? ''}`;
  }
}

/** The files of an activity's introduction. Older sites don't list them, but the text names them. */
export function introFilesOf({ introfiles, intro }: CoreActivityRecord): CoreWSFileRecord[] {
  return introfiles ?? CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(intro ?? '');
}
