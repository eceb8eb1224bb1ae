import { areaOf, defineByCourses, defineView } from '../activities.ts';
import type { Activity } from '../school/courses.ts';
import { show } from '../texts.ts';

/** How pages, files and addresses are meant to be shown; `displayoptions` is written as the site's server does. */
export function displayFields({ settings, changed }: Activity) {
  return {
    display: settings.display ?? 0,
    displayoptions: settings.displayoptions ?? 'a:1:{s:10:"printintro";i:1;}',
    timemodified: changed,
  };
}

defineByCourses('mod_page_get_pages_by_courses', 'page', 'pages', (call, activity) => ({
  content: show(call, String(activity.settings.content ?? ''), areaOf(activity, 'content', 0)),
  contentformat: 1,
  legacyfiles: 0,
  ...displayFields(activity),
}));

defineView('mod_page_view_page', 'page', 'pageid');
