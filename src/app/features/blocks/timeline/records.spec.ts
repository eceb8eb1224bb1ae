/*
 * Checks which days groupByDay makes of five events around a fixed noon, and how it colours them.
 */
import { TimelineEvent, getRange, groupByDay } from './records';

const NOW = new Date(2027, 4, 10, 12, 0);
const at = (day: number, hour: number): number => new Date(2027, 4, day, hour).getTime() / 1000;
const event = (id: number, timesort: number): TimelineEvent => ({ id, name: `Event ${id}`, url: '', timesort });

describe('the days of the timeline', () => {
  const events = [
    event(1, at(9, 8)),
    event(2, at(10, 8)),
    event(3, at(10, 18)),
    event(4, at(17, 23)),
    event(5, at(18, 1)),
  ];

  // The range of next7days ends at the midnight after the 17th, so event 4 at 23:00 is in and
  // event 5 at 1:00 on the 18th is out.
  it.each([
    ['all', [[1], [2, 3], [4], [5]]],
    ['overdue', [[1], [2]]],
    ['next7days', [[3], [4]]],
    ['next30days', [[3], [4], [5]]],
  ])('for "%s" hold %j', (key, days) => {
    // Reversed input shows that groupByDay does the sorting.
    const groups = groupByDay(events.toReversed(), getRange(key, NOW), NOW);
    expect(groups.map((day) => day.events.map(({ id }) => id))).toEqual(days);
  });

  it('stand out when everything on them is overdue, and when they are today', () => {
    expect(groupByDay(events, {}, NOW).map(({ color }) => color)).toEqual(['danger', 'primary', undefined, undefined]);
  });
});
