/*
 * Lists LTI activities by course, registers a function for views, and prepares a launch by opening
 * the instance for the caller, gathering parameters from the activity, the person and the world,
 * and turning them into name and value pairs.
 */
import { defineByCourses, defineView } from '../activities.ts';
import { define } from '../registry.ts';
import { int } from '../schema.ts';
import { fullName } from '../school/people.ts';

defineByCourses('mod_lti_get_ltis_by_courses', 'lti', 'ltis', (_, { settings }) => ({
  showtitlelaunch: true,
  showdescriptionlaunch: settings.showsDescription !== false,
}));

define('mod_lti_get_tool_launch_data', { toolid: int }, ({ toolid }, { world, person, root }) => {
  const activity = world.school.openInstance(person, 'lti', toolid);
  const parameters = {
    lti_version: 'LTI-1p0',
    lti_message_type: 'basic-lti-launch-request',
    resource_link_id: String(toolid),
    resource_link_title: activity.name,
    user_id: String(person.id),
    lis_person_name_full: fullName(person),
    roles: world.school.teaches(person, world.school.course(activity.courseId)) ? 'Instructor' : 'Learner',
    // Good for one launch.
    oauth_nonce: `${toolid}-${world.newDraft()}`,
    oauth_timestamp: String(world.now()),
  };
  // A stored endpoint may hold {site}, whose first occurrence becomes the root of this call, so
  // the activity needs no fixed host.
  return {
    endpoint: String(activity.settings.endpoint).replace('{site}', root),
    parameters: Object.entries(parameters).map(([name, value]) => ({ name, value })),
    warnings: [],
  };
});

defineView('mod_lti_view_lti', 'lti', 'ltiid');
