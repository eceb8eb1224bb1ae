/*
 * Turns a calendar address and its parameters into one pushed page: an event named there wins,
 * then a site without months gets the list without date or course, and only after that does `view`
 * decide.
 */
import type { CorePageStack } from '@/core/content-links/services/delegate';
import { CoreSites } from '@/singletons/companions';
import { AddonCalendar } from './calendar';
import { dateOf } from './event-time';

/** Opens what an address of the site's calendar shows. */
export async function openCalendarLink(
  url: string,
  { view, time, course, id, cal_y: year, cal_m: month }: Record<string, string>,
  pages: CorePageStack,
  siteId?: string,
): Promise<void> {
  // For `#event_12` this is 12, whatever `id` says. A missing `id` gives NaN, which counts as no
  // event below, like 0.
  const eventId = Number(/#event_(\d+)/.exec(url)?.[1] ?? (url.includes('/calendar/event.php') ? id : 0));
  const courseId = Number(course) > 1 ? Number(course) : undefined;
  const date = Number(time) ? dateOf(Number(time)) : undefined;
  if (eventId) {
    await pages.push('AddonCalendarEventPage', { id: eventId });
  } else if (!AddonCalendar.instance.hasMonths(await CoreSites.instance.getSite(siteId))) {
    await pages.push('AddonCalendarListPage');
  } else if (view === 'day') {
    await pages.push('AddonCalendarDayPage', { ...date, courseId, filtered: !!courseId });
  } else if (view === 'upcoming') {
    await pages.push('AddonCalendarIndexPage', { upcoming: true, courseId });
  } else {
    // `time` wins over `cal_y` and `cal_m`; without it, a missing or zero part becomes undefined,
    // so that no NaN reaches the page.
    const shown = date ?? { year: Number(year) || undefined, month: Number(month) || undefined };
    await pages.push('AddonCalendarIndexPage', { year: shown.year, month: shown.month, courseId });
  }
}
