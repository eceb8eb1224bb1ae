import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModChoiceIndexComponent;

/** A choice's row in its course. */
export const choiceRow: CoreCourseModuleHandler = {
  name: 'AddonModChoice',
  modName: 'choice',
  isEnabled: () => true,
  page: 'AddonModChoiceIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a choice on the device. */
export const choiceDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModChoice',
  modName: 'choice',
  component: 'mod_choice',
  isEnabled: () => true,
  download: async ({ id }, courseId, options) => {
    const [{ AddonModChoice }, { introFilesOf }] = await Promise.all([
      import('./services/choice'),
      import('@/core/courses/services/activity-records'),
    ]);
    const choice = await AddonModChoice.instance.getChoice(courseId, id, options);
    await Promise.all([
      AddonModChoice.instance.getOptions(choice, options),
      AddonModChoice.instance.getResults(choice, options),
    ]);
    return introFilesOf(choice);
  },
};

/** Sends what was chosen without a network. */
export const choiceSync = outboxJob(
  'AddonModChoice',
  async () => (await import('./services/choice-sync')).AddonModChoiceSync.instance,
);
