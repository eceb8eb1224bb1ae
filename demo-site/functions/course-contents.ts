import { missingRecord } from '../errors.ts';
import { fileRecord } from '../files.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, list, oneOf, optional, options, record, text } from '../schema.ts';
import type { Activity, Course, Section } from '../school/courses.ts';
import { context } from '../school/school.ts';
import { show } from '../texts.ts';
import { completionOf } from './completion.ts';
import { visited } from './visits.ts';

const PLURALS: Readonly<Record<string, string>> = {
  assign: 'Assignments',
  book: 'Books',
  choice: 'Choices',
  data: 'Databases',
  feedback: 'Feedback',
  folder: 'Folders',
  forum: 'Forums',
  glossary: 'Glossaries',
  label: 'Labels',
  lesson: 'Lessons',
  page: 'Pages',
  quiz: 'Quizzes',
  resource: 'Files',
  url: 'URLs',
  wiki: 'Wikis',
  workshop: 'Workshops',
};

/** Files and addresses that belong to an activity itself. */
function contentsOf({ world, root }: Call, activity: Activity) {
  const common = { timecreated: activity.changed, sortorder: 0, userid: 4, author: 'Daniel Weiss', license: 'unknown' };
  const { url } = activity.settings;
  if (typeof url === 'string') {
    const address = {
      filename: activity.name,
      filepath: null,
      filesize: 0,
      fileurl: url,
      timemodified: activity.changed,
    };
    return [{ type: 'url', ...address, ...common }];
  }
  const place = {
    contextId: context.activity(activity.id),
    component: `mod_${activity.type}`,
    area: 'content',
    itemId: 0,
  };
  return world.files.list(place).map((file) => ({ type: 'file', ...fileRecord(root, file), ...common }));
}

export function activityRecord(call: Call, activity: Activity, withContents = true) {
  const { world, person, root } = call;
  const { school } = world;
  const contents = withContents ? contentsOf(call, activity) : undefined;
  const intro = { contextId: context.activity(activity.id), component: `mod_${activity.type}`, area: 'intro' };
  return {
    id: activity.id,
    ...(activity.type !== 'label' && { url: `${root}/mod/${activity.type}/view.php?id=${activity.id}` }),
    name: show(call, activity.name),
    instance: activity.instance,
    contextid: intro.contextId,
    ...(activity.intro && { description: show(call, activity.intro, intro) }),
    visible: Number(activity.visible),
    uservisible: school.mayOpen(person, activity),
    ...(activity.restriction && { availabilityinfo: activity.restriction }),
    visibleoncoursepage: Number(activity.onCoursePage),
    modicon: `${root}/theme/image.php/harbour/${activity.type}/1/icon`,
    modname: activity.type,
    modplural: PLURALS[activity.type] ?? activity.type,
    indent: activity.indent,
    onclick: '',
    afterlink: null,
    customdata: '""',
    noviewlink: activity.type === 'label',
    completion: activity.completion,
    ...(activity.completion && { completiondata: completionOf(world, person, activity) }),
    ...(contents?.length && {
      contents,
      contentsinfo: {
        filescount: contents.length,
        filessize: contents.reduce((sum, file) => sum + file.filesize, 0),
        lastmodified: Math.max(...contents.map((file) => file.timemodified)),
        mimetypes: [...new Set(contents.flatMap((file) => ('mimetype' in file ? [file.mimetype] : [])))],
        repositorytype: '',
      },
    }),
  };
}

const WEEK = 7 * 86400;

function sectionName(call: Call, course: Course, section: Section): string {
  if (section.name) return show(call, section.name);
  if (!section.number) return 'General';
  if (course.format !== 'weeks') return `Topic ${section.number}`;
  const day = (time: number) => new Date(time * 1000).toLocaleDateString('en-GB', { day: 'numeric', month: 'long' });
  const start = course.startdate + (section.number - 1) * WEEK;
  return `${day(start)} - ${day(start + WEEK - 86400)}`;
}

/** What this person finds in a section: hidden things exist only for those who teach. */
function activitiesFor({ world, person }: Call, course: Course, section: Section): Activity[] {
  const teaches = world.school.teaches(person, course);
  return section.activities.filter((activity) => teaches || activity.visible);
}

define(
  'core_course_get_contents',
  { courseid: int, options: optional(options, []) },
  ({ courseid, options: given }, call) => {
    const { world, person } = call;
    const course = world.school.enter(person, courseid);
    const wanted = new Map(given.map(({ name, value }) => [name, value]));
    const teaches = world.school.teaches(person, course);
    const isWanted = (activity: Activity) =>
      (!wanted.has('cmid') || activity.id === Number(wanted.get('cmid'))) &&
      (!wanted.has('modname') || activity.type === wanted.get('modname'));
    return course.sections
      .filter((section) => teaches || section.visible)
      .filter((section) => !wanted.has('sectionid') || section.id === Number(wanted.get('sectionid')))
      .filter((section) => !wanted.has('sectionnumber') || section.number === Number(wanted.get('sectionnumber')))
      .map((section) => {
        const open = teaches || !section.restriction;
        const activities = open && wanted.get('excludemodules') !== '1' ? activitiesFor(call, course, section) : [];
        const place = {
          contextId: context.course(course.id),
          component: 'course',
          area: 'section',
          itemId: section.id,
        };
        return {
          id: section.id,
          name: sectionName(call, course, section),
          visible: Number(section.visible),
          summary: show(call, section.summary, place),
          summaryformat: 1,
          section: section.number,
          hiddenbynumsections: 0,
          uservisible: open,
          ...(section.restriction && { availabilityinfo: section.restriction }),
          modules: activities
            .filter(isWanted)
            .map((activity) => activityRecord(call, activity, wanted.get('excludecontents') !== '1')),
        };
      });
  },
);

define('core_course_get_course_module', { cmid: int }, ({ cmid }, call) => {
  const activity = call.world.school.open(call.person, cmid);
  return { cm: moduleRecord(activity), warnings: [] };
});

define('core_course_get_course_module_by_instance', { module: text, instance: int }, ({ module, instance }, call) => {
  const activity = call.world.school.openInstance(call.person, module, instance);
  return { cm: moduleRecord(activity), warnings: [] };
});

function moduleRecord(activity: Activity) {
  return {
    id: activity.id,
    course: activity.courseId,
    module: 1,
    name: activity.name,
    modname: activity.type,
    instance: activity.instance,
    section: activity.sectionId,
    sectionnum: activity.sectionId % 100,
    groupmode: activity.groupMode,
    groupingid: 0,
    completion: activity.completion,
    visible: Number(activity.visible),
    visibleoncoursepage: Number(activity.onCoursePage),
    indent: activity.indent,
    score: 0,
  };
}

define(
  'core_course_view_course',
  { courseid: int, sectionnumber: optional(int, 0) },
  ({ courseid }, { world, person }) => {
    visited(world, person, world.school.enter(person, courseid));
    return { status: true, warnings: [] };
  },
);

define(
  'core_course_check_updates',
  {
    courseid: int,
    tocheck: list(record({ contextlevel: oneOf('module'), id: int, since: int })),
    filter: optional(list(text), []),
  },
  ({ courseid, tocheck }, { world, person }) => {
    world.school.enter(person, courseid);
    const instances = tocheck.map(({ id, since }) => {
      const activity = world.school.activity(id);
      if (activity.courseId !== courseid) throw missingRecord('the activity in this course');
      const updates = activity.changed > since ? [{ name: 'configuration', timeupdated: activity.changed }] : [];
      const place = { contextId: context.activity(id), component: `mod_${activity.type}`, area: 'content', itemId: 0 };
      const newest = Math.max(0, ...world.files.list(place).map((file) => file.changed));
      if (newest > since) updates.push({ name: 'contentfiles', timeupdated: newest });
      return { contextlevel: 'module', id, updates };
    });
    return { instances: instances.filter((one) => one.updates.length), warnings: [] };
  },
);
