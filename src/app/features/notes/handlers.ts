import type { CoreCourseOptionsHandler } from '@/core/courses/services/options-delegate';
import type { CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

const PAGE = 'AddonNotesListPage';
const isEnabled = (): boolean => !!CoreSites.instance.getCurrentSite()?.canUseAdvancedFeature('enablenotes');

/** The site refuses the notes of a course to those who only learn there. */
async function canRead(courseId: number): Promise<boolean> {
  const { AddonNotes } = await import('./services/notes');
  return promiseWorks(AddonNotes.instance.getNotes(courseId));
}

export const notesOption: CoreCourseOptionsHandler = {
  name: 'AddonNotes',
  priority: 100,
  isEnabled,
  isEnabledForCourse: ({ id }) => canRead(id),
  getDisplayData: ({ id }) => ({
    title: 'addon.notes.notes',
    class: 'addon-notes-course-handler',
    page: PAGE,
    pageParams: { courseId: id },
  }),
};

export const notesOfPerson: CoreUserProfileHandler = {
  name: 'AddonNotes',
  group: 'newpage',
  priority: 100,
  isEnabled,
  appliesTo: ({ id }, courseId) =>
    // About oneself there are none.
    !!courseId && id !== CoreSites.instance.getCurrentSiteUserId() && canRead(courseId),
  getDisplayData: () => ({
    title: 'addon.notes.notes',
    icon: 'list',
    class: 'addon-notes-handler',
    action: (_event, { id }, courseId) => CoreNavigator.instance.push(PAGE, { courseId, userId: id }),
  }),
};
