import { Injectable } from '@angular/core';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { makeMenuFromList } from '@/services/utils/utils/lists';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { buildGradeTable } from './grade-table';
import { CoreGrades } from './grades';
import {
  CoreGradesActivityItem,
  CoreGradesActivitySettings,
  CoreGradesCourseEntry,
  CoreGradesCourseGrade,
  CoreGradesItem,
  GRADE_COLUMNS,
} from './grades-records';

interface SiteActivitySettings {
  grade?: number;
  /** The names of a scale, joined. */
  scale?: string;
  advancedgrading?: { area: string; method: string | null }[];
  outcomes?: { id: number | string; name: string; scale: string }[];
}

/** Shapes what the gradebook says for the screens, and tells activities how they are graded. */
@Injectable({ providedIn: 'root' })
export class CoreGradesHelperProvider {
  // The gradebook

  readonly buildGradeTable = buildGradeTable;

  /** The same grades with the names of their courses. */
  async buildCoursesGradesList(
    grades: readonly CoreGradesCourseGrade[],
    options: CoreReadOptions = {},
  ): Promise<CoreGradesCourseEntry[]> {
    const courses = grades.length ? await CoreCourses.instance.getUserCourses(options) : [];
    const names = new Map(courses.map(({ id, fullname }) => [id, fullname]));
    return Promise.all(
      grades.map(async (entry) => ({
        ...entry,
        courseFullName:
          names.get(entry.courseid) ??
          (await ignoreErrors(CoreCourses.instance.getCourse(entry.courseid, options)))?.fullname ??
          String(entry.courseid),
      })),
    );
  }

  /** One row of the table of a course; null when it has no such row. */
  async fetchGradeItem(
    courseId: number,
    gradeId: number,
    userId?: number,
    options: CoreReadOptions = {},
  ): Promise<CoreGradesItem | null> {
    const { rows } = buildGradeTable(await CoreGrades.instance.fetchCourseGradeTable(courseId, userId, options));
    const found = rows.filter(({ id, itemtype }) => itemtype && id === gradeId);
    // Sites number categories and what is in them apart.
    const row = found.find(({ itemtype }) => itemtype === 'item') ?? found[0];
    if (!row) {
      return null;
    }
    const cells = GRADE_COLUMNS.filter((name) => row[name]).map((name) => [name, row[name]]);
    const { gradeitem: itemname, link, icon, image } = row;
    return { itemname, link, icon, image, ...Object.fromEntries(cells) };
  }

  // One activity

  /**
   * What the gradebook knows of an activity for a person: its grade (`itemnumber` 0) and its outcomes (from 1000 on).
   *
   * @param userId The signed-in user when absent or 0.
   */
  async getActivityGrades(
    courseId: number,
    cmId: number,
    userId?: number,
    options: CoreReadOptions = {},
  ): Promise<CoreGradesActivityItem[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const userid = userId || site.getUserId();
    const { usergrades } = await site.read<{ usergrades: { userid: number; gradeitems: CoreGradesActivityItem[] }[] }>(
      'gradereport_user_get_grade_items',
      { courseid: courseId, userid },
      // Without a component: all activities of the course share the answer.
      { cacheKey: itemsCacheKey(courseId, userid), ...getReadingStrategyPreSets(options.readingStrategy) },
    );
    const items = usergrades.find((one) => one.userid === userid)?.gradeitems ?? [];
    return items.filter(({ cmid }) => cmid === cmId);
  }

  /**
   * How an activity is graded. The site tells only those who may grade it; for others nothing can be given.
   *
   * @param options.component To store the answer with what else a download of the activity fetches.
   */
  async getActivitySettings(
    cmId: number,
    { component, readingStrategy, siteId }: CoreReadOptions & { component?: string } = {},
  ): Promise<CoreGradesActivitySettings> {
    const site = await CoreSites.instance.getSite(siteId);
    const { cm } = await site.read<{ cm: SiteActivitySettings }>(
      'core_course_get_course_module',
      { cmid: cmId },
      {
        cacheKey: settingsCacheKey(cmId),
        ...(component && { component, componentId: cmId }),
        ...getReadingStrategyPreSets(readingStrategy),
      },
    );
    const none = Translate.instance.instant('core.none');
    return {
      maxGrade: Math.max(cm.grade ?? 0, 0),
      ...(cm.scale && { scale: makeMenuFromList(cm.scale, none, ',', -1) }),
      method: cm.advancedgrading?.[0]?.method || 'simple',
      outcomes: (cm.outcomes ?? []).map(({ id, name, scale }) => ({
        id: Number(id),
        name,
        options: makeMenuFromList(scale, none),
      })),
    };
  }
}

export class CoreGradesHelper extends makeSingleton(CoreGradesHelperProvider) {}

const itemsCacheKey = (courseId: number, userId: number): string => `CoreGrades:items:${courseId}:${userId}`;
const settingsCacheKey = (cmId: number): string => `CoreGrades:settings:${cmId}`;
