import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import { CoreSites } from '@/singletons/companions';

/** Profiles of people, in a course or on the site. */
export const profileLinks: CoreContentLinksHandler = {
  name: 'CoreUserProfile',
  handles: (url) => /\/user\/(view|profile)\.php/.test(url),
  isEnabled: () => true,
  getActions: (_siteIds, _url, { id, course, courseid }) => [
    {
      action: async (siteId, pages) =>
        pages.push('CoreUserProfilePage', {
          // Without a number it is the user's own.
          userId: id || (await CoreSites.instance.getSite(siteId)).getUserId(),
          courseId: course || courseid,
        }),
    },
  ],
};

export const participantsLinks: CoreContentLinksHandler = {
  name: 'CoreUserParticipants',
  // Reports about people end in the same way.
  handles: (url) => /\/user\/index\.php/.test(url) && !url.includes('/report/'),
  isEnabled: async (siteId, _url, { id }) =>
    !!id && !(await CoreSites.instance.isFeatureDisabled('CoreCourseOptionsDelegate_CoreUserParticipants', siteId)),
  getActions: (_siteIds, _url, { id }) => [
    { action: (_siteId, pages) => pages.push('CoreUserParticipantsPage', { courseId: id }) },
  ],
};
