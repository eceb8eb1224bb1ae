import { Injectable } from '@angular/core';
import { CoreWSError } from '@/classes/errors';
import { CoreSite } from '@/classes/site';
import type { CoreSiteRequestPreSets } from '@/classes/site/types';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreUser } from '@/features/user';
import { CoreGroupRecord, CoreGroups } from '@/services/groups';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreUnsendableError } from '@/services/sync/outbox';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isDatabaseFault, isGone, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonCalendarEvent, AddonCalendarEventType, AddonCalendarReminder } from './calendar-records';
import { AddonCalendarReminders } from './calendar-reminders';
import { AddonCalendarForm, ListedSiteEvent, SiteEvent, SiteMonth, toEvent, toFormData } from './calendar-ws';
import { CalendarDate, addDays, addMonths, byTime, dateOf, startOfDay, takesPlace, weekdayOf } from './event-time';
import { ALL_TYPES, isEventType } from './event-types';

const ROOT = 'AddonCalendar:';
const TIME_FORMAT = 'calendar_timeformat';
const RECENT_MONTHS = 15;
const SITE_TIME_FORMAT = 'calendar_site_timeformat';
/** The code with which sites answer. */
const GONE = 'invalidrecord';

type Month = Pick<CalendarDate, 'year' | 'month'>;

/** The events of a month, and how its weeks are drawn. */
export interface AddonCalendarMonth {
  /** The day on which weeks begin, by the site; 0: Sunday. */
  firstWeekday?: number;
  /** The days without work, by the site. */
  weekend?: number[];
  events: AddonCalendarEvent[];
}

/** The calendar as the site has it. What waits on the device is added by `AddonCalendarOffline`. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarProvider {
  static readonly COMPONENT = 'AddonCalendar';
  static readonly ALL_TYPES = ALL_TYPES;
  /** How many days the list of events loads in one step. */
  static readonly DAYS_INTERVAL = 30;

  /** The user has made an event. Carries an `AddonCalendarSavedEventData`, like the next but one. */
  static readonly NEW_EVENT_EVENT = 'addon_calendar_new_event';
  /** The user has given up an event that the site didn't have yet. */
  static readonly NEW_EVENT_DISCARDED_EVENT = 'addon_calendar_new_event_discarded';
  static readonly EDIT_EVENT_EVENT = 'addon_calendar_edit_event';
  /** Carries an `AddonCalendarDeletedEventData`, like the next one. */
  static readonly DELETED_EVENT_EVENT = 'addon_calendar_deleted_event';
  /** The user has brought back an event that was to be deleted. */
  static readonly UNDELETED_EVENT_EVENT = 'addon_calendar_undeleted_event';
  /** Carries the new `AddonCalendarFilter`. */
  static readonly FILTER_CHANGED_EVENT = 'addon_calendar_filter_changed';
  /** The usual time of reminders is another one; carries it as `time`, in minutes. */
  static readonly DEFAULT_NOTIFICATION_TIME_CHANGED = 'addon_calendar_default_notification_time_changed';

  /** What lists have shown since the app was opened, by site and id. */
  private readonly seen = new Map<string, AddonCalendarEvent>();
  /** The months that were read last: who turns back and forth doesn't wait for the device. */
  private readonly recent = new Map<string, AddonCalendarMonth>();
  private readonly timeFormats = new Map<string, string>();

  constructor() {
    CoreEvents.on(CoreEvents.LOGOUT, () => {
      this.seen.clear();
      this.forgetRecentMonths();
    });
  }

  /** From then on the device is asked again. */
  forgetRecentMonths(): void {
    this.recent.clear();
  }

  // What the site offers

  hasMonths(site = CoreSites.instance.getCurrentSite()): boolean {
    return !!site?.wsAvailable('core_calendar_get_calendar_monthly_view');
  }

  canEditEventsInSite(site = CoreSites.instance.getCurrentSite()): boolean {
    return (
      !!site?.wsAvailable('core_calendar_submit_create_update_form') &&
      site.wsAvailable('core_calendar_get_allowed_event_types')
    );
  }

  canDeleteEventsInSite(site = CoreSites.instance.getCurrentSite()): boolean {
    return !!site?.wsAvailable('core_calendar_delete_calendar_events');
  }

  /** What the user may put into the calendar of a course, or anywhere. */
  async getAllowedEventTypes(courseId?: number, options: CoreReadOptions = {}): Promise<AddonCalendarEventType[]> {
    const { allowedeventtypes } = await this.read<{ allowedeventtypes: string[] }>(
      'core_calendar_get_allowed_event_types',
      courseId ? { courseid: courseId } : {},
      `allowedtypes:${courseId ?? ''}`,
      options,
      { updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
    );
    return allowedeventtypes.filter(isEventType);
  }

  /** The format of hours that the user, or else the site, has chosen; else that of the language. */
  async getTimeFormat(options: CoreReadOptions = {}): Promise<string> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const known = this.timeFormats.get(site.getId());
    if (known && options.readingStrategy === ReadingStrategy.OnlyCache) {
      return known;
    }
    const own = await ignoreErrors(CoreUser.instance.getUserPreference(TIME_FORMAT, options));
    const chosen = [own, site.getStoredConfig(SITE_TIME_FORMAT)].find((format) => format && format !== '0');
    const format = chosen ?? 'core.strftimetime';
    this.timeFormats.set(site.getId(), format);
    return format;
  }

  // Events

  /**
   * The events of a month of the user's calendar. The site divides them by its own time zone, so those at the ends may
   * stand in the months around it; whoever turns the page finds these on the device.
   */
  async getMonth(month: Month, options: CoreReadOptions = {}): Promise<AddonCalendarMonth> {
    const around = [addMonths(month, -1), addMonths(month, 1)];
    const [own, ...others] = await Promise.all([
      this.readMonth(month, options),
      ...around.map((one) => ignoreErrors(this.readMonth(one, options))),
    ]);
    const from = startOfDay({ ...month, day: 1 });
    const to = startOfDay(addMonths(month, 1));
    const inside = (event: AddonCalendarEvent): boolean => takesPlace(event, from, to);
    const known = new Set(own.events.map(({ id }) => id));
    const added = others.flatMap((one) => one?.events ?? []).filter((event) => !known.has(event.id) && inside(event));
    const events = [...own.events.filter(inside), ...withoutDoubles(added)];
    return { ...own, events: added.length ? events.sort(byTime) : events };
  }

  /** The events of a day. They come from its month, so that both always say the same, also without a network. */
  async getDayEvents(date: CalendarDate, options: CoreReadOptions = {}): Promise<AddonCalendarEvent[]> {
    const { events } = await this.getMonth(date, options);
    const [from, to] = [startOfDay(date), startOfDay(addDays(date, 1))];
    return events.filter((event) => takesPlace(event, from, to));
  }

  /** What comes next. */
  async getUpcomingEvents(options: CoreReadOptions = {}): Promise<AddonCalendarEvent[]> {
    const { events } = await this.read<{ events: SiteEvent[] }>(
      'core_calendar_get_calendar_upcoming_view',
      {},
      'upcoming',
      options,
    );
    const found = events.map(toEvent);
    this.follow(found, options);
    return found;
  }

  /** The events between two moments, in seconds; both are included. */
  async getEventsBetween(from: number, to: number, options: CoreReadOptions = {}): Promise<AddonCalendarEvent[]> {
    const found = await this.readEvents(
      await this.getOwnPlaces(options),
      { userevents: true, siteevents: true, timestart: from, timeend: to },
      `list:${from}`,
      options,
    );
    this.follow(found, options, [from, to]);
    return found;
  }

  /**
   * The events of so many days; the window 0 has today in it. Windows don't begin with today: what was read yesterday must
   * be known tomorrow, also without a network.
   */
  getWindow(place: number, options: CoreReadOptions = {}): Promise<AddonCalendarEvent[]> {
    const from = startOfWindow(place);
    return this.getEventsBetween(from, startOfWindow(place + 1) - 1, options);
  }

  /** Whoever has seen an event in a list can open it, also without a network. */
  async getEvent(eventId: number, options: CoreReadOptions = {}): Promise<AddonCalendarEvent> {
    try {
      const event = await this.readEvent(eventId, options);
      this.follow([event], options);
      return event;
    } catch (error) {
      const mayBeOld = !isWebServiceError(error) && options.readingStrategy !== ReadingStrategy.OnlyNetwork;
      const event = mayBeOld ? await this.findKnownEvent(eventId, options.siteId) : undefined;
      if (!event) {
        throw error;
      }
      return event;
    }
  }

  /**
   * As it was written: in all its languages, with the plain places of its files. Without a network that of the lists must
   * do. Should the site have more languages of it, it says so when it gets the change.
   */
  async getEventToEdit(eventId: number, options: CoreReadOptions = {}): Promise<AddonCalendarEvent> {
    try {
      return await this.readEvent(eventId, options, { filter: false, rewriteurls: false });
    } catch (error) {
      if (isWebServiceError(error) || options.readingStrategy === ReadingStrategy.OnlyNetwork) {
        throw error;
      }
      return this.getEvent(eventId, options);
    }
  }

  /** Events that begin at a moment, as the site has them now. For finding out whether a new one has arrived. */
  async findEventsAt({ timestart, courseid, groupid, categoryid }: AddonCalendarForm, siteId: string) {
    const places = {
      courseids: courseid ? [courseid] : [],
      groupids: groupid ? [groupid] : [],
      categoryids: categoryid ? [categoryid] : [],
    };
    const range = { userevents: true, siteevents: true, timestart, timeend: timestart };
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    return (await this.readEvents(places, range, 'at', options)).filter((event) => event.timestart === timestart);
  }

  // Changing them

  /** Gives the event as the site has it now. See `AddonCalendarSync` for the way that also works without a network. */
  async submitEvent(form: AddonCalendarForm, eventId: number, siteId: string): Promise<AddonCalendarEvent> {
    const site = await CoreSites.instance.getSite(siteId);
    const { event } = await site.write<{ event?: SiteEvent; validationerror?: boolean }>(
      'core_calendar_submit_create_update_form',
      { formdata: toFormData(form, eventId, site.getUserId()) },
    );
    if (!event) {
      // It says no without a reason.
      throw new CoreUnsendableError(Translate.instance.instant('addon.calendar.eventnotaccepted'));
    }
    return toEvent(event);
  }

  /** @param all Also the others of its series. */
  async deleteEventOnline(eventId: number, all: boolean, siteId: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const events = [{ eventid: eventId, repeat: all }];
    await site.write('core_calendar_delete_calendar_events', { events }, { responseExpected: false });
  }

  // Reminders

  getDefaultNotificationTime(siteId?: string): Promise<number> {
    return AddonCalendarReminders.instance.getDefaultTime(siteId);
  }

  /** In minutes; 0 for no reminders but those that the user sets. */
  setDefaultNotificationTime(minutes: number | string, siteId?: string): Promise<void> {
    return AddonCalendarReminders.instance.setDefaultTime(Number(minutes), siteId);
  }

  getEventReminders(eventId: number, siteId?: string): Promise<AddonCalendarReminder[]> {
    return AddonCalendarReminders.instance.getReminders(eventId, siteId);
  }

  private async readMonth(month: Month, options: CoreReadOptions): Promise<AddonCalendarMonth> {
    const { year, month: number } = month;
    const key = `${options.siteId ?? CoreSites.instance.getCurrentSiteId()}#${monthKey(month)}`;
    const known = options.readingStrategy === ReadingStrategy.OnlyCache ? this.recent.get(key) : undefined;
    if (known) {
      return known;
    }
    const { daynames, weeks } = await this.read<SiteMonth>(
      'core_calendar_get_calendar_monthly_view',
      { year, month: number },
      monthKey(month),
      options,
    );
    // An event stands on each of its days.
    const found = weeks.flatMap(({ days }) => days.flatMap(({ events }) => events));
    const events = withoutDoubles(found).map(toEvent);
    this.follow(events, options, [startOfDay({ ...month, day: 2 }), startOfDay({ ...addMonths(month, 1), day: -1 })]);
    const free = weeks.flatMap(({ days }) => days.filter(({ isweekend }) => isweekend).map(({ mday }) => mday));
    const weekend = [...new Set(free.map((day) => weekdayOf({ ...month, day })))];
    const answer = { firstWeekday: daynames[0]?.dayno, weekend, events };
    this.recent.delete(key);
    this.recent.set(key, answer);
    if (this.recent.size > RECENT_MONTHS) {
      this.recent.delete([...this.recent.keys()][0]);
    }
    return answer;
  }

  private async readEvent(
    eventId: number,
    options: CoreReadOptions,
    more?: CoreSiteRequestPreSets,
  ): Promise<AddonCalendarEvent> {
    try {
      return await this.askForEvent(eventId, options, { ...more, deleteCacheIfWSError: true });
    } catch (error) {
      if (!isGone(error)) {
        throw error;
      }
      // Sites name only a table of their database.
      const message: string = Translate.instance.instant('addon.calendar.eventcalendareventdeleted');
      throw new CoreWSError({ errorcode: GONE, message });
    }
  }

  private async askForEvent(
    eventId: number,
    options: CoreReadOptions,
    preSets: CoreSiteRequestPreSets,
  ): Promise<AddonCalendarEvent> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const name = 'core_calendar_get_calendar_event_by_id';
    const key = `event:${eventId}`;
    if (site.wsAvailable(name)) {
      return toEvent((await this.read<{ event: SiteEvent }>(name, { eventid: eventId }, key, options, preSets)).event);
    }
    const range = { userevents: false, siteevents: false };
    const [event] = await this.readEvents({ eventids: [eventId] }, range, key, options, preSets);
    if (!event) {
      throw new CoreWSError({ errorcode: GONE });
    }
    return event;
  }

  private async readEvents(
    events: object,
    range: object,
    key: string,
    options: CoreReadOptions,
    more?: CoreSiteRequestPreSets,
  ): Promise<AddonCalendarEvent[]> {
    const reply = await this.read<{ events: ListedSiteEvent[] }>(
      'core_calendar_get_calendar_events',
      { events, options: range },
      key,
      options,
      more,
    );
    return reply.events.map(toEvent);
  }

  /** The site only lists the events of places that it is asked about. */
  private async getOwnPlaces(options: CoreReadOptions) {
    const site = await CoreSites.instance.getSite(options.siteId);
    const courses = await CoreCourses.instance.getUserCoursesWithDetails(options);
    const groupsIn = (courseId: number): Promise<CoreGroupRecord[]> =>
      CoreGroups.instance.getUserGroupsInCourse(courseId, options);
    // Older sites can't be asked for all courses at once.
    const askedFor = site.isVersionGreaterEqualThan('3.6') ? [0] : courses.map(({ id }) => id);
    const [groups, categories] = await Promise.all([
      Promise.all(askedFor.map((courseId) => noneIfRefused(groupsIn(courseId)))),
      noneIfRefused(CoreCourses.instance.getCategories(0, true, options)),
    ]);
    const parents = new Map(categories.map(({ id, parent }) => [id, parent]));
    const categoryIds = new Set<number>();
    for (const { categoryid } of courses) {
      for (let id = categoryid; id && !categoryIds.has(id); id = parents.get(id)) {
        categoryIds.add(id);
      }
    }
    return {
      courseids: [site.getSiteHomeId(), ...courses.map(({ id }) => id)],
      groupids: groups.flat().map(({ id }) => id),
      categoryids: [...categoryIds],
    };
  }

  private async read<Reply>(
    method: string,
    data: object,
    key: string,
    { siteId, readingStrategy }: CoreReadOptions,
    more: CoreSiteRequestPreSets = {},
  ): Promise<Reply> {
    const site = await CoreSites.instance.getSite(siteId);
    const preSets = { cacheKey: ROOT + key, ...more, ...getReadingStrategyPreSets(readingStrategy) };
    return site.read<Reply>(method, { ...data }, preSets);
  }

  private async findKnownEvent(
    eventId: number,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<AddonCalendarEvent | undefined> {
    const seen = this.seen.get(`${siteId}#${eventId}`);
    // A tap on a reminder may have opened the app.
    const time = seen ? undefined : await AddonCalendarReminders.instance.getStart(eventId, siteId);
    if (time === undefined) {
      return seen;
    }
    const known = { siteId, readingStrategy: ReadingStrategy.OnlyCache };
    const month = await ignoreErrors(this.getMonth(dateOf(time), known));
    return month?.events.find(({ id }) => id === eventId);
  }

  /** Reminders follow what the site says; nobody waits for them. */
  private follow(
    events: AddonCalendarEvent[],
    { siteId = CoreSites.instance.getCurrentSiteId(), readingStrategy }: CoreReadOptions,
    range?: [from: number, to: number],
  ): void {
    events.forEach((event) => this.seen.set(`${siteId}#${event.id}`, event));
    if (readingStrategy !== ReadingStrategy.OnlyCache) {
      void ignoreErrors(this.moveReminders(events, range, siteId));
    }
  }

  private async moveReminders(
    events: AddonCalendarEvent[],
    range?: [from: number, to: number],
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    const missing = await AddonCalendarReminders.instance.follow(events, range, siteId);
    for (const eventId of CoreApp.instance.isOnline() ? missing : []) {
      try {
        // It may only have moved to another time.
        const event = await this.readEvent(eventId, { readingStrategy: ReadingStrategy.OnlyNetwork, siteId });
        await AddonCalendarReminders.instance.follow([event], undefined, siteId);
      } catch (error) {
        // It is gone, or isn't for the user any more.
        if (isWebServiceError(error) && !isDatabaseFault(error)) {
          await AddonCalendarReminders.instance.forget(eventId, undefined, siteId);
        }
      }
    }
  }
}

export class AddonCalendar extends makeSingleton(AddonCalendarProvider) {}

/** In seconds. */
export function startOfWindow(place: number): number {
  const length = CoreConstants.SECONDS_DAY * AddonCalendarProvider.DAYS_INTERVAL;
  return (Math.floor(startOfDay(dateOf(Date.now() / 1000)) / length) + place) * length;
}

/** The site doesn't tell everybody. When it just can't be asked, a calendar without these events would look complete. */
async function noneIfRefused<Item>(list: Promise<Item[]>): Promise<Item[]> {
  try {
    return await list;
  } catch (error) {
    if (isWebServiceError(error)) {
      return [];
    }
    throw error;
  }
}

function monthKey({ year, month }: Month): string {
  return `month:${year}-${month}`;
}

function withoutDoubles<Event extends { id: number }>(events: readonly Event[]): Event[] {
  return [...new Map(events.map((event) => [event.id, event])).values()];
}
