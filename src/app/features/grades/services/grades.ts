import { Injectable } from '@angular/core';
import type { CoreSite } from '@/classes/site';
import { translatedError } from '@/classes/translated-error';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { CoreGradesCourseGrade, CoreGradesReport } from './grades-records';

const COURSES_CACHE_KEY = 'CoreGrades:courses';

/** The gradebook of a site. Grades that were seen once are there without a network too. */
@Injectable({ providedIn: 'root' })
export class CoreGradesProvider {
  /** The signed-in user's grade in each of their courses. */
  async fetchCoursesGrades(options: CoreReadOptions = {}): Promise<CoreGradesCourseGrade[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const { grades } = await site.read<{ grades: CoreGradesCourseGrade[] }>(
      'gradereport_overview_get_course_grades',
      {},
      { cacheKey: COURSES_CACHE_KEY, ...getReadingStrategyPreSets(options.readingStrategy) },
    );
    return grades;
  }

  /** The grades of a person in a course; of the signed-in user when absent or 0. */
  async fetchCourseGradeTable(
    courseId: number,
    userId?: number,
    options: CoreReadOptions = {},
  ): Promise<CoreGradesReport> {
    const site = await CoreSites.instance.getSite(options.siteId);
    // Without a person the site would answer for everybody, which learners are refused.
    const userid = userId || site.getUserId();
    const { tables } = await site.read<{ tables: CoreGradesReport[] }>(
      'gradereport_user_get_grades_table',
      { courseid: courseId, userid },
      { cacheKey: tableCacheKey(site, courseId, userId), ...getReadingStrategyPreSets(options.readingStrategy) },
    );
    const table = tables.find((one) => one.userid === userid) ?? tables[0];
    if (!table) {
      throw translatedError('core.grades.nogradesreturned');
    }
    return table;
  }
}

export class CoreGrades extends makeSingleton(CoreGradesProvider) {}

function tableCacheKey(site: CoreSite, courseId: number, userId?: number): string {
  return `CoreGrades:table:${courseId}:${userId || site.getUserId()}`;
}
