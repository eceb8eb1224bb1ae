import { Injectable } from '@angular/core';
import { CoreSite } from '@/classes/site';
import { CoreWSError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { SiteCourse, joinCourses, toCourse } from './course-records';
import type { CoreCourseCategoryRecord, CoreCourseRecord } from './records';

const DETAILS_CACHE_KEY = 'CoreCourses:usercoursesdetails';
const SEARCH_PAGE_SIZE = 20;
const AREAS = 'core_course_get_user_navigation_options';
/** The site's preference behind a course that somebody has taken out of their lists. */
const HIDDEN_COURSE_PREFERENCE = 'block_myoverview_hidden_course_';

/** By what the site can select courses. */
export type CoreCoursesField = 'id' | 'ids' | 'shortname' | 'category';

/** A way to enrol oneself. */
export interface CoreCourseSelfEnrolment {
  id: number;
  name: string;
}

export interface CoreCourseEnrolmentState {
  isEnrolled: boolean;
  /** Also somebody who isn't enrolled may be let in. */
  canAccessCourse: boolean;
  selfEnrolInstances: CoreCourseSelfEnrolment[];
  paypalEnabled: boolean;
}

/** What `CoreCoursesProvider.EVENT_MY_COURSES_CHANGED` carries. */
export interface CoreMyCoursesChangedData {
  /** The id of a course that is new among them. */
  joined?: number;
}

/** Somebody could not enrol because the key is missing or wrong. */
export class CoreSelfEnrolKeyError extends CoreWSError {
  protected static override readonly kind: string = 'CoreSelfEnrolKeyError';
}

interface EnrolReply {
  status: boolean;
  warnings?: { warningcode: string; message: string }[];
}

/** The courses of the site, and those of the user. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesProvider {
  /** The dashboard's switch for downloads changed; the payload is { enabled }. */
  static readonly EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED = 'dashboard_download_enabled_changed';
  /** The user has joined, starred or hidden a course here; the payload is `CoreMyCoursesChangedData`. */
  static readonly EVENT_MY_COURSES_CHANGED = 'my_courses_changed';

  // What the site offers

  async isDownloadCourseEnabled(siteId?: string): Promise<boolean> {
    return !(await CoreSites.instance.isFeatureDisabled('NoDelegate_CoreCourseDownload', siteId));
  }

  async isDownloadCoursesEnabled(siteId?: string): Promise<boolean> {
    return !(await CoreSites.instance.isFeatureDisabled('NoDelegate_CoreCoursesDownload', siteId));
  }

  async isSearchEnabled(siteId?: string): Promise<boolean> {
    const site = await CoreSites.instance.getSite(siteId);
    return (
      site.wsAvailable('core_course_search_courses') && !site.isFeatureDisabled('CoreCourseOptionsDelegate_search')
    );
  }

  // The user's own courses

  /** Without category, teachers and other fields; see `getUserCoursesWithDetails`. */
  async getUserCourses(options: CoreReadOptions = {}): Promise<CoreCourseRecord[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const courses = await site.read<SiteCourse[]>(
      'core_enrol_get_users_courses',
      { userid: site.getUserId() },
      getReadingStrategyPreSets(options.readingStrategy),
    );
    return courses.map((course) => toCourse(course, true, colorsOf(site)));
  }

  /** With all that the site tells about them. What can't be had is missing. */
  async getUserCoursesWithDetails(options: CoreReadOptions = {}): Promise<CoreCourseRecord[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const readDetails = async (ids: string): Promise<SiteCourse[]> => {
      const { courses } = await site.read<{ courses: SiteCourse[] }>(
        'core_course_get_courses_by_field',
        { field: 'ids', value: ids },
        {
          cacheKey: DETAILS_CACHE_KEY,
          uniqueCacheKey: true,
          updateFrequency: CoreSite.FREQUENCY_RARELY,
          getEmergencyCacheUsingCacheKey: true,
          ...getReadingStrategyPreSets(options.readingStrategy),
          // Then it is known without the ids, and both answers can be read at once.
          getCacheUsingCacheKey: options.readingStrategy === ReadingStrategy.OnlyCache,
        },
      );
      return courses;
    };
    const known = options.readingStrategy === ReadingStrategy.OnlyCache ? ignoreErrors(readDetails('')) : undefined;
    const own = await this.getUserCourses(options);
    const ids = own.map(({ id }) => id).sort((a, b) => a - b);
    const described = (await (known ?? (ids.length ? ignoreErrors(readDetails(ids.join())) : undefined))) ?? [];
    const byId = new Map(described.map((course) => [course.id, toCourse(course, true, colorsOf(site))]));
    return own.map((course) => joinCourses(course, byId.get(course.id)));
  }

  /** Stars a course, or takes the star away. */
  async setFavourite(courseId: number, favourite: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const { warnings } = await site.write<{ warnings?: { message?: string }[] }>('core_course_set_favourite_courses', {
      courses: [{ id: courseId, favourite }],
    });
    if (warnings?.length) {
      throw new CoreWSError(warnings[0]);
    }
    await this.ownCoursesChanged(site.getId());
  }

  /** Takes a course out of the user's own lists, or puts it back. */
  async setHidden(courseId: number, hidden: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write(
      'core_user_update_user_preferences',
      // Without a value the site forgets the preference.
      { preferences: [{ type: HIDDEN_COURSE_PREFERENCE + courseId, ...(hidden && { value: '1' }) }] },
      { responseExpected: false },
    );
    await this.ownCoursesChanged(site.getId());
  }

  // All courses

  /** Every course that the site lists for the user, the home page of the site included; or those that fit. */
  async getCoursesByField(
    field?: CoreCoursesField,
    value: string | number = '',
    options: CoreReadOptions = {},
  ): Promise<CoreCourseRecord[]> {
    const [courses, own, site] = await Promise.all([
      this.readCoursesByField(field, value, options),
      this.getOwnIds(options),
      CoreSites.instance.getSite(options.siteId),
    ]);
    return courses.map((course) => toCourse(course, own.has(course.id), colorsOf(site)));
  }

  private async readCoursesByField(
    field: CoreCoursesField | undefined,
    value: string | number,
    options: CoreReadOptions,
  ): Promise<SiteCourse[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const { courses } = await site.read<{ courses: SiteCourse[] }>(
      'core_course_get_courses_by_field',
      field ? { field, value } : {},
      {
        updateFrequency: CoreSite.FREQUENCY_RARELY,
        ...getReadingStrategyPreSets(options.readingStrategy),
      },
    );
    return courses;
  }

  /** One course with all that is known of it; for the user's own ones their progress too. */
  async getCourse(courseId: number, options: CoreReadOptions = {}): Promise<CoreCourseRecord> {
    const [described, own] = await Promise.all([
      this.getCoursesByField('id', courseId, options).catch((error: unknown) => ({ error })),
      ignoreErrors(this.getUserCourses(options)),
    ]);
    const mine = own?.find(({ id }) => id === courseId);
    const [course] = Array.isArray(described) ? described : [];
    if (mine) {
      return joinCourses(mine, course);
    }
    if (!course) {
      throw Array.isArray(described) ? translatedError('core.courses.coursenotfound') : described.error;
    }
    return course;
  }

  /**
   * Whether a course has an area for the user: "participants", "grades", "competencies", "notes", "badges", "blogs".
   * Older sites don't tell, but their courses have them.
   */
  async hasArea(courseId: number, name: string, options: CoreReadOptions = {}): Promise<boolean> {
    const site = await CoreSites.instance.getSite(options.siteId);
    if (!site.wsAvailable(AREAS)) {
      return true;
    }
    const { courses } = await site.read<{ courses: { options: { name: string; available: boolean }[] }[] }>(
      AREAS,
      { courseids: [courseId] },
      {
        updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
        ...getReadingStrategyPreSets(options.readingStrategy),
      },
    );
    return !!courses[0]?.options.some((area) => area.name === name && area.available);
  }

  /** One page of the courses in which the words occur. Always asks the site. */
  async search(
    text: string,
    page = 0,
    perPage = SEARCH_PAGE_SIZE,
    siteId?: string,
  ): Promise<{ total: number; courses: CoreCourseRecord[] }> {
    const site = await CoreSites.instance.getSite(siteId);
    const [{ total, courses }, own] = await Promise.all([
      site.read<{ total: number; courses: SiteCourse[] }>(
        'core_course_search_courses',
        { criterianame: 'search', criteriavalue: text, page, perpage: perPage },
        { getFromCache: false },
      ),
      this.getOwnIds({ siteId }),
    ]);
    return { total, courses: courses.map((course) => toCourse(course, own.has(course.id), colorsOf(site))) };
  }

  // Categories

  /**
   * The category with its subcategories; of 0, the top of the tree, only these.
   *
   * @param addSubcategories Also what lies deeper.
   */
  async getCategories(
    categoryId: number,
    addSubcategories = false,
    options: CoreReadOptions = {},
  ): Promise<CoreCourseCategoryRecord[]> {
    const site = await CoreSites.instance.getSite(options.siteId);
    return site.read<CoreCourseCategoryRecord[]>(
      'core_course_get_categories',
      {
        criteria: [{ key: categoryId ? 'id' : 'parent', value: categoryId }],
        addsubcategories: addSubcategories,
      },
      {
        updateFrequency: CoreSite.FREQUENCY_RARELY,
        ...getReadingStrategyPreSets(options.readingStrategy),
      },
    );
  }

  // Getting in

  /** Whether the user is in a course, may enter it, and how they could get in. Always asks the site first. */
  async getEnrolmentState(courseId: number, options: CoreReadOptions = {}): Promise<CoreCourseEnrolmentState> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const preSets = { getFromCache: false, ...getReadingStrategyPreSets(options.readingStrategy) };
    const [own, access, methods] = await Promise.all([
      this.getOwnIds({ readingStrategy: ReadingStrategy.PreferNetwork, ...options }),
      site.wsAvailable(AREAS)
        ? site.read<{ courses: { id: number }[] }>(AREAS, { courseids: [courseId] }, { ...preSets })
        : undefined,
      site.read<{ id: number; type: string; name: string; status: unknown }[]>(
        'core_enrol_get_course_enrolment_methods',
        { courseid: courseId },
        { ...preSets },
      ),
    ]);
    const open = methods.filter(({ status }) => status === true);
    const isEnrolled = own.has(courseId);
    return {
      isEnrolled,
      canAccessCourse: access ? access.courses.some(({ id }) => id === courseId) : isEnrolled,
      selfEnrolInstances: open.filter(({ type }) => type === 'self').map(({ id, name }) => ({ id, name })),
      paypalEnabled: open.some(({ type }) => type === 'paypal'),
    };
  }

  /** Enrols the user. Fails with a `CoreSelfEnrolKeyError` when the key is missing or wrong. */
  async selfEnrol(courseId: number, instanceId: number, password = '', siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const { status, warnings = [] } = await site.write<EnrolReply>('enrol_self_enrol_user', {
      courseid: courseId,
      password,
      instanceid: instanceId,
    });
    if (!status) {
      const keyWarning = warnings.find(({ warningcode }) => ['2', '3', '4'].includes(String(warningcode)));
      throw keyWarning
        ? new CoreSelfEnrolKeyError(keyWarning)
        : new CoreWSError(warnings[0] ?? { message: translatedError('core.courses.errorselfenrol').message });
    }
    await this.courseJoined(courseId, site.getId());
  }

  /** Tells all lists that the user has got into a course. */
  async courseJoined(courseId: number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    await this.ownCoursesChanged(siteId, { joined: courseId });
  }

  private async ownCoursesChanged(siteId: string, data: CoreMyCoursesChangedData = {}): Promise<void> {
    CoreEvents.trigger(CoreCoursesProvider.EVENT_MY_COURSES_CHANGED, data, siteId);
  }

  /** Which courses are the user's own. Nobody fails for not knowing that. */
  private async getOwnIds(options: CoreReadOptions): Promise<Set<number>> {
    const own = (await ignoreErrors(this.getUserCourses(options))) ?? [];
    return new Set(own.map(({ id }) => id));
  }
}

export class CoreCourses extends makeSingleton(CoreCoursesProvider) {}

/** The colours that an institution chose for courses without a picture. */
function colorsOf(site: CoreSite): string[] {
  return Array.from({ length: 10 }, (_, index) => site.getStoredConfig(`core_admin_coursecolor${index + 1}`) ?? '');
}
