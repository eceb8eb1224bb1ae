/*
 * Checks in a real browser how events are spread over the days of a month and how their times are
 * written. Small helpers build events from local times and flatten the weeks into days, so that a
 * test can compare plain lists of ids. Tests that depend on a time zone first override the zone of
 * the browser and wait for that, because local times are read in whatever zone holds at that
 * moment.
 */
import { cdp } from 'vitest/browser';
import { setUpClient } from '@testing/client';
import type { AddonCalendarEvent } from './calendar-records';
import { addDays, formatEventTime, fromFieldValue, startOfDay, toFieldValue } from './event-time';
import { MonthDay, buildWeeks } from './month-grid';

interface Session {
  send(method: 'Emulation.setTimezoneOverride', params: { timezoneId: string }): Promise<void>;
}

const setZone = (timezoneId: string): Promise<void> =>
  (cdp() as unknown as Session).send('Emulation.setTimezoneOverride', { timezoneId });

/**
 * A time without an offset is read as local, so the same text gives another moment after setZone.
 */
const seconds = (time: string): number => new Date(time).getTime() / 1000;

/**
 * The cast lets an event have just the fields that these tests need; without an end its duration
 * is 0.
 */
const event = (id: number, from: string, to?: string): AddonCalendarEvent =>
  ({
    id,
    name: `Event ${id}`,
    formattedType: 'user',
    timestart: seconds(from),
    timeduration: to ? seconds(to) - seconds(from) : 0,
  }) as AddonCalendarEvent;

describe('the days of a month', () => {
  setUpClient();
  afterEach(() => setZone(''));

  // Weeks begin on Monday here, and the padding is dropped, so place 0 is the first of the month.
  const daysOf = (year: number, month: number, events: AddonCalendarEvent[], now?: number): MonthDay[] =>
    buildWeeks({ year, month }, events, 1, [0, 6], now).flatMap(({ days }) => days);
  // Days without events are left out, so an event on a wrong day shows up as an extra key.
  const idsByDay = (days: MonthDay[]): Record<number, number[]> =>
    Object.fromEntries(
      days.filter(({ hasevents }) => hasevents).map((day) => [day.mday, day.filteredEvents.map(({ id }) => id)]),
    );

  it('stand in weeks that begin on the day of the site, with blanks around them', () => {
    // 1 May 2027 is a Saturday: (6 - 1 + 7) % 7 gives 5 blanks before it. 5 + 31 cells need 6
    // weeks, which leaves 42 - 36 = 6 blanks at the end.
    const weeks = buildWeeks({ year: 2027, month: 5 }, [], 1);
    expect(
      weeks.map(({ prepadding, days, postpadding }) => [prepadding.length, days.length, postpadding.length]),
    ).toEqual([
      [5, 2, 0],
      [0, 7, 0],
      [0, 7, 0],
      [0, 7, 0],
      [0, 7, 0],
      [0, 1, 6],
    ]);
    expect(weeks[0].days.every(({ isweekend }) => isweekend)).toBe(true);
  });

  it('hold the events that touch them, also over midnight and the ends of the month', () => {
    const days = daysOf(2027, 5, [
      event(1, '2027-05-04T22:00', '2027-05-05T03:00'),
      event(2, '2027-05-05T00:00', '2027-05-06T00:00'),
      event(3, '2027-05-31T20:00', '2027-06-02T20:00'),
      event(4, '2027-04-29T20:00', '2027-05-02T20:00'),
      event(5, '2027-05-05T00:00'),
    ]);
    // On the 5th, event 1 began the evening before; 5 and 2 both begin at midnight, and the one
    // without duration comes first. Event 2 ends as the 6th begins and so isn't on it.
    expect(idsByDay(days)).toEqual({ 1: [4], 2: [4], 4: [1], 5: [1, 5, 2], 31: [3] });
    // Event 4 ends on the 2nd and event 1 on the 5th. Event 3 goes on into June, and event 2 began
    // on the day it ends.
    expect(days.filter(({ haslastdayofevent }) => haslastdayofevent).map(({ mday }) => mday)).toEqual([2, 5]);
  });

  it.each([
    // The day has 23 hours, and there is no half past two.
    ['Europe/Berlin', 2027, 3, 28, '2027-03-28T23:30'],
    // It has 25, and half past two comes twice.
    ['Europe/Berlin', 2027, 10, 31, '2027-10-31T23:30'],
    ['America/Sao_Paulo', 2018, 11, 4, '2018-11-04T01:15'],
    ['Pacific/Auckland', 2027, 4, 4, '2027-04-04T23:59'],
  ])('are right when the clocks change in %s', async (zone, year, month, day, late) => {
    await setZone(zone);
    // The ids are the places: 0 is the last minute of the day before, 1 lies late in the day of
    // the change, 2 is the first moment of the day after.
    const [before, on, after] = [
      new Date(year, month - 1, day - 1, 23, 59),
      new Date(late),
      new Date(year, month - 1, day + 1, 0, 0),
    ].map((date, place) => ({ ...event(place, late), timestart: date.getTime() / 1000 }));
    // Neighbours outside the month are not expected: after 31 October, event 2 falls on 1 November
    // and is dropped.
    expect(idsByDay(daysOf(year, month, [before, on, after]))).toEqual({
      ...(day > 1 && { [day - 1]: [0] }),
      [day]: [1],
      ...(day < 30 && { [day + 1]: [2] }),
    });
    expect(addDays(addDays({ year, month, day }, 1), -1)).toEqual({ year, month, day });
    expect(addDays({ year, month, day: day - 1 }, 1)).toEqual({ year, month, day });
  });

  it('follow the clock of the device, whatever the site said when it was asked', () => {
    // One minute into the 10th, the nine days before it are past, but the 10th itself isn't.
    const days = daysOf(2027, 5, [], startOfDay({ year: 2027, month: 5, day: 10 }) + 60);
    expect(days.filter(({ istoday }) => istoday).map(({ mday }) => mday)).toEqual([10]);
    expect(days.filter(({ ispast }) => ispast)).toHaveLength(9);
  });

  it('keep the hour that comes twice, when the user leaves the field as it is', async () => {
    await setZone('Europe/Berlin');
    // Months count from 0 here. 01:30 UTC is the second 02:30 in Berlin; the first one was at
    // 00:30 UTC.
    const second = Date.UTC(2027, 9, 31, 1, 30) / 1000;
    expect(toFieldValue(second)).toBe('2027-10-31T02:30');
    expect(fromFieldValue('2027-10-31T02:30', second)).toBe(second);
    // A changed field is parsed afresh, and 03:30 comes only once, an hour after the second 02:30.
    expect(fromFieldValue('2027-10-31T03:30', second)).toBe(second + 3600);
  });

  it('name only the days that one doesn’t see already', () => {
    // Only Date is faked, so real timers go on running. Today is 4 May 2027, which makes the 5th
    // tomorrow.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 4, 4, 12) });
    const night = event(1, '2027-05-04T22:00', '2027-05-05T03:00');
    expect(formatEventTime(night, '%H:%M')).toBe('Today, 22:00 – Tomorrow, 03:00');
    expect(formatEventTime(night, '%H:%M', { year: 2027, month: 5, day: 5 })).toBe('Today, 22:00 – 03:00');
    expect(formatEventTime(event(2, '2028-05-04T08:00', '2028-05-04T09:30'), '%H:%M')).toBe(
      'Thursday, 4 May 2028, 08:00 – 09:30',
    );
    vi.useRealTimers();
  });
});
