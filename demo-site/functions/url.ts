import { authorship, defineByCourses, defineContents, defineView } from '../activities.ts';
import { displayFields } from './page.ts';

defineContents('url', (_, activity) => [
  {
    type: 'url',
    filename: activity.name,
    filepath: null,
    filesize: 0,
    fileurl: String(activity.settings.url),
    ...authorship(activity),
    timemodified: activity.changed,
  },
]);

defineByCourses('mod_url_get_urls_by_courses', 'url', 'urls', (_, activity) => ({
  externalurl: String(activity.settings.url),
  parameters: '',
  ...displayFields(activity),
}));

defineView('mod_url_view_url', 'url', 'urlid');
