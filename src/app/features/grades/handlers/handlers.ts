import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreCourseOptionsHandler } from '@/core/courses/services/options-delegate';
import type { CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreUserDelegate, CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

// There from the start of every session. What they do arrives when it is first asked for.

const OVERVIEW = 'gradereport_overview_get_course_grades';

/** The user's grades in all courses. */
export const gradesMenu: CoreMainMenuHandler = {
  name: 'CoreGrades',
  priority: 400,
  isEnabled: () => CoreSites.instance.wsAvailableInCurrentSite(OVERVIEW),
  getDisplayData: () => ({ icon: 'stats', title: 'core.grades.grades', page: 'grades', class: 'core-grades-handler' }),
};

/** The user's grades in a course. */
export const gradesOption: CoreCourseOptionsHandler = {
  name: 'CoreGrades',
  priority: 400,
  isEnabled: () => CoreSites.instance.wsAvailableInCurrentSite('gradereport_user_get_grades_table'),
  isEnabledForCourse: async ({ id }) => {
    const { CoreCourses } = await import('@/core/courses/services/courses');
    return CoreCourses.instance.hasArea(id, 'grades');
  },
  getDisplayData: ({ id }) => ({
    title: 'core.grades.grades',
    class: 'core-grades-handler',
    page: 'CoreGradesCoursePage',
    pageParams: { courseId: id },
  }),
};

/** The grades of somebody in a course, for themselves and their teachers; and the user's own in all courses. */
export const gradesOfPerson: CoreUserProfileHandler = {
  name: 'CoreGrades',
  group: CoreUserDelegate.TYPE_NEW_PAGE,
  priority: 400,
  isEnabled: () => true,
  appliesTo: async ({ id }, courseId) => {
    if (!courseId) {
      return id === CoreSites.instance.getCurrentSiteUserId() && gradesMenu.isEnabled();
    }
    const { CoreGrades } = await import('../services/grades');
    return promiseWorks(CoreGrades.instance.fetchCourseGradeTable(courseId, id));
  },
  getDisplayData: () => ({
    title: 'core.grades.grades',
    icon: 'stats',
    class: 'core-grades-user-handler',
    action: (_event, { id }, courseId) =>
      courseId
        ? CoreNavigator.instance.push('CoreGradesCoursePage', { courseId, userId: id })
        : CoreNavigator.instance.push('CoreGradesCoursesPage'),
  }),
};

const isOfCourse = (url: string, id?: string): boolean => !!id && url.includes('/user/');

/** Reports of the site about one person: of a course, and of all courses. */
export const gradesLinks: CoreContentLinksHandler = {
  name: 'CoreGrades',
  handles: (url) => /\/grade\/report\/(user|overview)\/index\.php/.test(url),
  isEnabled: async (siteId, url, { id }) => {
    const site = await CoreSites.instance.getSite(siteId);
    // Each goes with the entry that leads to the same screen.
    return isOfCourse(url, id)
      ? !site.isFeatureDisabled('CoreCourseOptionsDelegate_CoreGrades')
      : !site.isFeatureDisabled('CoreMainMenuDelegate_CoreGrades') && site.wsAvailable(OVERVIEW);
  },
  getActions: (_siteIds, url, { id, userid }) => [
    {
      action: (_siteId, pages) =>
        isOfCourse(url, id)
          ? pages.push('CoreGradesCoursePage', { courseId: id, userId: userid })
          : pages.push('CoreGradesCoursesPage'),
    },
  ],
};
