/*
 * Translates calendar events between the shapes a site uses and those the app uses. Incoming
 * events, whichever form they have, first get one of the app's types, because the icon and the
 * context both depend on it. Outgoing forms become a single URL-encoded string, which the provider
 * sends as `formdata`. The functions keep no state and make no requests.
 */
import type { AddonCalendarEvent, AddonCalendarEventType } from './calendar-records';
import { TYPE_ICONS, isEventType } from './event-types';

/** An event as a site sends it. */
export interface SiteEvent {
  id: number;
  name: string;
  description?: string;
  location?: string | null;
  timestart: number;
  timeduration: number;
  eventtype: string;
  modulename?: string | null;
  url?: string;
  icon?: { iconurl?: string };
  repeatid?: number | null;
  eventcount?: number | null;
  course?: { id: number; fullname: string; viewurl: string };
  category?: { id: number; nestedname: string };
  categoryid?: number | null;
  groupid?: number | null;
  groupname?: string | null;
  userid?: number | null;
  canedit?: boolean;
  candelete?: boolean;
}

/** The shorter form, in which sites list the events between two moments. */
export interface ListedSiteEvent extends Omit<SiteEvent, 'course' | 'category' | 'url'> {
  /**
   * May be null, but the key itself matters: `toEvent` tells the two forms apart by its presence.
   */
  courseid?: number | null;
}

export interface SiteMonth {
  /** The first one is the day on which weeks begin; 0: Sunday. */
  daynames: { dayno: number }[];
  /**
   * An event is repeated on each day it covers, so readers must drop doubles by id.
   */
  weeks: { days: { mday: number; isweekend?: boolean; events: SiteEvent[] }[] }[];
}

export function toEvent(event: SiteEvent | ListedSiteEvent): AddonCalendarEvent {
  const type = typeOf(event);
  const courseId = 'courseid' in event ? event.courseid : (event as SiteEvent).course?.id;
  // The default applies only where `course` is undefined. A listed event with `courseid` 7 gets `{
  // id: 7 }`, without name or link; null or 0 gives no course.
  const { course = courseId ? { id: courseId } : undefined, category, url } = event as SiteEvent;
  const categoryid = event.categoryid ?? category?.id;
  return {
    id: event.id,
    name: event.name,
    description: event.description ?? '',
    location: event.location ?? '',
    eventtype: event.eventtype,
    formattedType: type,
    timestart: event.timestart,
    timeduration: event.timeduration,
    ...(event.modulename
      ? { modulename: event.modulename, moduleIcon: event.icon?.iconurl, moduleUrl: url }
      : { eventIcon: TYPE_ICONS[type] }),
    ...contextOf(type, { courseId: course?.id, categoryId: categoryid, userId: event.userid }),
    course,
    category: category ?? (categoryid ? { id: categoryid } : undefined),
    categoryid: categoryid ?? undefined,
    groupid: event.groupid ?? undefined,
    groupname: event.groupname ?? undefined,
    repeatid: event.repeatid ?? undefined,
    eventcount: event.eventcount ?? undefined,
    canedit: !!event.canedit,
    candelete: !!event.candelete,
  };
}

function typeOf({ modulename, eventtype }: Pick<SiteEvent, 'modulename' | 'eventtype'>): AddonCalendarEventType {
  // A module's event counts as 'course' even if its `eventtype` is 'user', and so does a type the
  // app doesn't know. `toEvent` still keeps the site's own word in `eventtype`.
  return !modulename && isEventType(eventtype) ? eventtype : 'course';
}

/** Where the site's filters look for their settings. */
export function contextOf(
  type: AddonCalendarEventType,
  { courseId, categoryId, userId }: { courseId?: number; categoryId?: number | null; userId?: number | null },
): Pick<AddonCalendarEvent, 'contextLevel' | 'contextInstanceId'> {
  // A group takes the context of its course: type 'group' with course 5 gives 'course' and 5.
  // Without a course id it falls through to the system context.
  if ((type === 'course' || type === 'group') && courseId) {
    return { contextLevel: 'course', contextInstanceId: courseId };
  }
  if (type === 'category' && categoryId) {
    return { contextLevel: 'coursecat', contextInstanceId: categoryId };
  }
  return type === 'user' && userId
    ? { contextLevel: 'user', contextInstanceId: userId }
    : { contextLevel: 'system', contextInstanceId: 0 };
}

/** What the form for an event holds. Texts but the description are plain; times are in seconds. */
export interface AddonCalendarForm {
  name: string;
  timestart: number;
  eventtype: AddonCalendarEventType;
  categoryid?: number;
  courseid?: number;
  /**
   * Goes with type 'group', whereas `courseid` goes with 'course'; `toFormData` sends just the one
   * that fits.
   */
  groupcourseid?: number;
  groupid?: number;
  location: string;
  /** HTML. */
  description: string;
  /** 0: no end, 1: until a moment, 2: so many minutes. */
  duration: 0 | 1 | 2;
  timedurationuntil?: number;
  timedurationminutes?: number;
  /** How often it takes place, week by week; only for new ones. */
  repeats?: number;
  /** For one of a series: 1 changes all of them. */
  repeateditall?: 0 | 1;
  repeatid?: number;
}

/**
 * In seconds: `duration` 2 with 90 minutes gives 5400; `duration` 1 from 1000 until 4600 gives
 * 3600.
 */
export function durationOf({ duration, timestart, timedurationuntil = 0, timedurationminutes = 0 }: AddonCalendarForm) {
  return duration === 1 ? timedurationuntil - timestart : duration === 2 ? timedurationminutes * 60 : 0;
}

/** The form as the site's own page would send it. */
export function toFormData(form: AddonCalendarForm, eventId: number, userId: number): string {
  const { eventtype: type, duration, repeatid, repeats = 1 } = form;
  // Ids of 0 or below mean the site doesn't have the event yet: -3 is sent as id 0 with the
  // 'create' marker.
  const action = eventId > 0 ? 'update' : 'create';
  // Spreading `false` adds nothing, so fields of other types or durations stay out. A new event
  // with `repeats` 3 sends `repeat` 1 and `repeats` 3; an existing one sends series fields only if
  // it has a `repeatid`.
  const fields: Record<string, string | number | undefined> = {
    id: Math.max(eventId, 0),
    userid: userId,
    visible: 1,
    instance: 0,
    [`_qf__core_calendar_local_event_forms_${action}`]: 1,
    name: form.name,
    timestart: form.timestart,
    eventtype: type,
    location: form.location,
    ...(type === 'course' && { courseid: form.courseid }),
    ...(type === 'group' && { groupcourseid: form.groupcourseid, groupid: form.groupid }),
    ...(type === 'category' && { categoryid: form.categoryid }),
    'description[text]': form.description,
    'description[format]': 1,
    duration,
    ...(duration === 1 && { timedurationuntil: form.timedurationuntil }),
    ...(duration === 2 && { timedurationminutes: form.timedurationminutes }),
    ...(eventId <= 0 && (repeats > 1 ? { repeat: 1, repeats } : { repeat: 0 })),
    ...(eventId > 0 && repeatid && { repeatid, repeateditall: form.repeateditall ?? 0 }),
  };
  // Otherwise `String` would send the text "undefined". Zeros and empty texts stay, so a cleared
  // location reaches the site.
  const given = Object.entries(fields).filter(([, value]) => value !== undefined);
  return new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString();
}
