import { dayjs } from '@/services/utils/time/dates';
import type { AddonCalendarEvent, AddonCalendarEventType } from './calendar-records';
import { CalendarDate, addDays, byTime, dateOf, isSameDay, startOfDay, weekdayOf } from './event-time';

/** A day as the month shows it. */
export interface MonthDay {
  readonly date: CalendarDate;
  readonly mday: number;
  readonly istoday: boolean;
  readonly isweekend: boolean;
  readonly ispast: boolean;
  readonly hasevents: boolean;
  /** Something that has gone on for days ends. */
  readonly haslastdayofevent: boolean;
  readonly calendareventtypes: readonly AddonCalendarEventType[];
  readonly filteredEvents: readonly AddonCalendarEvent[];
}

export interface MonthWeek {
  /** Cells before the first day of the month, and after the last one. */
  readonly prepadding: readonly number[];
  readonly days: readonly MonthDay[];
  readonly postpadding: readonly number[];
}

/** The day on which weeks begin in the user's language; 0: Sunday. */
export function firstWeekdayHere(): number {
  return dayjs.Ls[dayjs.locale()]?.weekStart ?? 0;
}

/** The names of the weekdays, in the order of the columns. */
export function getWeekdays(firstWeekday: number): { shortname: string; fullname: string }[] {
  return Array.from({ length: 7 }, (_, place) => {
    const day = dayjs().day((firstWeekday + place) % 7);
    return { shortname: day.format('dd'), fullname: day.format('dddd') };
  });
}

/** The weeks of a month, with the events of each day in its order. */
export function buildWeeks(
  { year, month }: Pick<CalendarDate, 'year' | 'month'>,
  events: readonly AddonCalendarEvent[],
  firstWeekday: number,
  weekend: readonly number[] = [0, 6],
  now = Date.now() / 1000,
): MonthWeek[] {
  const first = { year, month, day: 1 };
  const length = addDays({ year, month: month + 1, day: 1 }, -1).day;
  // Where each day begins, and the last one ends: on the days when the clocks change these aren't 24 hours apart.
  const starts = Array.from({ length: length + 1 }, (_, place) => startOfDay({ year, month, day: place + 1 }));
  const eventsOfDay = divide(events, starts);
  const today = dateOf(now);
  const before = (weekdayOf(first) - firstWeekday + 7) % 7;

  const days = eventsOfDay.map((ofDay, place): MonthDay => {
    const date = { year, month, day: place + 1 };
    return {
      date,
      mday: date.day,
      istoday: isSameDay(date, today),
      isweekend: weekend.includes((firstWeekday + before + place) % 7),
      ispast: starts[place + 1] <= now,
      hasevents: ofDay.length > 0,
      haslastdayofevent: ofDay.some(
        ({ timestart, timeduration }) => timestart < starts[place] && timestart + timeduration <= starts[place + 1],
      ),
      calendareventtypes: [...new Set(ofDay.map(({ formattedType }) => formattedType))],
      filteredEvents: ofDay,
    };
  });
  const blanks = (count: number): number[] => Array.from({ length: Math.max(0, count) }, (_, place) => place);
  return Array.from({ length: Math.ceil((before + length) / 7) }, (_, week) => ({
    prepadding: blanks(week === 0 ? before : 0),
    days: days.slice(Math.max(0, week * 7 - before), (week + 1) * 7 - before),
    postpadding: blanks((week + 1) * 7 - before - length),
  }));
}

/** The events of each day; one that takes longer stands on each of its days. */
function divide(events: readonly AddonCalendarEvent[], starts: readonly number[]): AddonCalendarEvent[][] {
  const days: AddonCalendarEvent[][] = starts.slice(1).map(() => []);
  for (const event of [...events].sort(byTime)) {
    const { timestart, timeduration } = event;
    // It begins in the last day that has begun by then.
    let day = Math.max(
      0,
      starts.findLastIndex((start) => start <= timestart),
    );
    do {
      days[day]?.push(event);
      day++;
    } while (day < days.length && timestart + timeduration > starts[day]);
  }
  return days;
}
