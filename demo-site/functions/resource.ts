/*
 * Lists resources with their content files and registers their view function; the display fields
 * are spread last, so they win over the fixed values.
 */
import { areaOf, defineByCourses, defineView } from '../activities.ts';
import { fileRecord } from '../files.ts';
import { displayFields } from './page.ts';

defineByCourses('mod_resource_get_resources_by_courses', 'resource', 'resources', (call, activity) => ({
  contentfiles: call.world.files.list(areaOf(activity, 'content', 0)).map((file) => fileRecord(call.root, file)),
  tobemigrated: 0,
  legacyfiles: 0,
  filterfiles: 0,
  ...displayFields(activity),
}));

defineView('mod_resource_view_resource', 'resource', 'resourceid');
