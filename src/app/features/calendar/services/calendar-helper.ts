import { Injectable } from '@angular/core';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourses } from '@/core/courses/services/courses';
import type { CoreCourseCategoryRecord, CoreCourseRecord } from '@/core/courses/services/records';
import { CoreGroupRecord, CoreGroups } from '@/services/groups';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonCalendar } from './calendar';
import type { AddonCalendarEvent, AddonCalendarEventType, AddonCalendarFilter } from './calendar-records';

export type AddonCalendarCategories = ReadonlyMap<number, Pick<CoreCourseCategoryRecord, 'id' | 'parent'>>;

/** Where the user may make events. */
export type AddonCalendarPlaces = Readonly<Record<'course' | 'group', readonly CoreCourseRecord[]>>;

/** What the screens of the calendar ask about events. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarHelperProvider {
  /**
   * The events that the user wants to see. With a course chosen, of the events of courses and groups only its own, and of
   * those of categories only the ones around it.
   */
  getFilteredEvents(
    events: readonly AddonCalendarEvent[],
    filter: AddonCalendarFilter,
    categories: AddonCalendarCategories,
  ): AddonCalendarEvent[] {
    const around = new Set<number>();
    for (let id = filter.categoryId; id && !around.has(id); id = categories.get(id)?.parent ?? 0) {
      around.add(id);
    }
    return events.filter(({ formattedType: type, course, categoryid = 0 }) => {
      if (!filter[type] || !filter.courseId || type === 'site' || type === 'user') {
        return filter[type];
      }
      return type === 'category' ? around.has(categoryid) : course?.id === filter.courseId;
    });
  }

  /** Whether the user may make events, in a course or anywhere. */
  async canEditEvents(courseId?: number | null, options: CoreReadOptions = {}): Promise<boolean> {
    if (!AddonCalendar.instance.canEditEventsInSite()) {
      return false;
    }
    try {
      return (await AddonCalendar.instance.getAllowedEventTypes(courseId ?? undefined, options)).length > 0;
    } catch (error) {
      // Everybody has a calendar of their own. Who has just opened the app waits for the site.
      return !isWebServiceError(error) && options.readingStrategy !== ReadingStrategy.OnlyCache;
    }
  }

  /** The courses for which the user may make events, and those for whose groups. */
  async getPlaces(types: readonly AddonCalendarEventType[]): Promise<AddonCalendarPlaces> {
    if (types.includes('site')) {
      // Who writes for the whole site needn't be in its courses.
      const home = CoreSites.instance.getCurrentSite()?.getSiteHomeId();
      const courses = (await CoreCourses.instance.getCoursesByField()).filter(({ id }) => id !== home);
      return { course: courses, group: courses };
    }
    const courses = await CoreCourses.instance.getUserCourses();
    const allowed = await Promise.all(
      courses.map(({ id }) => ignoreErrors(AddonCalendar.instance.getAllowedEventTypes(id))),
    );
    // Where that isn't known, the site decides.
    const allowing = (type: AddonCalendarEventType): CoreCourseRecord[] =>
      courses.filter((_, place) => allowed[place]?.includes(type) ?? true);
    return { course: allowing('course'), group: allowing('group') };
  }

  /** The groups of a course for which the user may make events: their own, and all for those who teach them. */
  async getGroupsFor(courseId: number): Promise<CoreGroupRecord[]> {
    const own = await CoreGroups.instance.getUserGroupsInCourse(courseId);
    try {
      // Sites only tell the groups of others for an activity.
      const [module] = (await CoreCourse.instance.getSections(courseId)).flatMap(({ modules }) => modules);
      const all = module && (await CoreGroups.instance.getActivityAllowedGroups(module.id));
      const groups = new Map([...own, ...(all?.groups ?? [])].map((group) => [group.id, group]));
      return [...groups.values()];
    } catch (error) {
      if (own.length) {
        return own;
      }
      // To say that there are none would be wrong.
      throw error;
    }
  }

  getMonthId(year: number, month: number): string {
    return `${year}#${month}`;
  }
}

export class AddonCalendarHelper extends makeSingleton(AddonCalendarHelperProvider) {}
