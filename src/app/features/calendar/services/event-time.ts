import { dayjs } from '@/services/utils/time/dates';
import { CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import type { AddonCalendarEvent } from './calendar-records';

// Days are those of the device, whatever zone the site has. They don't all have 24 hours.

type Times = Pick<AddonCalendarEvent, 'timestart' | 'timeduration'>;

/** A day of the user's calendar; months count from 1. */
export interface CalendarDate {
  readonly year: number;
  readonly month: number;
  readonly day: number;
}

export function dateOf(seconds: number): CalendarDate {
  const date = new Date(seconds * 1000);
  return { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() };
}

/** In seconds. A day beyond the end of the month lies in the next one. */
export function startOfDay({ year, month, day }: CalendarDate): number {
  const date = new Date(2000, 0, 1);
  // The constructor takes the years 0 to 99 for those of the last century.
  date.setFullYear(year, month - 1, day);
  return date.getTime() / 1000;
}

/** The day so many days later, or before. */
export function addDays({ year, month, day }: CalendarDate, count: number): CalendarDate {
  return dateOf(startOfDay({ year, month, day: day + count }) + 1);
}

/** The first day of the month so many months later, or before. */
export function addMonths({ year, month }: Pick<CalendarDate, 'year' | 'month'>, count: number): CalendarDate {
  return dateOf(startOfDay({ year, month: month + count, day: 1 }) + 1);
}

export function isSameDay(a: CalendarDate, b: CalendarDate): boolean {
  return a.year === b.year && a.month === b.month && a.day === b.day;
}

/** The same time of day so many weeks later, in seconds. */
export function addWeeks(seconds: number, count: number): number {
  return dayjs(seconds * 1000)
    .add(count, 'week')
    .unix();
}

/** 0: Sunday. */
export function weekdayOf(date: CalendarDate): number {
  return new Date(startOfDay(date) * 1000).getDay();
}

/** Whether an event takes place between two moments. One that ends with the first doesn't. */
export function takesPlace({ timestart, timeduration }: Times, from: number, to: number): boolean {
  return timestart < to && (timeduration > 0 ? timestart + timeduration > from : timestart >= from);
}

export function isPast({ timestart, timeduration }: Times, now = Date.now() / 1000): boolean {
  return timestart + (timeduration || 0) < now;
}

/** The order of lists: by the beginning, the shorter one first. */
export function byTime(a: Times, b: Times): number {
  return a.timestart - b.timestart || a.timeduration - b.timeduration;
}

/**
 * When an event takes place, for people: "Today, 14:00 – 15:00".
 *
 * @param timeFormat Of the hours; see `AddonCalendarProvider.getTimeFormat`.
 * @param shown The day on whose page it stands: that one isn't named.
 */
export function formatEventTime({ timestart, timeduration }: Times, timeFormat: string, shown?: CalendarDate): string {
  const first = dateOf(timestart);
  const last = dateOf(timeduration ? timestart + timeduration : timestart);
  const time = (seconds: number): string => CoreTimeUtils.instance.userDate(seconds * 1000, timeFormat);
  const text = (seconds: number, date: CalendarDate): string =>
    shown && isSameDay(date, shown) ? time(seconds) : `${formatDay(seconds)}, ${time(seconds)}`;

  if (!timeduration) {
    return text(timestart, first);
  }
  const end = timestart + timeduration;
  return `${text(timestart, first)} – ${isSameDay(first, last) ? time(end) : text(end, last)}`;
}

/** "Today", "Tomorrow", or the date; with the year where it is another one. */
export function formatDay(seconds: number): string {
  const date = dateOf(seconds);
  const now = dateOf(Date.now() / 1000);
  const near = [
    [-1, 'addon.calendar.yesterday'],
    [0, 'addon.calendar.today'],
    [1, 'addon.calendar.tomorrow'],
  ] as const;
  const found = near.find(([days]) => isSameDay(date, addDays(now, days)));
  if (found) {
    return Translate.instance.instant(found[1]);
  }
  const format = date.year === now.year ? 'core.strftimedayshort' : 'core.strftimedaydate';
  return CoreTimeUtils.instance.userDate(seconds * 1000, format);
}

// The values of the browser's fields for a date with a time: "2027-03-28T02:30".

export function toFieldValue(seconds: number): string {
  return dayjs(seconds * 1000).format('YYYY-MM-DDTHH:mm');
}

/** Gives the moment that the field had, where it is still the same: an hour can come twice on the last day of summer time. */
export function fromFieldValue(value: string, before = NaN): number {
  return !Number.isNaN(before) && value === toFieldValue(before) ? before : dayjs(value).unix();
}
