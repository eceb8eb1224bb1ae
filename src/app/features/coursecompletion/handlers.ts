/*
 * Offers the completion report in three places: among the options of a course, in a user's
 * profile, and for links to the details page of the completion block. The first two ask the site
 * whether it tracks the person, while links are judged by the site's settings. All three open the
 * same page.
 */
import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreCourseOptionsHandler } from '@/core/courses/services/options-delegate';
import { CoreUserDelegate, CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

// There from the start of every session. What they do arrives when it is first asked for.

const PAGE = 'AddonCourseCompletionReportPage';
const isEnabled = (): boolean => !!CoreSites.instance.getCurrentSite()?.canUseAdvancedFeature('enablecompletion');

/** Whether the site follows how far somebody has got. */
async function isTracked(courseId: number, userId: number): Promise<boolean> {
  // Imported here and not at the top, which would load the service at the start.
  const { AddonCourseCompletion } = await import('./services/course-completion');
  // Only success matters. There is no false: when the person isn't tracked, the read rejects, and
  // so does this function.
  await AddonCourseCompletion.instance.getCompletion(courseId, userId);
  return true;
}

export const completionOption: CoreCourseOptionsHandler = {
  name: 'AddonCourseCompletion',
  priority: 200,
  isEnabled,
  // A missing setting counts as 1, so the site is asked. A 0 or "0" ends the check without a
  // request.
  isEnabledForCourse: ({ id, enablecompletion }) =>
    Number(enablecompletion ?? 1) !== 0 && isTracked(id, CoreSites.instance.getCurrentSiteUserId()),
  getDisplayData: ({ id }) => ({
    title: 'addon.coursecompletion.coursecompletion',
    class: 'addon-coursecompletion-handler',
    page: PAGE,
    pageParams: { courseId: id },
  }),
};

export const completionOfPerson: CoreUserProfileHandler = {
  name: 'AddonCourseCompletion',
  group: CoreUserDelegate.TYPE_NEW_PAGE,
  priority: 200,
  isEnabled,
  // Without a course there is nothing to report on, and no request is made.
  appliesTo: ({ id }, courseId) => !!courseId && isTracked(courseId, id),
  getDisplayData: () => ({
    title: 'addon.coursecompletion.coursecompletion',
    icon: 'fa-tasks',
    class: 'addon-coursecompletion-handler',
    action: (_event, { id }, courseId) => CoreNavigator.instance.push(PAGE, { courseId, userId: id }),
  }),
};

export const completionLinks: CoreContentLinksHandler = {
  name: 'AddonCourseCompletion',
  handles: (url) => /\/blocks\/completionstatus\/details\.php/.test(url),
  // Follows the switch of the course option too: where a site has disabled that, its links don't
  // open the report either.
  isEnabled: async (siteId, _url, { course }) => {
    const site = await CoreSites.instance.getSite(siteId);
    return (
      !!course &&
      site.canUseAdvancedFeature('enablecompletion') &&
      !site.isFeatureDisabled('CoreCourseOptionsDelegate_AddonCourseCompletion')
    );
  },
  getActions: (_siteIds, _url, { course, user }) => [
    { action: (_siteId, pages) => pages.push(PAGE, { courseId: course, userId: user }) },
  ],
};
