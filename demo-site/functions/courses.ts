/*
 * Lists courses and categories for browsing, searching and tags, and a person's own courses with
 * progress, stars and visits. Course records are layered: `commonFields` is the base of both the
 * public and the personal record, and `courseRecord` adds settings to the public one for those who
 * may enter. Browsing, searching and tags start from `listed`, the personal lists from
 * `coursesOf`. Stars set by one function are kept in `favourites` and read again whenever a
 * personal record is built.
 */
import { fileRecord } from '../files.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, oneOf, optional, record, text } from '../schema.ts';
import type { Course } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import type { Person } from '../school/people.ts';
import { context } from '../school/school.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import { defineTagArea } from './tags.ts';
import { preferences } from './user.ts';
import { lastVisit } from '../visits.ts';

/** What stands for courses without a value in a custom filter. */
export const NO_VALUE = '-1';

/** Starred courses, as "person course". */
const favourites = memory(() => new Set(['3 2']));

function enrolmentMethods(course: Course): string[] {
  // The manual method is in each list; the others depend on what the course has set up.
  return [
    'manual',
    ...(course.selfEnrolment.length ? ['self'] : []),
    ...(course.guests ? ['guest'] : []),
    ...(course.payment ? ['paypal'] : []),
  ];
}

/** What every answer about a course holds. */
function commonFields(call: Call, course: Course) {
  const place = { contextId: context.course(course.id), component: 'course' };
  return {
    id: course.id,
    shortname: show(call, course.shortname),
    fullname: show(call, course.fullname),
    displayname: show(call, course.fullname),
    summary: show(call, course.summary, { ...place, area: 'summary' }),
    summaryformat: 1,
    overviewfiles: call.world.files
      .list({ ...place, area: 'overviewfiles' })
      .map((file) => fileRecord(call.root, file)),
  };
}

/** What everybody may know about a course. */
function publicRecord(call: Call, course: Course) {
  const { accounts, school } = call.world;
  const category = school.categories.find((one) => one.id === course.category);
  // Only members with the role of teacher become contacts. The `!` relies on each of them having
  // an account; if none were found, reading `person.id` would throw.
  const contacts = [...course.members]
    .filter(([, { role }]) => role === 'teacher')
    .map(([id]) => accounts.byId(id)!)
    .map((person) => ({ id: person.id, fullname: fullName(person) }));
  // A category that isn't found gives an empty name, while `categoryid` still holds the course's
  // value.
  return {
    ...commonFields(call, course),
    summaryfiles: [],
    categoryid: course.category,
    categoryname: category ? show(call, category.name) : '',
    contacts,
    customfields: course.customFields.map((field) => ({ ...field, valueraw: field.value })),
    enrollmentmethods: enrolmentMethods(course),
    sortorder: course.id,
  };
}

/** The same, with what only those know who may enter it. */
function courseRecord(call: Call, course: Course) {
  // Spreading false adds nothing, so somebody who may not enter gets the public record alone. One
  // list can therefore mix longer and shorter records.
  return {
    ...publicRecord(call, course),
    ...(call.world.school.mayEnter(call.person, course) && {
      format: course.format,
      lang: course.lang,
      startdate: course.startdate,
      enddate: course.enddate,
      visible: Number(course.visible),
      showgrades: Number(course.showGrades),
      enablecompletion: Number(course.completion),
      courseformatoptions: course.formatOptions,
    }),
  };
}

/** One of somebody's own courses, with what they have to do with it. */
function ownCourseRecord(call: Call, course: Course, whose: Person = call.person) {
  const { world } = call;
  // A `progress` of null means that the person isn't tracked, whereas 0 is tracked without
  // anything done yet; that is why it is compared with null. Only exactly 100 counts as completed.
  // Star, hidden mark and last visit are also those of `whose`, which is the caller unless another
  // account is passed.
  const progress = world.progress.inCourse(whose, course);
  return {
    ...commonFields(call, course),
    idnumber: '',
    category: course.category,
    format: course.format,
    lang: course.lang,
    startdate: course.startdate,
    enddate: course.enddate,
    visible: Number(course.visible),
    showgrades: course.showGrades,
    enablecompletion: course.completion,
    enrolledusercount: course.members.size,
    progress,
    completed: progress === 100,
    completionhascriteria: false,
    completionusertracked: progress !== null,
    isfavourite: favourites(world).has(`${whose.id} ${course.id}`),
    hidden: preferences(world, whose).get(`block_myoverview_hidden_course_${course.id}`) === '1',
    lastaccess: lastVisit(world, whose, course),
  };
}

/**
 * Hidden courses stay in the list only for those who teach them. The lookup by field, the search
 * and the tag area all depend on this for leaving them out.
 */
function listed(call: Call): Course[] {
  const { school } = call.world;
  return school.courses.filter((course) => course.visible || school.teaches(call.person, course));
}

define('core_enrol_get_users_courses', { userid: int }, ({ userid }, call) => {
  // `accountSeenBy` comes first: the courses are read for the account that it returns, not for the
  // raw id.
  const whose = call.world.accountSeenBy(call.person, userid);
  return call.world.school.coursesOf(whose).map((course) => ownCourseRecord(call, course, whose));
});

define(
  'core_course_get_courses_by_field',
  { field: optional(oneOf('', 'id', 'ids', 'shortname', 'category'), ''), value: optional(text, '') },
  ({ field, value }, call) => {
    // "2,5" becomes the ids 2 and 5, and a part that isn't a number becomes NaN, which matches no
    // course. The list serves both `id` and `ids`, so `id` takes several as well.
    const ids = value.split(',').map(Number);
    // An empty field lets every listed course through, whatever the value is.
    const fits = (course: Course) =>
      !field ||
      (field === 'shortname' && course.shortname === value) ||
      (field === 'category' && course.category === Number(value)) ||
      ((field === 'id' || field === 'ids') && ids.includes(course.id));
    return {
      courses: listed(call)
        .filter(fits)
        .map((course) => courseRecord(call, course)),
      warnings: [],
    };
  },
);

define(
  'core_course_search_courses',
  {
    criterianame: oneOf('search'),
    criteriavalue: text,
    page: optional(int, 0),
    perpage: optional(int, 0),
  },
  ({ criteriavalue, page, perpage }, call) => {
    // Blank input leaves no words, and `every` is true for an empty list, so it finds all listed
    // courses except those of the site format.
    const words = criteriavalue.toLowerCase().split(/\s+/).filter(Boolean);
    const found = listed(call)
      .filter((course) => course.format !== 'site')
      .filter((course) => {
        // Each word has to occur somewhere in the joined text, in any order and also inside a
        // longer word: "sea nav" finds "Navigation at Sea".
        const about = `${course.fullname} ${course.shortname} ${course.summary}`.toLowerCase();
        return words.every((word) => about.includes(word));
      });
    // Pages count from 0: page 2 with 10 per page shows the results at 20 to 29. With `perpage` 0
    // everything is shown. `total` counts all results, not just this page.
    const shown = perpage ? found.slice(page * perpage, (page + 1) * perpage) : found;
    return { total: found.length, courses: shown.map((course) => publicRecord(call, course)), warnings: [] };
  },
);

define(
  'core_course_get_categories',
  {
    criteria: optional(list(record({ key: oneOf('id', 'parent'), value: text })), []),
    addsubcategories: optional(bool, true),
  },
  ({ criteria, addsubcategories }, call) => {
    const { categories, courses } = call.world.school;
    // A category has to meet all criteria at once, and without criteria all are wanted. Values
    // arrive as text, so ids are compared as strings.
    const wanted = new Set(
      categories.filter((one) => criteria.every(({ key, value }) => String(one[key]) === value)).map((one) => one.id),
    );
    // Runs through the list once and adds to the set while doing so. A child is found only if its
    // parent is already in the set, so for deeper levels parents must come before their children
    // in `categories`.
    if (addsubcategories) for (const one of categories) if (wanted.has(one.parent)) wanted.add(one.id);
    // Filtering the full list keeps its order. `coursecount` leaves out hidden courses and those
    // in subcategories. `depth` and `path` know two levels: category 5 under 2 gets depth 2 and
    // "/2/5".
    return categories
      .filter((one) => wanted.has(one.id))
      .map((one) => ({
        id: one.id,
        name: show(call, one.name),
        description: show(call, one.description),
        descriptionformat: 1,
        parent: one.parent,
        sortorder: one.id,
        coursecount: courses.filter((course) => course.category === one.id && course.visible).length,
        depth: one.parent ? 2 : 1,
        path: one.parent ? `/${one.parent}/${one.id}` : `/${one.id}`,
      }));
  },
);

define(
  'core_course_get_enrolled_courses_by_timeline_classification',
  {
    classification: oneOf(
      'all',
      'allincludinghidden',
      'inprogress',
      'future',
      'past',
      'favourites',
      'hidden',
      'customfield',
    ),
    limit: optional(int, 0),
    offset: optional(int, 0),
    sort: optional(oneOf('', 'fullname', 'shortname', 'lastaccess'), ''),
    customfieldname: optional(text, ''),
    customfieldvalue: optional(text, ''),
  },
  ({ classification, limit, offset, sort, customfieldname, customfieldvalue }, call) => {
    const now = call.world.now();
    const hasValue = ({ id }: { id: number }) => {
      // The personal record holds no custom fields, so the course is looked up again. One without
      // the field counts as `NO_VALUE`, so asking for "-1" finds the courses that lack it.
      const { customFields } = call.world.school.course(id);
      const value = customFields.find((field) => field.shortname === customfieldname)?.value ?? NO_VALUE;
      return value === customfieldvalue;
    };
    const fits = (course: ReturnType<typeof ownCourseRecord>) => {
      if (classification === 'allincludinghidden') return true;
      // Must come before the checks below: it keeps hidden courses out of all the other
      // classifications, and lets nothing but hidden ones through for "hidden".
      if (course.hidden !== (classification === 'hidden')) return false;
      if (classification === 'customfield') return hasValue(course);
      if (classification === 'favourites') return course.isfavourite;
      if (classification === 'future') return course.startdate > now;
      if (classification === 'past') return course.enddate < now;
      // "all" and "hidden" accept whatever got this far. For "inprogress" both ends belong to the
      // course, which fits the strict comparisons for future and past.
      return classification !== 'inprogress' || (course.startdate <= now && course.enddate >= now);
    };
    const all = call.world.school.coursesOf(call.person).map((course) => ownCourseRecord(call, course));
    const found = all.filter(fits);
    // The latest visit comes first, while names are sorted upwards. `filter` made a new array, so
    // sorting in place leaves `all` as it was.
    if (sort === 'lastaccess') found.sort((a, b) => b.lastaccess - a.lastaccess);
    else if (sort) found.sort((a, b) => a[sort].localeCompare(b[sort]));
    // A limit of 0 returns everything from the offset on. `nextoffset` moves by what was really
    // returned: offset 10 and limit 5 with 3 courses left give 13. Past the end it stays at the
    // offset passed in.
    const courses = found.slice(offset, limit ? offset + limit : undefined);
    return { courses, nextoffset: offset + courses.length };
  },
);

define(
  'core_course_set_favourite_courses',
  { courses: list(record({ id: int, favourite: bool })) },
  ({ courses }, { world, person }) => {
    const warnings = [];
    for (const { id, favourite } of courses) {
      // Only the person's own courses can be starred. Another id leaves a warning and the
      // remaining entries are still carried out. Repeating a request changes nothing more, as a
      // set holds each key once.
      const course = world.school.coursesOf(person).find((one) => one.id === id);
      if (!course) warnings.push(noAccess(id));
      else if (favourite) favourites(world).add(`${person.id} ${id}`);
      else favourites(world).delete(`${person.id} ${id}`);
    }
    return { warnings };
  },
);

const TABS = ['blogs', 'notes', 'participants', 'badges', 'tags', 'grades', 'competencies', 'search', 'calendar'];

define('core_course_get_user_navigation_options', { courseids: list(int) }, ({ courseids }, { world, person }) => {
  const { school } = world;
  // The answer follows the order of the school's courses, not that of the request, and an id given
  // twice yields one record. Ids that aren't found here end up as warnings.
  const open = school.courses.filter((course) => courseids.includes(course.id) && school.mayEnter(person, course));
  return {
    courses: open.map((course) => {
      const inside = course.members.has(person.id) || person.manager;
      const teaches = school.teaches(person, course);
      // Somebody who may enter without being a member or manager gets every tab, each marked as
      // unavailable. For those inside, grades depend on the course's setting and notes on teaching
      // there.
      const isOffered = (name: string) =>
        inside && (name !== 'grades' || course.showGrades) && (name !== 'notes' || teaches);
      return { id: course.id, options: TABS.map((name) => ({ name, available: isOffered(name) })) };
    }),
    warnings: courseids.filter((id) => !open.some((course) => course.id === id)).map(noAccess),
  };
});

/**
 * The same warning serves unknown courses and closed ones, so a client can't tell them apart by
 * it.
 */
function noAccess(itemid: number) {
  return { item: 'course', itemid, warningcode: '1', message: 'No access rights in course context' };
}

// The first function finds tagged courses through `listed`, so a hidden one turns up only for
// those who teach it; a category that isn't found gives an empty `detail`. The second turns such
// records into HTML and gives an empty string for an empty list.
defineTagArea(
  'core',
  'course',
  (call, tag) =>
    listed(call)
      .filter((course) => course.tags.includes(tag))
      .map((course) => ({
        id: course.id,
        heading: show(call, course.fullname),
        url: `${call.root}/course/view.php?id=${course.id}`,
        detail: show(call, call.world.school.categories.find((one) => one.id === course.category)?.name ?? ''),
      })),
  (courses) =>
    courses
      .map(({ id, heading, url, detail }) => {
        const category = `<div class="coursecat"><a>${detail}</a></div>`;
        return `<div class="coursebox" data-courseid="${id}"><div class="coursename"><a href="${url}">${heading}</a></div>${category}</div>`;
      })
      .join(''),
);
