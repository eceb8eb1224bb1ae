/*
 * Leads links to courses and to the dashboard into the app. Each handler tests the address with a
 * pattern and can still decline in `isEnabled`; its action passes the chosen account to a helper,
 * imported only on use.
 */
import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import { CoreSites } from '@/singletons/companions';

/** Links to a course, or to a section of it. */
export const courseLinks: CoreContentLinksHandler = {
  name: 'CoreCourseLinks',
  handles: (url) => /\/course\/view\.php\?/.test(url),
  // A missing or non-numeric id gives NaN, which declines the link, as 0 does.
  isEnabled: async (_siteId, _url, { id }) => !!Number(id),
  getActions: (_siteIds, url, { id, section, sectionid }) => [
    {
      action: async (siteId) => {
        const { CoreCourseHelper } = await import('./course-helper');
        // With `#section-3` and no `section` this is "3". "0" is a non-empty string, so section 0
        // survives the `place &&` below.
        const place = section ?? /#section-(\d+)/.exec(url)?.[1];
        await CoreCourseHelper.instance.getAndOpenCourse(
          Number(id),
          { sectionId: Number(sectionid) || undefined, sectionNumber: place && Number(place) },
          siteId,
        );
      },
    },
  ],
};

/** Links to the dashboard: on the site, everybody begins there. */
export const dashboardLinks: CoreContentLinksHandler = {
  name: 'CoreDashboardLinks',
  handles: (url) => /\/my\/((index|courses)\.php)?([?#]|$)/.test(url),
  isEnabled: async (siteId) =>
    !(await CoreSites.instance.isFeatureDisabled('CoreMainMenuDelegate_CoreCourses', siteId)),
  getActions: () => [
    {
      action: async (siteId) => {
        const { CoreLoginHelper } = await import('@/core/login/services/helper');
        await CoreLoginHelper.instance.redirect('home', {}, siteId);
      },
    },
  ],
};
