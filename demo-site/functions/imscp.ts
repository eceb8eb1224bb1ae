/*
 * Serves a content package as a table of contents followed by its files. The nested items from the
 * settings become JSON in an entry without an address of its own, and the stored files come after
 * it.
 */
import { areaOf, authorship, contentEntry, defineByCourses, defineContents, defineView } from '../activities.ts';

interface Item {
  readonly title: string;
  readonly href: string;
  readonly subitems: readonly Item[];
}

/**
 * Gives items their depth, counted from 0: a top item has level 0, its subitems 1. An empty list
 * ends the descent.
 */
function withLevels(items: readonly Item[], level = 0): object[] {
  return items.map((item) => ({ ...item, level, subitems: withLevels(item.subitems, level + 1) }));
}

defineContents('imscp', (call, activity) => {
  const structure = {
    type: 'content',
    filename: 'structure',
    filepath: '/',
    filesize: 0,
    fileurl: null,
    content: JSON.stringify(withLevels((activity.settings.items ?? []) as readonly Item[])),
    ...authorship(activity),
    timemodified: activity.changed,
  };
  const files = call.world.files.list(areaOf(activity, 'content', 0));
  return [structure, ...files.map((file) => contentEntry(call.root, activity, file))];
});

defineByCourses('mod_imscp_get_imscps_by_courses', 'imscp', 'imscps', (_, { changed }) => ({
  keepold: 1,
  timemodified: changed,
}));

defineView('mod_imscp_view_imscp', 'imscp', 'imscpid');
