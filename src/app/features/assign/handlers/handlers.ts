import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('../components/index/index')).AddonModAssignIndexComponent;

/** An assignment's row in its course. */
export const assignRow: CoreCourseModuleHandler = {
  name: 'AddonModAssign',
  modName: 'assign',
  isEnabled: () => true,
  page: 'AddonModAssignIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps an assignment on the device. */
export const assignDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModAssign',
  modName: 'assign',
  component: 'mod_assign',
  isEnabled: () => true,
  updates: ['grades'],
  download: async (module, courseId, options) =>
    (await import('../services/assign-download')).downloadAssignment(module, courseId, options),
};

/** Sends what was handed in and graded without a network. */
export const assignSync = outboxJob(
  'AddonModAssign',
  async () => (await import('../services/assign-sync')).AddonModAssignSync.instance,
);
