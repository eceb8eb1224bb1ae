/*
 * Describes the lti activity to the course, and loads the code of its screen when that is first
 * asked for.
 */
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';

export const indexScreen = async () => (await import('./components/index/index')).AddonModLtiIndexComponent;

/** An external tool's row in its course. */
export const ltiRow: CoreCourseModuleHandler = {
  name: 'AddonModLti',
  modName: 'lti',
  isEnabled: () => true,
  page: 'AddonModLtiIndexPage',
  getMainComponent: indexScreen,
};
