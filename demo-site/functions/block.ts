/*
 * Answers which blocks stand on the dashboard and beside a course, and which activities a person
 * opened recently. Both block calls put their lists together with block(), and they share one
 * notice as the contents of their html block. The recent items come from the visits recorded for
 * the person, cut down to what that person may still open.
 */
import { define } from '../registry.ts';
import { bool, int, optional } from '../schema.ts';
import { NO_VALUE } from './courses.ts';
import { show } from '../texts.ts';
import { visitedActivities } from '../visits.ts';

/**
 * The instance id doubles as the weight, so blocks sort in the order of their ids. Anything in
 * more replaces a default of the same name.
 */
function block(name: string, instanceid: number, more: object = {}) {
  return {
    instanceid,
    name,
    region: 'side-pre',
    positionid: null,
    collapsible: true,
    dockable: false,
    weight: instanceid,
    visible: true,
    ...more,
  };
}

const notice = {
  contents: {
    title: 'Tides today',
    content: '<p>High water 11:31, low water 17:44.</p>',
    contentformat: 1,
    footer: '<a href="https://tides.example/">All tides</a>',
    files: [],
  },
};

/**
 * OVERVIEW runs these values through JSON.stringify along with the rest, so '1' is sent as "1"
 * with its quotes inside the string.
 */
const yes = (...names: string[]) => names.map((name) => ({ name, value: '1', type: 'plain' }));

/** What the overview of one's courses offers. The custom filter goes by the season of a course. */
const OVERVIEW = [
  ...yes('displaygroupingallincludinghidden', 'displaygroupingall', 'displaygroupinginprogress'),
  ...yes('displaygroupingfuture', 'displaygroupingpast', 'displaygroupingcustomfield'),
  ...yes('displaygroupingfavourites', 'displaygroupinghidden', 'displaycategories'),
  { name: 'customfiltergrouping', value: 'season', type: 'plain' },
  {
    name: 'customfieldsexport',
    value: [
      { name: 'Spring', value: 'Spring' },
      { name: 'Summer', value: 'Summer' },
      { name: 'No season', value: NO_VALUE },
    ],
    type: 'complex',
  },
].map((one) => ({ ...one, value: JSON.stringify(one.value) }));

// The contents of the html block are added on request; without returncontents the block is listed
// bare.
define(
  'core_block_get_dashboard_blocks',
  { userid: optional(int, 0), returncontents: optional(bool, false) },
  ({ returncontents }) => ({
    blocks: [
      block('myoverview', 1, { configs: OVERVIEW }),
      block('timeline', 2),
      block('recentlyaccessedcourses', 3),
      // Not every site says it.
      block('starredcourses', 4, { visible: undefined }),
      block('recentlyaccesseditems', 5),
      block('html', 6, returncontents ? notice : {}),
    ],
    warnings: [],
  }),
);

define(
  'core_block_get_course_blocks',
  { courseid: int, returncontents: optional(bool, false) },
  ({ courseid, returncontents }, { world, person }) => {
    const course = world.school.enter(person, courseid);
    // Gives each course a hundred ids of its own: course 2 has 201 to 204, clear of the
    // dashboard's 1 to 6. The offsets are fixed, so a block keeps its id whether or not the
    // optional ones are there.
    const start = course.id * 100;
    const front = course.format === 'site' ? [block('sitemainmenu', start + 1)] : [];
    // Of a plugin, which brings its own screen.
    const boat = world.settings.sitePlugins && course.id === 2 ? [block('boat', start + 4)] : [];
    return {
      blocks: [
        ...front,
        block('activitymodules', start + 2),
        block('html', start + 3, returncontents ? notice : {}),
        ...boat,
      ],
      warnings: [],
    };
  },
);

define('block_recentlyaccesseditems_get_recent_items', { limit: optional(int, 0) }, ({ limit }, call) => {
  const { world, person, root } = call;
  // The time of the visit travels beside the activity, which doesn't hold it. Filtering comes
  // before the limit is applied, so activities the person may not open don't use up places.
  const items = visitedActivities(world, person)
    .map(({ id, time }) => ({ activity: world.school.activity(id), time }))
    .filter(({ activity }) => world.school.mayOpen(person, activity));
  // A limit of 0 means no limit: it becomes undefined, with which slice runs to the end, whereas
  // slice(0, 0) would return nothing.
  return items.slice(0, limit || undefined).map(({ activity, time }) => {
    const course = world.school.course(activity.courseId);
    return {
      id: activity.id,
      courseid: course.id,
      cmid: activity.id,
      userid: person.id,
      modname: activity.type,
      name: show(call, activity.name),
      coursename: show(call, course.fullname),
      timeaccess: time,
      viewurl: `${root}/mod/${activity.type}/view.php?id=${activity.id}`,
      courseviewurl: `${root}/course/view.php?id=${course.id}`,
      icon: `<img class="icon" alt="" src="${root}/theme/image.php/harbour/${activity.type}/1/icon">`,
    };
  });
});
