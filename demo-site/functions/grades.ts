/*
 * Reports grades as course totals, as a table ready to be drawn and as plain records. An activity
 * is split into items, its own grade and its outcomes; the grade of each item becomes a
 * percentage, and the mean of those percentages is the course total. Both user reports enter the
 * course first, then settle whose grades the caller may see, and then build one result per person.
 * No figures are kept here: they are worked out from the gradebook on each call.
 */
import { missingCapability, SiteError } from '../errors.ts';
import { gradeOf } from '../gradebook.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, optional } from '../schema.ts';
import type { Activity, Course, Section } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import type { Person } from '../school/people.ts';
import { activitiesIn } from '../school/school.ts';
import { show } from '../texts.ts';

/** What can be graded in an activity: its work, and each outcome. */
interface Item {
  /**
   * Activity 12 has 100,120 for its own grade and 100,121 for its first outcome. Nine outcomes fit
   * before the ids reach the next activity.
   */
  readonly id: number;
  readonly activity: Activity;
  readonly name: string;
  /** 0 the activity's own grade, from 1000 on its outcomes. */
  readonly itemNumber: number;
  /**
   * The number of steps if there is a scale, otherwise the highest number of points.
   */
  readonly max: number;
  /**
   * Empty when the item is graded in points; the code tells the two kinds apart by its length.
   */
  readonly scale: readonly string[];
}

/**
 * An activity with neither points nor a scale has no item of its own but may still have outcomes.
 * If it has both, the scale wins.
 */
function itemsOf(activity: Activity): Item[] {
  const id = 100_000 + activity.id * 10;
  const { name, maxGrade, scale, outcomes } = activity;
  return [
    ...(maxGrade || scale.length ? [{ id, activity, name, itemNumber: 0, max: scale.length || maxGrade, scale }] : []),
    ...outcomes.map((outcome, index) => ({
      id: id + 1 + index,
      activity,
      name: outcome.name,
      itemNumber: 1000 + index,
      max: outcome.scale.length,
      scale: outcome.scale,
    })),
  ];
}

/** The items that somebody finds in the report of a course. */
function itemsFor({ world }: Call, course: Course, whose: Person): Item[] {
  // Asks about the person whose report it is, not about the caller: a student's report leaves out
  // hidden activities even when a teacher reads it.
  const teaches = world.school.teaches(whose, course);
  return activitiesIn(course)
    .filter((activity) => teaches || activity.visible)
    .flatMap(itemsOf);
}

function percentage(call: Call, whose: Person, item: Item): number | undefined {
  const grade = gradeOf(call.world, whose, item.activity, item.itemNumber);
  // Steps on a scale count from 1, so the lowest gives 0 and the highest 100: step 3 of 4 is 2 /
  // 3, or 66.67. The fallback to 1 avoids dividing by zero on a scale with one step. In points, 15
  // of 20 gives 75.
  return grade && (item.scale.length ? (grade.raw - 1) / (item.max - 1 || 1) : grade.raw / item.max) * 100;
}

/** The mean of all that is graded. */
function courseTotal(call: Call, course: Course, whose: Person): number | undefined {
  // Ungraded items drop out instead of counting as 0, while a real 0 stays in. With 75, 50 and one
  // ungraded item the total is 62.5.
  const known = itemsFor(call, course, whose).flatMap((item) => percentage(call, whose, item) ?? []);
  return known.length ? known.reduce((sum, one) => sum + one, 0) / known.length : undefined;
}

function shown(call: Call, whose: Person, item: Item): string {
  const grade = gradeOf(call.world, whose, item.activity, item.itemNumber);
  if (!grade) return '-';
  // Grades on a scale are shown as the word for their step, step 1 being the first in the list;
  // points get two decimals.
  return item.scale.length ? item.scale[grade.raw - 1] : grade.raw.toFixed(2);
}

/** Whose grades a call is about: one person, or, for those who may see them all, everybody in the course. */
function subjects(call: Call, course: Course, userId: number, groupId: number): Person[] {
  const { accounts, rights } = call.world;
  const seesAll = rights.has(call.person, 'grade:viewall', course);
  // A user id of 0 means nobody in particular. With a person given, the group is ignored, and a
  // course that hides its grades shows them only to those who may see all.
  if (userId) {
    const whose = call.world.accountSeenBy(call.person, userId, course);
    if (!course.members.has(whose.id)) throw new SiteError('notenroled', 'The user is not enrolled in this course');
    if (!course.showGrades && !seesAll) throw new SiteError('nopermissiontoviewgrades', 'Can not view grades.');
    return [whose];
  }
  if (!seesAll) throw missingCapability('grade:viewall');
  // If no group has this id, the students are not narrowed down. Only members with the student
  // role are listed, so teachers get no table.
  const group = course.groups.find((one) => one.id === groupId);
  return accounts.people.filter(
    (person) => course.members.get(person.id)?.role === 'student' && (!group || group.members.has(person.id)),
  );
}

define('gradereport_overview_get_course_grades', { userid: optional(int, 0) }, ({ userid }, call) => {
  const whose = call.world.accountSeenBy(call.person, userid);
  return {
    grades: call.world.school
      .coursesOf(whose)
      .filter((course) => course.showGrades)
      .map((course) => {
        const total = courseTotal(call, course, whose);
        // Both grades are strings, rounded to two and to five places. With nothing graded they are
        // a dash and null, which keeps that apart from a total of 0.
        return { courseid: course.id, grade: total?.toFixed(2) ?? '-', rawgrade: total?.toFixed(5) ?? null };
      }),
    warnings: [],
  };
});

const COLUMNS = ['weight', 'grade', 'range', 'percentage', 'feedback', 'contributiontocoursetotal'] as const;
/** The course, the categories in it, their items. */
const DEPTH = 3;

/**
 * Items and the total share this, so their cells line up under the same columns. The type of the
 * values demands a text for each column.
 */
function cells(values: Readonly<Record<(typeof COLUMNS)[number], string>>, kind: string, level: number, row: number) {
  return Object.fromEntries(
    COLUMNS.map((name) => [
      name,
      {
        class: `level${level} ${row % 2 ? 'levelodd' : 'leveleven'} ${kind} b1b itemcenter column-${name}`,
        content: values[name],
        headers: `row_${row} ${name}`,
      },
    ]),
  );
}

const parity = (level: number) => (level % 2 ? 'levelodd' : 'leveleven');
const icon = (name: string, title: string) =>
  `<i class="icon fa fa-${name} fa-fw icon itemicon" title="${title}" aria-label="${title}"></i>`;

/** A bar beside as many rows as its `height`. */
function categoryRow(whose: Person, id: number, name: string, level: number, height: number): object {
  // Every row has to fill nine columns, bars included. The course row is its bar plus 8; a
  // category row is the course's bar, its own and 7; an item at level 3 is two bars, 1 for its
  // name and 6 cells.
  return {
    itemname: {
      class: `level${level} ${parity(level)} oddd${level} b1b b1t column-itemname`,
      colspan: DEPTH - level + COLUMNS.length,
      content: icon('folder', 'Category') + name,
      id: `cat_${id}_${whose.id}`,
    },
    leader: { class: `level${level} oddd${level} b1t b2b b1l`, rowspan: height },
  };
}

/** @param weight How much of the course it is, from 0 to 1. */
function itemRow(call: Call, whose: Person, item: Item, weight: number, level: number, row: number): object {
  const { activity, itemNumber, scale } = item;
  const percent = percentage(call, whose, item);
  // The activity's own grade has number 0, which counts as false, so this test singles out the
  // outcomes here and for the weight.
  const picture = itemNumber
    ? icon('list-alt', 'Outcome')
    : `<img class="icon itemicon" alt="" src="${call.root}/theme/image.php/harbour/${activity.type}/1/icon">`;
  const address = `${call.root}/mod/${activity.type}/view.php?id=${activity.id}`;
  // The contribution is the percentage times the weight: 80 % in one of four items gives 20 %.
  // Feedback that is missing or empty becomes a space, so that the cell is not blank.
  const values = {
    weight: itemNumber ? '-' : `${(100 * weight).toFixed(2)} %`,
    grade: shown(call, whose, item),
    range: scale.length ? `${scale[0]}&ndash;${scale.at(-1)}` : `0&ndash;${item.max}`,
    percentage: percent === undefined ? '-' : `${percent.toFixed(2)} %`,
    feedback: gradeOf(call.world, whose, activity, itemNumber)?.feedback || '&nbsp;',
    contributiontocoursetotal: percent === undefined ? '-' : `${(percent * weight).toFixed(2)} %`,
  };
  return {
    itemname: {
      class: `level${level} ${parity(level)} item b1b column-itemname`,
      colspan: DEPTH - level + 1,
      content: `${picture}<a class="gradeitemheader" href="${address}">${show(call, item.name)}</a>`,
      id: `row_${item.id}_${whose.id}`,
    },
    ...cells(values, 'item', level, row),
  };
}

function totalRow(call: Call, course: Course, whose: Person, row: number): object {
  const total = courseTotal(call, course, whose);
  // The total is a mean of percentages, so the same figure serves as grade and as percentage, and
  // the range is fixed.
  const values = {
    weight: '-',
    grade: total?.toFixed(2) ?? '-',
    range: '0&ndash;100',
    percentage: total === undefined ? '-' : `${total.toFixed(2)} %`,
    feedback: '&nbsp;',
    contributiontocoursetotal: '-',
  };
  return {
    itemname: {
      class: 'level1 levelodd baggt b2b column-itemname',
      colspan: DEPTH - 1,
      content: `${icon('calculator', 'Mean of grades')}Course total`,
      id: `row_${100_000 + course.id}_${whose.id}`,
    },
    ...cells(values, 'baggt', 1, row),
  };
}

/** The report as the site's own page draws it: a bar beside each category, and its items one column further right. */
function tableOf(call: Call, course: Course, whose: Person): object[] {
  const items = itemsFor(call, course, whose);
  const itemsIn = ({ id }: Section) => items.filter(({ activity }) => activity.sectionId === id);
  // A section becomes a category only if it has a number other than 0 and at least two items.
  // Other items stand directly under the course.
  const categories = course.sections.filter((section) => section.number && itemsIn(section).length > 1);
  // The course's bar spans all items, all category rows, this row and the total. Five items, two
  // of them in one category, make 5 + 1 + 2 = 8 rows.
  const rows = [categoryRow(whose, course.id, show(call, course.fullname), 1, items.length + categories.length + 2)];
  const add = (item: Item, level: number) =>
    rows.push(itemRow(call, whose, item, 1 / items.length, level, rows.length));

  const isInside = (item: Item) => categories.some(({ id }) => id === item.activity.sectionId);
  // Loose items must come before the categories: the bar of a category covers the rows right after
  // it, so they can't be mixed in between.
  items.filter((item) => !isInside(item)).forEach((item) => add(item, 2));
  for (const section of categories) {
    const inside = itemsIn(section);
    const name = show(call, section.name || `Topic ${section.number}`);
    // Categories and items are numbered apart, so that numbers meet.
    rows.push(categoryRow(whose, inside[0].id, name, 2, inside.length + 1));
    inside.forEach((item) => add(item, 3));
  }
  // Reports end with a row that holds nothing.
  return [...rows, totalRow(call, course, whose, rows.length), []];
}

const reportArguments = { courseid: int, userid: optional(int, 0), groupid: optional(int, 0) };

define('gradereport_user_get_grades_table', reportArguments, ({ courseid, userid, groupid }, call) => {
  // Entering comes first, because whose grades may be seen depends on the course.
  const course = call.world.school.enter(call.person, courseid);
  return {
    tables: subjects(call, course, userid, groupid).map((whose) => ({
      courseid,
      userid: whose.id,
      userfullname: fullName(whose),
      maxdepth: DEPTH,
      tabledata: tableOf(call, course, whose),
    })),
    warnings: [],
  };
});

define('gradereport_user_get_grade_items', reportArguments, ({ courseid, userid, groupid }, call) => {
  const course = call.world.school.enter(call.person, courseid);
  const record = (whose: Person, item: Item) => {
    // The numbers of outcomes are mapped from the item number: 1000 becomes outcome 1 and scale
    // 1001, while an activity's own scale is 1.
    const { activity, itemNumber, scale } = item;
    const grade = gradeOf(call.world, whose, activity, itemNumber);
    return {
      id: item.id,
      itemname: show(call, item.name),
      itemtype: 'mod',
      itemmodule: activity.type,
      iteminstance: activity.instance,
      itemnumber: itemNumber,
      categoryid: course.id,
      outcomeid: itemNumber ? itemNumber - 999 : null,
      scaleid: scale.length ? 1 + itemNumber : null,
      locked: false,
      cmid: activity.id,
      graderaw: grade?.raw ?? null,
      gradedatesubmitted: null,
      gradedategraded: grade?.time ?? null,
      gradehiddenbydate: false,
      gradeneedsupdate: false,
      gradeishidden: false,
      gradeislocked: false,
      gradeisoverridden: false,
      gradeformatted: shown(call, whose, item),
      grademin: scale.length ? 1 : 0,
      grademax: item.max,
      rangeformatted: scale.length ? `${scale[0]}&ndash;${scale.at(-1)}` : `0&ndash;${item.max}`,
      feedback: grade?.feedback ?? '',
      feedbackformat: 1,
    };
  };
  return {
    usergrades: subjects(call, course, userid, groupid).map((whose) => {
      const total = courseTotal(call, course, whose);
      // Added last, after the items. Its raw grade is the unrounded mean, or null when nothing is
      // graded.
      const ofCourse = {
        id: 100_000 + course.id,
        itemname: null,
        itemtype: 'course',
        itemmodule: null,
        iteminstance: course.id,
        itemnumber: null,
        outcomeid: null,
        scaleid: null,
        graderaw: total ?? null,
        gradeformatted: total?.toFixed(2) ?? '-',
      };
      return {
        courseid,
        userid: whose.id,
        userfullname: fullName(whose),
        maxdepth: DEPTH,
        gradeitems: [...itemsFor(call, course, whose).map((item) => record(whose, item)), ofCourse],
      };
    }),
    warnings: [],
  };
});
