import { fileRecord, fileUrl } from '../files.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { bool, int, list, oneOf, optional, record, text } from '../schema.ts';
import type { Course } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import type { Person } from '../school/people.ts';
import { context } from '../school/school.ts';
import { show } from '../texts.ts';
import { memory } from '../world.ts';
import { preferences } from './user.ts';
import { lastVisit } from '../visits.ts';

/** Starred courses, as "person course". */
const favourites = memory(() => new Set(['3 2']));

function enrolmentMethods(course: Course): string[] {
  return ['manual', ...(course.selfEnrolment ? ['self'] : []), ...(course.guests ? ['guest'] : [])];
}

/** What everybody may know about a course. */
function courseRecord(call: Call, course: Course) {
  const { world, root } = call;
  const category = world.school.categories.find((one) => one.id === course.category);
  const place = { contextId: context.course(course.id), component: 'course' };
  const contacts = [...course.members]
    .filter(([, { role }]) => role === 'teacher')
    .map(([id]) => world.accounts.byId(id)!)
    .map((person) => ({ id: person.id, fullname: fullName(person) }));
  const pictures = world.files.list({ ...place, area: 'overviewfiles' });
  return {
    id: course.id,
    shortname: show(call, course.shortname),
    fullname: show(call, course.fullname),
    displayname: show(call, course.fullname),
    summary: show(call, course.summary, { ...place, area: 'summary' }),
    summaryformat: 1,
    summaryfiles: [],
    categoryid: course.category,
    categoryname: category ? show(call, category.name) : '',
    overviewfiles: pictures.map((file) => fileRecord(root, file)),
    courseimage: pictures.length ? fileUrl(root, pictures[0]) : '',
    contacts,
    customfields:
      course.id === 2 ? [{ name: 'Bring', shortname: 'bring', type: 'text', value: 'Boots, <em>dry socks</em>' }] : [],
    enrollmentmethods: enrolmentMethods(course),
    format: course.format,
    lang: course.lang,
    startdate: course.startdate,
    enddate: course.enddate,
    visible: Number(course.visible),
    showgrades: Number(course.showGrades),
    enablecompletion: Number(course.completion),
    courseformatoptions: [{ name: 'coursedisplay', value: course.id === 3 ? 1 : 0 }],
    sortorder: course.id,
  };
}

/** The same, with what one person has to do with it. */
function ownCourseRecord(call: Call, course: Course, whose: Person = call.person) {
  const { world } = call;
  const progress = world.progress.inCourse(whose, course);
  return {
    ...courseRecord(call, course),
    enrolledusercount: course.members.size,
    progress,
    hasprogress: progress !== null,
    completed: progress === 100,
    completionhascriteria: false,
    completionusertracked: progress !== null,
    isfavourite: favourites(world).has(`${whose.id} ${course.id}`),
    hidden: preferences(world, whose).get(`block_myoverview_hidden_course_${course.id}`) === '1',
    lastaccess: lastVisit(world, whose, course),
    viewurl: `${call.root}/course/view.php?id=${course.id}`,
  };
}

function listed(call: Call): Course[] {
  const { school } = call.world;
  return school.courses.filter((course) => course.visible || school.teaches(call.person, course));
}

define('core_enrol_get_users_courses', { userid: int, returnusercount: optional(bool, true) }, ({ userid }, call) => {
  const whose = call.world.accountSeenBy(call.person, userid);
  return call.world.school.coursesOf(whose).map((course) => ownCourseRecord(call, course, whose));
});

define(
  'core_course_get_courses_by_field',
  { field: optional(oneOf('', 'id', 'ids', 'shortname', 'category'), ''), value: optional(text, '') },
  ({ field, value }, call) => {
    const ids = value.split(',').map(Number);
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
    requiredcapabilities: optional(list(text), []),
    limittoenrolled: optional(bool, false),
  },
  ({ criteriavalue, page, perpage, limittoenrolled }, call) => {
    const words = criteriavalue.toLowerCase().split(/\s+/).filter(Boolean);
    const found = listed(call)
      .filter((course) => course.format !== 'site' && (!limittoenrolled || course.members.has(call.person.id)))
      .filter((course) => {
        const about = `${course.fullname} ${course.shortname} ${course.summary}`.toLowerCase();
        return words.every((word) => about.includes(word));
      });
    const shown = perpage ? found.slice(page * perpage, (page + 1) * perpage) : found;
    return { total: found.length, courses: shown.map((course) => courseRecord(call, course)), warnings: [] };
  },
);

define(
  'core_course_get_categories',
  {
    criteria: optional(list(record({ key: oneOf('id', 'parent', 'name'), value: text })), []),
    addsubcategories: optional(bool, true),
  },
  ({ criteria, addsubcategories }, call) => {
    const { categories, courses } = call.world.school;
    const wanted = new Set(
      categories.filter((one) => criteria.every(({ key, value }) => String(one[key]) === value)).map((one) => one.id),
    );
    if (addsubcategories) for (const one of categories) if (wanted.has(one.parent)) wanted.add(one.id);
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
    classification: oneOf('all', 'allincludinghidden', 'inprogress', 'future', 'past', 'favourites', 'hidden'),
    limit: optional(int, 0),
    offset: optional(int, 0),
    sort: optional(oneOf('', 'fullname', 'shortname', 'lastaccess'), ''),
  },
  ({ classification, limit, offset, sort }, call) => {
    const now = call.world.now();
    const fits = (course: ReturnType<typeof ownCourseRecord>) => {
      if (classification === 'allincludinghidden') return true;
      if (course.hidden !== (classification === 'hidden')) return false;
      if (classification === 'favourites') return course.isfavourite;
      if (classification === 'future') return course.startdate > now;
      if (classification === 'past') return course.enddate < now;
      return classification !== 'inprogress' || (course.startdate <= now && course.enddate >= now);
    };
    const all = call.world.school.coursesOf(call.person).map((course) => ownCourseRecord(call, course));
    const found = all.filter(fits);
    if (sort === 'lastaccess') found.sort((a, b) => b.lastaccess - a.lastaccess);
    else if (sort) found.sort((a, b) => a[sort].localeCompare(b[sort]));
    const courses = found.slice(offset, limit ? offset + limit : undefined);
    return { courses, nextoffset: offset + courses.length };
  },
);

define(
  'core_course_get_recent_courses',
  { userid: optional(int, 0), limit: optional(int, 0), offset: optional(int, 0), sort: optional(text, '') },
  ({ userid, limit, offset }, call) => {
    const whose = call.world.accountSeenBy(call.person, userid);
    return call.world.school
      .coursesOf(whose)
      .map((course) => ownCourseRecord(call, course, whose))
      .filter((course) => course.lastaccess)
      .sort((a, b) => b.lastaccess - a.lastaccess)
      .slice(offset, limit ? offset + limit : undefined);
  },
);

define(
  'core_course_set_favourite_courses',
  { courses: list(record({ id: int, favourite: bool })) },
  ({ courses }, { world, person }) => {
    for (const { id, favourite } of courses) {
      const key = `${person.id} ${world.school.enter(person, id).id}`;
      if (favourite) favourites(world).add(key);
      else favourites(world).delete(key);
    }
    return { warnings: [] };
  },
);

define('core_course_get_user_navigation_options', { courseids: list(int) }, ({ courseids }, { world, person }) => ({
  courses: courseids.map((id) => {
    const inside = world.school.enter(person, id).members.has(person.id) || person.manager;
    const names = ['blogs', 'notes', 'participants', 'badges', 'tags', 'grades', 'competencies', 'search', 'calendar'];
    return { id, options: names.map((name) => ({ name, available: inside })) };
  }),
  warnings: [],
}));

define('core_course_get_user_administration_options', { courseids: list(int) }, ({ courseids }, { world, person }) => ({
  courses: courseids.map((id) => {
    const teaches = world.school.teaches(person, world.school.enter(person, id));
    const names = ['update', 'filters', 'reports', 'backup', 'restore', 'files', 'editcompletion'];
    return { id, options: names.map((name) => ({ name, available: teaches })) };
  }),
  warnings: [],
}));
