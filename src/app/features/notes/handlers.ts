/*
 * Holds the three ways to the page of notes: a link, an option of a course and an entry on a
 * person's profile. All lead to the same page name with a course and perhaps a person. Each asks
 * first whether the site has notes at all; the option and the entry then try to read the notes of
 * the course.
 */
import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreCourseOptionsHandler } from '@/core/courses/services/options-delegate';
import type { CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

/**
 * Must be the name under which the module registers the path.
 */
const PAGE = 'AddonNotesListPage';
const isEnabled = (): boolean => !!CoreSites.instance.getCurrentSite()?.canUseAdvancedFeature('enablenotes');

/** The site refuses the notes of a course to those who only learn there. */
async function canRead(courseId: number): Promise<boolean> {
  // Loaded at the first question, not along with the handlers. Any failure to read, whatever its
  // cause, counts as no.
  const { AddonNotes } = await import('./services/notes');
  return promiseWorks(AddonNotes.instance.getNotes(courseId));
}

/** /notes/index.php?course=2&user=3 */
export const noteLinks: CoreContentLinksHandler = {
  name: 'AddonNotes',
  handles: (url) => /\/notes\/index\.php/.test(url),
  isEnabled: async (siteId, _url, { course, filterselect }) => {
    const site = await CoreSites.instance.getSite(siteId);
    // A missing or unreadable number becomes NaN, which isn't above 0, so the link isn't handled
    // here.
    return Number(course ?? filterselect) > 0 && site.canUseAdvancedFeature('enablenotes');
  },
  getActions: (_siteIds, _url, { course, filterselect, user }) => [
    {
      // Without a user, or with 0, the page is about everybody.
      action: (_siteId, pages) =>
        pages.push(PAGE, { courseId: Number(course ?? filterselect), userId: Number(user) || undefined }),
    },
  ],
};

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
  // The cheap checks stand first, so the site isn't asked without a course or for one's own
  // profile.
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
