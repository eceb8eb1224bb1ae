/*
 * Lists folder activities with fixed display settings and registers the call that views one.
 */
import { defineByCourses, defineView } from '../activities.ts';

defineByCourses('mod_folder_get_folders_by_courses', 'folder', 'folders', (_, { changed }) => ({
  timemodified: changed,
  display: 0,
  showexpanded: 1,
  showdownloadfolder: 1,
}));

defineView('mod_folder_view_folder', 'folder', 'folderid');
