/*
 * Describes the url activity to the course module delegate and loads its screen only when that is
 * asked for.
 */
import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';

export const indexScreen = async () => (await import('./components/index/index')).AddonModUrlIndexComponent;

/** An address's row in its course. */
export const urlRow: CoreCourseModuleHandler = {
  name: 'AddonModUrl',
  modName: 'url',
  isEnabled: () => true,
  page: 'AddonModUrlIndexPage',
  getMainComponent: indexScreen,
};
