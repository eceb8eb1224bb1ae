/*
 * Runs the grades services against the demo site. Each test signs in first and then reads through
 * the same singletons that the app uses. Two tests take ids from the rows of `buildGradeTable` and
 * ask `CoreGradesHelper` for the same items, so the table and the single item have to agree. The
 * expected names, ids and grades belong to the demo site's data and have to change together with
 * it.
 */
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { CoreGrades, CoreGradesHelper } from '../index';
import { buildGradeTable } from './grade-table';

const COURSE = 2;
/** Its sections are categories. */
const SUMMER = 20;
const MAYA = 3;

describe('grades', () => {
  setUpClient();

  it('of all courses carry the names of these', async () => {
    await signIn(demoSite());
    const list = await CoreGradesHelper.instance.buildCoursesGradesList(await CoreGrades.instance.fetchCoursesGrades());
    expect(list.find(({ courseid }) => courseid === COURSE)).toMatchObject({
      courseFullName: 'Life between the tides',
      grade: expect.stringMatching(/^\d+\.\d\d$/),
    });
  });

  it('of a course make a table whose rows are all as wide as its header', async () => {
    await signIn(demoSite());
    const { columns, rows } = buildGradeTable(await CoreGrades.instance.fetchCourseGradeTable(COURSE));
    // Counts cells and not columns: a column with colspan 2 adds 2.
    const width = columns.reduce((sum, { colspan }) => sum + colspan, 0);
    // Holds, for the category bars above the current row, how many further rows they reach into.
    let bars: number[] = [];
    for (const row of rows.filter(({ itemtype }) => itemtype)) {
      bars = bars.filter((height) => height > 0);
      // A category adds one cell, its own bar. An item adds one for each column it has a value
      // for; the first column is left out because `row.colspan` covers it.
      const own = row.itemtype === 'category' ? 1 : columns.slice(1).filter(({ name }) => name in row).length;
      expect(bars.length + row.colspan + own, row.gradeitem).toBe(width);
      // A category with rowspan 3 leaves this line as 2, so it takes one cell from each of the
      // next two rows. At 0 the filter above drops it.
      bars = [...bars, ...(row.itemtype === 'category' ? [row.rowspan] : [])].map((height) => height - 1);
    }
    // The row without cells has an empty `itemtype`, which also kept it out of the loop.
    expect(rows.at(-1)?.itemtype).toBe('');
  });

  it('of one item have its name without icon and link, and no empty cells', async () => {
    await signIn(demoSite());
    const { rows } = buildGradeTable(await CoreGrades.instance.fetchCourseGradeTable(COURSE, MAYA));
    const { id } = rows.find(({ gradeitem }) => gradeitem === 'Food webs')!;
    const item = await CoreGradesHelper.instance.fetchGradeItem(COURSE, id);
    expect(item).toMatchObject({
      itemname: 'Food webs',
      link: expect.stringContaining('/mod/quiz/view.php?id='),
      image: expect.stringContaining('/quiz/'),
      grade: '72.50',
      feedback: expect.stringContaining('question 4'),
    });
    expect(await CoreGradesHelper.instance.fetchGradeItem(COURSE, 1)).toBeNull();

    // The key itself has to be missing; an empty string would fail here.
    const ungraded = rows.find(({ itemtype, grade }) => itemtype === 'item' && grade === '-')!;
    expect(await CoreGradesHelper.instance.fetchGradeItem(COURSE, ungraded.id)).not.toHaveProperty('feedback');
  });

  it('of an item are never those of a category with the same number', async () => {
    await signIn(demoSite());
    const { rows } = buildGradeTable(await CoreGrades.instance.fetchCourseGradeTable(SUMMER));
    const items = rows.filter(({ itemtype }) => itemtype === 'item');
    const found = await Promise.all(items.map(({ id }) => CoreGradesHelper.instance.fetchGradeItem(SUMMER, id)));
    // `Promise.all` keeps the order of the ids, so a category taken for an item would show as a
    // wrong name in its place.
    expect(found.map((item) => item?.itemname)).toEqual(items.map(({ gradeitem }) => gradeitem));
  });

  it('are given in an activity by points or by the choices of a scale', async () => {
    await signIn(demoSite(), 'teacher');
    const none = { label: 'None', value: -1 };
    const drawing = 2151;
    // Array lengths count in `toMatchObject`: each `{}` is a choice that has to be there, whatever
    // it holds.
    expect(await CoreGradesHelper.instance.getActivitySettings(drawing)).toMatchObject({
      maxGrade: 0,
      scale: [none, { label: 'Look again', value: 1 }, { label: 'Good', value: 2 }, { label: 'Excellent', value: 3 }],
      method: 'simple',
      outcomes: [{ name: 'Observes closely', options: [{ ...none, value: 0 }, {}, {}, { label: 'Always', value: 3 }] }],
    });
    const report = await CoreGradesHelper.instance.getActivitySettings(2150);
    expect(report).toMatchObject({ maxGrade: expect.any(Number), outcomes: [] });
    expect(report).not.toHaveProperty('scale');

    const yuki = 6;
    // By the scale above, 3 is "Excellent". Number 1000 is the outcome, at its second choice.
    const grades = await CoreGradesHelper.instance.getActivityGrades(20, drawing, yuki);
    expect(grades.map(({ itemnumber, graderaw }) => [itemnumber, graderaw])).toEqual([
      [0, 3],
      [1000, 2],
    ]);
  });
});
