import { Injectable } from '@angular/core';
import type { CoreSite } from '@/classes/site';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { TimelineEvent, TimelinePage } from './records';

const CACHE_KEY = 'AddonBlockTimeline:';
const PAGE_SIZE = 20;
const COURSE_PAGE_SIZE = 10;
/** What is overdue for longer than this is past mending. */
const DAYS_BACK = 14;

interface SiteEvents {
  events: (Omit<TimelineEvent, 'iconUrl'> & { icon?: { iconurl?: string } })[];
}

/** What the user has to do, as the site knows it. */
@Injectable({ providedIn: 'root' })
export class AddonBlockTimelineProvider {
  /** @param after The event that was the last one of the page before. */
  async getEvents(after?: number, options: CoreReadOptions = {}): Promise<TimelinePage> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const reply = await this.read<SiteEvents>(
      site,
      'core_calendar_get_action_events_by_timesort',
      { timesortfrom: firstTime(), ...(after && { aftereventid: after }), limitnum: PAGE_SIZE },
      `all:${after ?? ''}`,
      options,
    );
    return toPage(reply, PAGE_SIZE);
  }

  /** The first events of each course, by its id. */
  async getEventsOfCourses(
    courseIds: readonly number[],
    options: CoreReadOptions = {},
  ): Promise<Map<number, TimelinePage>> {
    if (!courseIds.length) {
      return new Map();
    }
    const site = await CoreSites.instance.getSite(options.siteId);
    const { groupedbycourse } = await this.read<{ groupedbycourse: (SiteEvents & { courseid: number })[] }>(
      site,
      'core_calendar_get_action_events_by_courses',
      { courseids: courseIds, timesortfrom: firstTime(), limitnum: COURSE_PAGE_SIZE },
      `courses:${courseIds.join()}`,
      options,
    );
    return new Map(groupedbycourse.map((course) => [course.courseid, toPage(course, COURSE_PAGE_SIZE)]));
  }

  async getEventsOfCourse(courseId: number, after: number, options: CoreReadOptions = {}): Promise<TimelinePage> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const reply = await this.read<SiteEvents>(
      site,
      'core_calendar_get_action_events_by_course',
      { courseid: courseId, timesortfrom: firstTime(), aftereventid: after, limitnum: COURSE_PAGE_SIZE },
      `course:${courseId}:${after}`,
      options,
    );
    return toPage(reply, COURSE_PAGE_SIZE);
  }

  private read<Reply>(
    site: CoreSite,
    method: string,
    data: object,
    key: string,
    { readingStrategy }: CoreReadOptions,
  ): Promise<Reply> {
    return site.read<Reply>(method, data, {
      cacheKey: CACHE_KEY + key,
      // The day is part of the question: yesterday's answer must be found too.
      getCacheUsingCacheKey: true,
      uniqueCacheKey: true,
      getEmergencyCacheUsingCacheKey: true,
      ...getReadingStrategyPreSets(readingStrategy),
    });
  }
}

export class AddonBlockTimeline extends makeSingleton(AddonBlockTimelineProvider) {}

/** The same all day, so that answers can be kept. In seconds. */
function firstTime(): number {
  const day = new Date();
  day.setHours(0, 0, 0, 0);
  day.setDate(day.getDate() - DAYS_BACK);
  return day.getTime() / 1000;
}

function toPage({ events }: SiteEvents, size: number): TimelinePage {
  return {
    events: events.map(({ icon, ...event }) => ({ ...event, iconUrl: icon?.iconurl })),
    canLoadMore: events.length >= size,
  };
}
