/*
 * Answers what a course holds: its sections with their activities, single activities as module
 * records, and what changed in activities since a given time. The contents are built from the
 * outside in: the options are checked, sections and activities are filtered, and `activityRecord`
 * describes each activity that is left. Whether the caller teaches the course decides if hidden
 * sections and activities appear in their places. The update check stands apart and collects
 * warnings instead of failing for a single activity.
 */
import { changesOf, contentsOf, noteChange } from '../activities.ts';
import { defineCommand } from '../commands-of-areas.ts';
import { SiteError } from '../errors.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import { int, list, oneOf, optional, options, record, text } from '../schema.ts';
import type { Activity, Course, Section } from '../school/courses.ts';
import { activitiesIn, context } from '../school/school.ts';
import { show } from '../texts.ts';
import { visited } from '../visits.ts';
import { completionOf } from './completion.ts';

/**
 * A type that is missing here is shown under its own type name by `activityRecord`.
 */
const PLURALS: Readonly<Record<string, string>> = {
  assign: 'Assignments',
  boat: 'Boat bookings',
  book: 'Books',
  chat: 'Chats',
  choice: 'Choices',
  data: 'Databases',
  feedback: 'Feedback',
  folder: 'Folders',
  forum: 'Forums',
  glossary: 'Glossaries',
  h5pactivity: 'H5P activities',
  imscp: 'IMS content packages',
  label: 'Labels',
  lesson: 'Lessons',
  lti: 'External tools',
  page: 'Pages',
  quiz: 'Quizzes',
  resource: 'Files',
  scorm: 'SCORM packages',
  survey: 'Surveys',
  url: 'URLs',
  wiki: 'Wikis',
  workshop: 'Workshops',
};

/** Types without a page of their own. */
const TEXTS_ONLY = ['label'];

function contentFields(call: Call, activity: Activity) {
  const contents = contentsOf(call, activity);
  // Spreading the empty object adds no keys. Leaving early also keeps `Math.max` from running on
  // an empty list, which would give -Infinity as `lastmodified`.
  if (!contents.length) return {};
  return {
    contents,
    contentsinfo: {
      filescount: contents.length,
      filessize: contents.reduce((sum, file) => sum + file.filesize, 0),
      lastmodified: Math.max(...contents.map((file) => file.timemodified)),
      mimetypes: [...new Set(contents.flatMap((file) => file.mimetype ?? []))],
      repositorytype: '',
    },
  };
}

/**
 * Optional keys are spread in under a condition, since spreading false, 0, undefined or an empty
 * string adds nothing. An activity that the person may not open still gets a record, with
 * `uservisible` false, the restriction if there is one, and no contents.
 */
function activityRecord(call: Call, activity: Activity, withContents: boolean) {
  const { world, person, root } = call;
  const intro = { contextId: context.activity(activity.id), component: `mod_${activity.type}`, area: 'intro' };
  const open = world.school.mayOpen(person, activity);
  const restriction = world.school.restriction(person, activity);
  const hasPage = !TEXTS_ONLY.includes(activity.type);
  return {
    id: activity.id,
    ...(hasPage && { url: `${root}/mod/${activity.type}/view.php?id=${activity.id}` }),
    name: show(call, activity.name),
    instance: activity.instance,
    contextid: intro.contextId,
    ...(activity.intro && activity.showsIntro && { description: show(call, activity.intro, intro) }),
    visible: Number(activity.visible),
    uservisible: open,
    ...(restriction && { availabilityinfo: restriction }),
    visibleoncoursepage: Number(activity.onCoursePage),
    modicon: `${root}/theme/image.php/harbour/${activity.type}/1/icon`,
    modname: activity.type,
    modplural: PLURALS[activity.type] ?? activity.type,
    indent: activity.indent,
    onclick: '',
    afterlink: null,
    customdata: '""',
    noviewlink: !hasPage,
    completion: activity.completion,
    ...(activity.completion && { completiondata: completionOf(world, person, activity) }),
    ...(withContents && open && contentFields(call, activity)),
  };
}

/**
 * In seconds, like the start date that it is added to.
 */
const WEEK = 7 * 86400;

/**
 * A name of the section's own wins, then section 0 is "General", whatever the format. Weeks are
 * counted from the course's start: if that is 1 September, section 2 begins 7 days later and ends
 * 6 days after that, which gives "8 September - 14 September". No time zone is passed, so the days
 * follow the one of the runtime.
 */
function sectionName(call: Call, course: Course, section: Section): string {
  if (section.name) return show(call, section.name);
  if (!section.number) return 'General';
  if (course.format !== 'weeks') return `Topic ${section.number}`;
  const day = (time: number) => new Date(time * 1000).toLocaleDateString('en-GB', { day: 'numeric', month: 'long' });
  const start = course.startdate + (section.number - 1) * WEEK;
  return `${day(start)} - ${day(start + WEEK - 86400)}`;
}

/** Sections that the course had when it was longer. */
function isLeftOver({ formatOptions }: Course, { number }: Section): boolean {
  // With a `numsections` of 4, section 4 still belongs to the course and section 5 is left over.
  // Without the option the limit is Infinity, so no section is.
  return number > Number(formatOptions.find(({ name }) => name === 'numsections')?.value ?? Infinity);
}

/**
 * Switches turn something on or off; the choices below narrow the answer to what matches them.
 */
const SWITCHES = ['includestealthmodules', 'excludemodules', 'excludecontents'];
const CHOICES = ['sectionid', 'sectionnumber', 'cmid', 'modid', 'modname'];

/** The options of `core_course_get_contents`: what the site doesn't know is refused. */
function readOptions(given: readonly { readonly name: string; readonly value: string }[]) {
  for (const { name, value } of given) {
    // The minus is allowed so that a `sectionid` of -1 gets through. An unknown name has no
    // pattern, and the optional call then yields undefined, which is refused just like a value
    // that doesn't match.
    const known = SWITCHES.includes(name) ? /^([01]|true|false)$/ : CHOICES.includes(name) ? /^-?\w+$/ : undefined;
    if (!known?.test(value)) {
      throw new SiteError('errorinvalidparam', `The param "${name}" is invalid.`, {
        exception: 'tavlin_exception',
        debuginfo: `${name}: ${value}`,
      });
    }
  }
  // If a name is given twice, both values are checked above but the last one counts.
  const values = new Map(given.map(({ name, value }) => [name, value]));
  const isOn = (name: string) => ['1', 'true'].includes(values.get(name) ?? '');
  // An option that wasn't given fits everything. The comparison is between strings, so "7" fits
  // the id 7 but "07" doesn't.
  const fits = (name: string, value: string | number) => !values.has(name) || values.get(name) === String(value);
  return { isOn, fits };
}

define(
  'core_course_get_contents',
  { courseid: int, options: optional(options, []) },
  ({ courseid, options: given }, call) => {
    const { world, person } = call;
    const course = world.school.enter(person, courseid);
    const { isOn, fits } = readOptions(given);
    const teaches = world.school.teaches(person, course);
    // Filters before it builds records, so contents are looked up only for activities that stay.
    // `cmid` and `modid` are both compared with the activity's id; if they are given together and
    // differ, nothing fits.
    const records = (activities: readonly Activity[]) =>
      activities
        .filter(({ id, type }) => fits('cmid', id) && fits('modid', id) && fits('modname', type))
        .map((activity) => activityRecord(call, activity, !isOn('excludecontents')));
    // The options drop whole sections here, but a section whose activities all fail `cmid`,
    // `modid` or `modname` stays, with empty `modules`.
    const sections = course.sections
      .filter((section) => teaches || section.visible)
      .filter((section) => fits('sectionid', section.id) && fits('sectionnumber', section.number))
      .map((section) => {
        // A restricted section isn't dropped for those who don't teach: they get its name, summary
        // and restriction, but no modules.
        const open = teaches || !section.restriction;
        // Visible activities that are off the course page are left out here for those who don't
        // teach; they can come back in the extra section below.
        const shown = section.activities.filter((one) => teaches || (one.visible && one.onCoursePage));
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
          hiddenbynumsections: Number(isLeftOver(course, section)),
          uservisible: open,
          ...(section.restriction && { availabilityinfo: section.restriction }),
          modules: open && !isOn('excludemodules') ? records(shown) : [],
        };
      });
    // Those who teach find them in their places.
    const stealth = activitiesIn(course).filter((one) => !one.onCoursePage && world.school.mayOpen(person, one));
    // The extra section appears only if it was asked for, the caller doesn't teach, there is
    // something to put in it and `sectionid` is absent or -1. With -1 the ordinary sections are
    // filtered out above, unless one has that id, so this one comes alone.
    if (!isOn('includestealthmodules') || teaches || !stealth.length || !fits('sectionid', -1)) return sections;
    const modules = isOn('excludemodules') ? [] : records(stealth);
    return [...sections, { id: -1, name: 'Stealth', summary: '', summaryformat: 1, uservisible: true, modules }];
  },
);

/** What only those who grade are told about an activity. */
function gradingFields(activity: Activity) {
  // With a scale, `grade` is -1 and the steps are joined by commas; otherwise it is the maximum
  // grade. The ids of outcomes are their positions counted from 1, so changing their order changes
  // their ids.
  return {
    grade: activity.scale.length ? -1 : activity.maxGrade,
    ...(activity.scale.length && { scale: activity.scale.join(',') }),
    gradepass: 0,
    gradecat: 1,
    advancedgrading:
      activity.type === 'assign' ? [{ area: 'submissions', method: activity.settings.method ?? null }] : [],
    outcomes: activity.outcomes.map(({ name, scale }, index) => ({
      id: String(index + 1),
      name,
      scale: scale.join(','),
    })),
  };
}

function moduleRecord({ world, person }: Call, activity: Activity) {
  // The right is looked up in the activity's own course; without it the grading keys are absent,
  // not empty.
  const grades = world.rights.has(person, 'grade:edit', world.school.course(activity.courseId));
  // `sectionnum` is the remainder of the section's id by 100, so the id 203 gives 3. This relies
  // on ids that end in the two digits of the section's number.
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
    ...(grades && gradingFields(activity)),
  };
}

define('core_course_get_course_module', { cmid: int }, ({ cmid }, call) => {
  const activity = call.world.school.open(call.person, cmid);
  return { cm: moduleRecord(call, activity), warnings: [] };
});

define('core_course_get_course_module_by_instance', { module: text, instance: int }, ({ module, instance }, call) => {
  // Finds the activity by its type and instance instead of its id; the record is the same as
  // above.
  const activity = call.world.school.openInstance(call.person, module, instance);
  return { cm: moduleRecord(call, activity), warnings: [] };
});

define(
  'core_course_view_course',
  { courseid: int, sectionnumber: optional(int, 0) },
  ({ courseid }, { world, person }) => {
    // The course is entered before the visit is noted, so if entering throws, no visit is
    // recorded.
    visited(world, person, world.school.enter(person, courseid));
    return { status: true, warnings: [] };
  },
);

/** Something of an activity changed for which the site has a name of its own. */
defineCommand<{ activity: number; name: string }>('changed', ['activity', 'name'], (world, { activity, name }) =>
  noteChange(world, world.school.activity(activity), name),
);

/** Types that can't tell whether they changed. */
const CANNOT_TELL = ['imscp'];

define(
  'core_course_check_updates',
  {
    courseid: int,
    tocheck: list(record({ contextlevel: oneOf('module'), id: int, since: int })),
    filter: optional(list(text), []),
  },
  ({ courseid, tocheck, filter }, { world, person }) => {
    const course = world.school.enter(person, courseid);
    const warnings: object[] = [];
    const warn = (itemid: number, warningcode: string, message: string) =>
      warnings.push({ item: 'module', itemid, warningcode, message });
    // Each entry yields one result or none. A problem adds a warning and an empty list, so one bad
    // id doesn't spoil the answer for the others. The order of the checks decides which warning is
    // given: for a closed activity of a type that can't tell, it is the one about access.
    const instances = tocheck.flatMap(({ id, since }) => {
      const activity = activitiesIn(course).find((one) => one.id === id);
      if (!activity) {
        warn(id, 'notincourse', 'This module is not in this course.');
        return [];
      }
      if (!world.school.mayOpen(person, activity)) {
        warn(id, 'nonuservisible', 'You don’t have access to this module.');
        return [];
      }
      if (CANNOT_TELL.includes(activity.type)) {
        warn(id, 'missingcallback', 'This module does not implement the check_updates_since callback');
        return [];
      }
      // An empty filter lets all names through.
      const updates = changesOf(world, person, activity, since).filter(
        ({ name }) => !filter.length || filter.includes(name),
      );
      // Without matching changes an activity is absent from `instances` and leaves no warning,
      // which is how a client tells "unchanged" from "not checked".
      return updates.length ? [{ contextlevel: 'module', id, updates }] : [];
    });
    return { instances, warnings };
  },
);
