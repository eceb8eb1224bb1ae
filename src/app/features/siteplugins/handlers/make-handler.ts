/*
 * Turns the record of what a plugin serves into handlers for the app's registries. `makeHandler`
 * picks a maker by the name of the registry from one of two tables: screens of their own, or parts
 * inside the app's screens. The tables differ in who may see the result: several screens follow
 * the lists from the plugin's `init`, while parts depend on the permission to run the plugin's
 * code. Most components and services are imported inside the functions that need them, so making a
 * handler seldom loads them.
 */
import type { CoreDelegateHandler } from '@/classes/delegate';
import type { CoreBlockHandler } from '@/core/block/services/block-delegate';
import type { CoreCourseFormatHandler } from '@/core/courses/services/format-delegate';
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import type { CoreCourseOptionsHandler } from '@/core/courses/services/options-delegate';
import type { CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import type { CoreUserProfileHandler } from '@/core/user/services/user-delegate';
import type { AddonModAssignFeedbackHandler, AddonModAssignSubmissionHandler } from '@/features/assign';
import type { CoreUserProfileFieldHandler } from '@/core/profile-fields';
import type { CoreQuestionBehaviourHandler, CoreQuestionHandler } from '@/features/question';
import type { AddonModQuizAccessRuleHandler } from '@/features/quiz';
import type { AddonWorkshopAssessmentStrategyHandler } from '@/features/workshop';
import { CoreSites } from '@/singletons/companions';
import { askedFields } from '../services/asked-fields';
import { openPluginPage } from '../services/open-page';
import type { CoreSitePluginsServed } from '../services/site-plugins';

/** A handler, and the name of the registry that it is for. */
export interface RegistryHandler {
  /**
   * The same name as the key in `screens` or `parts`, except for the download handler, which
   * `makeHandler` adds by itself.
   */
  registry: string;
  handler: CoreDelegateHandler;
}

/** Parts inside the app's own screens are only there when the plugin's code may run: else those screens do without. */
const whenAllowed = {
  isEnabled: async () => {
    // Read at each call and not when the handler is made, so the answer is for the site that is
    // current then.
    const site = CoreSites.instance.getCurrentSite();
    const { getPermission } = await import('../services/permission');
    // A site with `unasked` passes. The part is then mounted, but its content fetches nothing from
    // the plugin until the permission is `allowed`.
    return !!site && !['declined', 'insecure'].includes(await getPermission(site));
  },
};

interface Viewed {
  /** Whose profile it is; the signed-in user when absent. */
  userId?: number;
  /**
   * Without a course the list of courses isn't looked at.
   */
  courseId?: number;
}

/** Whether a plugin wants to be there. Its `init` may name the only people and courses that it is for. */
function isOffered({ initResult }: CoreSitePluginsServed, { userId, courseId }: Viewed = {}): boolean {
  // With users [3] and courses [5], user 3 is let in without a course and in course 5, but not in
  // course 6. User 4 is left out everywhere. Without an `init` result or `restrict` both lists are
  // missing, and everybody passes.
  const { users, courses } = initResult?.restrict ?? {};
  return isFor(users, userId ?? CoreSites.instance.getCurrentSiteUserId()) && (!courseId || isFor(courses, courseId));
}

/** For screens that stand where a plugin wants them. */
const whenOffered = (served: CoreSitePluginsServed) => ({ isEnabled: () => isOffered(served) });

/**
 * A maker may need to load something first, so `makeHandler` awaits what it gives in either case.
 */
type Make = (served: CoreSitePluginsServed) => CoreDelegateHandler | Promise<CoreDelegateHandler>;

/** Screens of their own, by the names of the registries, as sites say them. */
const screens: Readonly<Record<string, Make>> = {
  CoreMainMenuDelegate: (served): CoreMainMenuHandler => ({
    ...whenOffered(served),
    name: served.name,
    priority: served.priority,
    getDisplayData: () => ({
      title: served.title,
      icon: served.displaydata?.icon ?? 'extension-puzzle',
      class: served.displaydata?.class ?? '',
      page: served.name,
    }),
  }),

  CoreCourseOptionsDelegate: (served): CoreCourseOptionsHandler => ({
    ...whenOffered(served),
    name: served.name,
    priority: served.priority,
    // The check from `whenOffered` knows no course and covers only the user. Here the list of
    // courses counts as well.
    isEnabledForCourse: ({ id: courseId }) => isOffered(served, { courseId }),
    // The keys of `componentData` are the names of the component's two required inputs and must
    // change together with them.
    getDisplayData: async ({ id }) => ({
      title: served.title,
      class: served.displaydata?.class,
      component: (await import('../components/course-option')).CoreSitePluginsCourseOptionComponent,
      componentData: { served, courseId: id },
    }),
  }),

  // Any `type` other than `communication` and `action` ends up in the group `newpage`.
  CoreUserDelegate: (served): CoreUserProfileHandler => ({
    // The real check needs the person and the course, which are only known in `appliesTo`.
    isEnabled: () => true,
    name: served.name,
    priority: served.priority,
    group: served.type === 'communication' || served.type === 'action' ? served.type : 'newpage',
    // The checks that need no waiting come first. The user's own courses are fetched only if the
    // plugin is restricted to them and a course is given; without a course that restriction
    // doesn't apply.
    appliesTo: async (user, courseId) =>
      (!served.restricttocurrentuser || user.id === CoreSites.instance.getCurrentSiteUserId()) &&
      (!served.restricttoenrolledcourses || !courseId || (await isOwnCourse(courseId))) &&
      isOffered(served, { userId: user.id, courseId }),
    getDisplayData: () => ({
      title: served.title,
      icon: served.displaydata?.icon ?? 'extension-puzzle',
      class: served.displaydata?.class,
      action: (event, user, courseId) => {
        // Keeps the click from also setting off the element's default action or the listeners
        // further out.
        event.preventDefault();
        event.stopPropagation();
        const { component, method, initResult, title, ptrenabled } = served;
        // `userid` is the person whose profile is open, not the signed-in user. `courseid` is
        // undefined when the profile was opened outside a course.
        const args = { courseid: courseId, userid: user.id };
        openPluginPage({
          ...{ component, method, title, initResult, args },
          ptrEnabled: ptrenabled,
        });
      },
    }),
  }),

  CoreCourseModuleDelegate: ({ name, servedType, displaydata }): CoreCourseModuleHandler => ({
    // Activities are there regardless of the lists in the `init` result; `restrict` isn't read for
    // them.
    isEnabled: () => true,
    name,
    modName: servedType,
    page: 'CoreSitePluginsModuleIndexPage',
    getMainComponent: async () =>
      (await import('../components/module-index/module-index')).CoreSitePluginsModuleIndexComponent,
    // A missing or empty value adds no key at all: a plugin with just an icon gives a record with
    // `icon` and without `class`.
    getData: () => ({
      ...(displaydata?.icon && { icon: displaydata.icon }),
      ...(displaydata?.class && { class: displaydata.class }),
    }),
  }),

  CoreCourseFormatDelegate: ({ name, servedType, component, method }): CoreCourseFormatHandler => ({
    isEnabled: () => true,
    name,
    format: servedType,
    // A format without a method has no content to show, so it replaces no part of the course
    // screen.
    getParts: async () =>
      method
        ? {
            courseFormatComponent: (await import('../components/course-format')).CoreSitePluginsCourseFormatComponent,
          }
        : {},
    // Asks the same method with the same `courseid` as the component on the screen does, and hands
    // on the files named in the answer. Without a method there is nothing to ask, and the list is
    // empty.
    download: async ({ id }, options) => {
      const { CoreSitePlugins } = await import('../services/site-plugins');
      return method
        ? (await CoreSitePlugins.instance.getContent(component, method, { courseid: id }, options)).files
        : [];
    },
  }),

  CoreBlockDelegate: (served): CoreBlockHandler => ({
    ...whenOffered(served),
    name: served.name,
    blockName: served.servedType,
    getDisplayData: async (_block, contextLevel, instanceId) => {
      // In the context `course` the instance is the course itself, so its id can be held against
      // the plugin's list. Undefined stands for no block here. In other contexts only the user has
      // been checked, by `whenOffered`.
      if (contextLevel === 'course' && !isOffered(served, { courseId: instanceId })) {
        return undefined;
      }
      // A block without a method has no content to fetch and shows just its title.
      return {
        title: served.title,
        class: served.displaydata?.class ?? '',
        component: served.method
          ? (await import('../components/block')).CoreSitePluginsBlockComponent
          : (await import('@/core/block/components/only-title')).CoreBlockOnlyTitleComponent,
        componentData: { served },
      };
    },
  }),
};

/** Parts of the app's own screens. */
const parts: Readonly<Record<string, Make>> = {
  CoreUserProfileFieldDelegate: async ({ name, servedType }): Promise<CoreUserProfileFieldHandler> => {
    // Loaded before the handler exists, because `getFieldComponent` returns the class at once and
    // can't wait for an import. The other parts load theirs when asked.
    const { CoreSitePluginsUserProfileFieldComponent } = await import('../components/parts/user-profile-field');
    return {
      ...whenAllowed,
      name,
      fieldType: servedType,
      getFieldComponent: () => CoreSitePluginsUserProfileFieldComponent,
    };
  },

  CoreQuestionDelegate: ({ name, servedType }): CoreQuestionHandler => ({
    ...whenAllowed,
    name,
    type: servedType,
    getComponent: async () => (await import('../components/parts/question')).CoreSitePluginsQuestionComponent,
  }),

  CoreQuestionBehaviourDelegate: ({ name, servedType }): CoreQuestionBehaviourHandler => ({
    ...whenAllowed,
    name,
    behaviour: servedType,
    // This registry takes a list of components, so the single one is wrapped.
    getComponents: async () => [
      (await import('../components/parts/question')).CoreSitePluginsQuestionBehaviourComponent,
    ],
  }),

  // Sites call these rules by the whole name of the plugin.
  AddonModQuizAccessRuleDelegate: ({ component }): AddonModQuizAccessRuleHandler => ({
    ...whenAllowed,
    name: component,
    // This component notes in `askedFields`, under the name of its rule, which fields it has put
    // into the form. The check below reads them by `component`, so both names must agree. With
    // ['pin'] noted, an open attempt needs no new check once `pin` is among the known values. If
    // nothing is noted yet, the check is required.
    getPreflightComponent: async () =>
      (await import('../components/parts/quiz-access-rule')).CoreSitePluginsQuizAccessRuleComponent,
    // What the site has accepted once goes with all that follows, also with what the app sends by itself.
    isPreflightCheckRequired: ({ attempt }, known) =>
      !attempt || !askedFields.get(component)?.every((name) => name in known),
  }),

  AddonModAssignSubmissionDelegate: ({ name, servedType, title }): AddonModAssignSubmissionHandler => ({
    ...whenAllowed,
    name,
    type: servedType,
    title,
    // The site's function for submissions takes texts and files, not what plugins ask for: that goes on the site.
    canEdit: false,
    getComponent: async () => (await import('../components/parts/assign')).CoreSitePluginsAssignSubmissionComponent,
  }),

  AddonModAssignFeedbackDelegate: ({ name, servedType, title }): AddonModAssignFeedbackHandler => ({
    ...whenAllowed,
    name,
    type: servedType,
    title,
    getComponent: async () => (await import('../components/parts/assign')).CoreSitePluginsAssignFeedbackComponent,
  }),

  AddonModWorkshopAssessmentStrategyDelegate: ({ name, servedType }): AddonWorkshopAssessmentStrategyHandler => ({
    ...whenAllowed,
    name,
    strategyName: servedType,
    // This component takes the strategy's name as an input and uses it to find the plugin's record
    // again.
    getComponent: async () =>
      (await import('../components/parts/workshop-assessment-strategy'))
        .CoreSitePluginsWorkshopAssessmentStrategyComponent,
  }),
};

/** Whether it is shown inside the app's own screens. */
export const isPart = ({ delegate }: CoreSitePluginsServed): boolean => Object.hasOwn(parts, delegate);

/** What a plugin adds to the registries; nothing for one that the app doesn't have. */
export async function makeHandler(served: CoreSitePluginsServed): Promise<RegistryHandler[]> {
  // A registry that is in neither table lands in `screens`, where the next line finds nothing.
  const makers = isPart(served) ? parts : screens;
  // The name comes from the site's data. Looking at own keys only keeps a name such as
  // `constructor` from finding a member that every object inherits.
  const make = Object.hasOwn(makers, served.delegate) ? makers[served.delegate] : undefined;
  if (!make) {
    return [];
  }
  const made = [{ registry: served.delegate, handler: await make(served) }];
  // An activity with `offlinefunctions` gives two handlers, one to show it and one to download it.
  // Without them there is just the first, and the activity can't be downloaded through this
  // plugin.
  if (served.delegate === 'CoreCourseModuleDelegate' && served.offlinefunctions) {
    made.push({ registry: 'CoreCourseModulePrefetchDelegate', handler: makeDownload(served) });
  }
  return made;
}

function makeDownload(served: CoreSitePluginsServed): CoreCourseModulePrefetchHandler {
  // `component` is the name that the activity's screen also passes in its `preSets`, so keep the
  // two the same.
  return {
    isEnabled: () => true,
    name: served.name,
    modName: served.servedType,
    component: served.component,
    // The record goes along because the shared service serves all plugins and can't tell from the
    // module alone which one is meant.
    download: async (module, courseId, options) =>
      (await import('../services/download')).downloadModule(served, module, courseId, options),
  };
}

/** A missing list leaves nobody out, an empty one everybody. */
const isFor = (ids: readonly number[] | undefined, id: number): boolean => !ids || ids.includes(id);

async function isOwnCourse(courseId: number): Promise<boolean> {
  const { CoreCourses } = await import('@/core/courses/services/courses');
  // The ids are compared strictly, as numbers. If the courses can't be fetched, the error passes
  // on through `appliesTo`.
  return (await CoreCourses.instance.getUserCourses()).some(({ id }) => id === courseId);
}
