import { Injectable } from '@angular/core';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourses } from '@/core/courses/services/courses';
import type { CoreCourseCategoryRecord, CoreCourseRecord } from '@/core/courses/services/records';
import { CoreGroupRecord, CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonCalendar } from './calendar';
import type { AddonCalendarEvent, AddonCalendarEventType, AddonCalendarFilter } from './calendar-records';

export type AddonCalendarCategories = ReadonlyMap<number, Pick<CoreCourseCategoryRecord, 'id' | 'parent'>>;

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
    const types = await ignoreErrors(AddonCalendar.instance.getAllowedEventTypes(courseId ?? undefined, options));
    return !!types?.length;
  }

  /** The courses for which the user may make an event of a type. */
  async getCoursesFor(type: 'course' | 'group', types: readonly AddonCalendarEventType[]): Promise<CoreCourseRecord[]> {
    if (types.includes('site')) {
      // Who writes for the whole site needn't be in its courses.
      const home = CoreSites.instance.getCurrentSite()?.getSiteHomeId();
      return (await CoreCourses.instance.getCoursesByField()).filter(({ id }) => id !== home);
    }
    const courses = await CoreCourses.instance.getUserCourses();
    const allowed = await Promise.all(
      courses.map(({ id }) => ignoreErrors(AddonCalendar.instance.getAllowedEventTypes(id))),
    );
    // Where that isn't known, the site decides.
    return courses.filter((_, place) => allowed[place]?.includes(type) ?? true);
  }

  /** The groups of a course for which the user may make events: their own, or for those who teach all of them. */
  async getGroupsFor(courseId: number): Promise<CoreGroupRecord[]> {
    const own = await CoreGroups.instance.getUserGroupsInCourse(courseId);
    if (own.length) {
      return own;
    }
    // Sites only tell the groups of others for an activity.
    const sections = await ignoreErrors(CoreCourse.instance.getSections(courseId));
    const [module] = sections?.flatMap(({ modules }) => modules) ?? [];
    const all = module && (await ignoreErrors(CoreGroups.instance.getActivityAllowedGroups(module.id)));
    return all?.groups ?? [];
  }

  getMonthId(year: number, month: number): string {
    return `${year}#${month}`;
  }
}

export class AddonCalendarHelper extends makeSingleton(AddonCalendarHelperProvider) {}
