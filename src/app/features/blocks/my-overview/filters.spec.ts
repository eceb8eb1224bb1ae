/*
 * Tests the filter rules, the reading of the block's settings and the sorting of courses with
 * small made-up records. The rules get a fixed time, so the results do not depend on the clock.
 */
import type { CoreCourseRecord } from '@/core/courses/services/records';
import { FILTERS, readSettings, sortCourses } from './filters';

const NOW = 1_000_000;
const course = (id: number, more: Partial<CoreCourseRecord> = {}): CoreCourseRecord => ({
  id,
  fullname: `Course ${id}`,
  ...more,
});

describe('the filters of the overview', () => {
  // Course 1 has no dates and so counts as in progress. Course 4 is past through completion alone,
  // and the enddate of 0 in course 6 means that it has no end.
  const courses = [
    course(1),
    course(2, { startdate: NOW + 1 }),
    course(3, { enddate: NOW - 1, isfavourite: true }),
    course(4, { completed: true }),
    course(5, { hidden: true, isfavourite: true }),
    course(6, { startdate: NOW - 1, enddate: 0 }),
  ];

  // Course 5 is starred as well as hidden, and only the two filters that admit hidden courses may
  // leave it.
  it.each([
    ['allincludinghidden', [1, 2, 3, 4, 5, 6]],
    ['all', [1, 2, 3, 4, 6]],
    ['inprogress', [1, 6]],
    ['future', [2]],
    ['past', [3, 4]],
    ['favourite', [3]],
    ['hidden', [5]],
  ])('"%s" leaves %j', (key, ids) => {
    expect(courses.filter((one) => FILTERS[key].rule(one, NOW)).map(({ id }) => id)).toEqual(ids);
  });

  it('are those that the site offers, with its own ones', () => {
    // Values are JSON inside strings: '"0"' is read as the text 0 and switches its filter off.
    const settings = readSettings({
      name: 'myoverview',
      configs: [
        { name: 'displaygroupingpast', value: '"0"' },
        { name: 'displaygroupingall', value: '"1"' },
        { name: 'displaygroupingcustomfield', value: '"1"' },
        { name: 'customfiltergrouping', value: '"season"' },
        { name: 'customfieldsexport', value: '[{"name":"Spring","value":"1"}]' },
      ],
    });
    expect([...settings.hidden]).toEqual(['past']);
    expect(settings).toMatchObject({ customField: 'season', customFilter: [{ name: 'Spring', value: '1' }] });
    expect(readSettings({ name: 'myoverview' }).hidden.size).toBe(0);
  });

  it('sorts by the last visit, and what was never opened by name', () => {
    // Comparing names letter by letter would put Course 10 before Course 9; the expected order
    // needs numeric comparison.
    const sorted = sortCourses(
      [course(10), course(9), course(1, { lastaccess: 5 }), course(2, { lastaccess: 7 })],
      'lastaccess',
    );
    expect(sorted.map(({ id }) => id)).toEqual([2, 1, 9, 10]);
  });
});
