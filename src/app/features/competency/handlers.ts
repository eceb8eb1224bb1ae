/*
 * Registers what the app offers about competencies: an entry in the main menu, one in courses, one
 * in user profiles, and the handling of links. All four share one name and the same check of the
 * site. The competency and course services are imported only inside the functions that need them,
 * which keeps them out of what loads at the start; a static import here would undo that.
 */
import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreCourseOptionsHandler } from '@/core/courses/services/options-delegate';
import type { CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import type { CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

// There from the start of every session. What they do arrives when it is first asked for.

const name = 'AddonCompetency';
const PLANS = 'AddonCompetencyPlanListPage';
const COURSE = 'AddonCompetencyCourseCompetenciesPage';
/**
 * Without a site the answer is false. The link handler passes the site of the link instead of
 * relying on the default.
 */
const isOffered = (site = CoreSites.instance.getCurrentSite()): boolean =>
  !!site?.wsAvailable('tool_lp_data_for_plans_page');
/**
 * Takes no parameters, so whatever a caller passes can't be mistaken for the site.
 */
const isEnabled = (): boolean => isOffered();

/** The user's own learning plans. */
export const plansMenu: CoreMainMenuHandler = {
  name,
  priority: 100,
  isEnabled,
  getDisplayData: () => ({
    icon: 'map',
    title: 'addon.competency.userplans',
    page: 'learning-plans',
    class: 'addon-competency-handler',
  }),
};

export const competenciesOption: CoreCourseOptionsHandler = {
  name,
  priority: 300,
  isEnabled,
  // The site's general check isn't enough: the course itself must have this area.
  isEnabledForCourse: async ({ id }) =>
    (await import('@/core/courses/services/courses')).CoreCourses.instance.hasArea(id, 'competencies'),
  getDisplayData: ({ id }) => ({
    title: 'addon.competency.competencies',
    class: 'addon-competency-handler',
    page: COURSE,
    pageParams: { courseId: id },
  }),
};

/** In a course somebody's competencies there, else their learning plans. */
export const competenciesOfPerson: CoreUserProfileHandler = {
  name,
  group: 'newpage',
  priority: 300,
  isEnabled,
  // The question matches the screen that `action` opens: competencies in the course when there is
  // a course id, otherwise at least one learning plan.
  appliesTo: async ({ id }, courseId) => {
    const { AddonCompetency } = await import('./services/competency');
    return courseId
      ? AddonCompetency.instance.hasCourseCompetencies(courseId, id)
      : (await AddonCompetency.instance.getLearningPlans(id)).length > 0;
  },
  getDisplayData: (_user, inCourse) => ({
    title: inCourse ? 'addon.competency.competencies' : 'addon.competency.userplans',
    icon: inCourse ? 'ribbon' : 'map',
    class: 'addon-competency-handler',
    // Must choose by course id just as `appliesTo` does, or the entry could lead to a screen that
    // was never checked.
    action: (_event, { id }, courseId) =>
      CoreNavigator.instance.push(courseId ? COURSE : PLANS, { courseId, userId: id }),
  }),
};

/**
 * Keyed by the name of the script in the address, without its extension. Both kinds of user
 * competency lead to one page, which tells them apart by whether it gets a plan.
 */
const LINKS: Readonly<Record<string, string>> = {
  plans: PLANS,
  plan: 'AddonCompetencyPlanPage',
  coursecompetencies: COURSE,
  user_competency_in_plan: 'AddonCompetencyCompetencyPage',
  user_competency_in_course: 'AddonCompetencyCompetencyPage',
};
/**
 * For `/admin/tool/lp/plan.php?id=7` the captured word is `plan`, which gives
 * `AddonCompetencyPlanPage`. A script that isn't listed gives no page, and `handles` turns that
 * into false.
 */
const pageOf = (url: string): string => LINKS[/\/admin\/tool\/lp\/(\w+)\.php/.exec(url)?.[1] ?? ''];

export const competencyLinks: CoreContentLinksHandler = {
  name,
  handles: (url) => !!pageOf(url),
  isEnabled: async (siteId, url) => {
    // Each goes with the entry that leads to the same screen.
    const registry = /course\w*\.php/.test(url) ? 'CoreCourseOptionsDelegate_' : 'CoreMainMenuDelegate_';
    // The link may belong to a site other than the current one, so its own site is asked.
    const site = await CoreSites.instance.getSite(siteId);
    return isOffered(site) && !site.isFeatureDisabled(registry + name);
  },
  // A link to a plan carries its number as `id`, one to a competency in a plan as `planid`. So
  // `id=7` alone gives plan 7, while `planid=7` wins over any `id`.
  getActions: (_siteIds, url, { id, planid, courseid, userid, competencyid }) => [
    {
      action: (_siteId, pages) =>
        pages.push(pageOf(url), {
          planId: planid ?? id,
          courseId: courseid,
          userId: userid,
          competencyId: competencyid,
        }),
    },
  ],
};
