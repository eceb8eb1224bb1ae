import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModFeedbackIndexComponent;

/** A feedback's row in its course. */
export const feedbackRow: CoreCourseModuleHandler = {
  name: 'AddonModFeedback',
  modName: 'feedback',
  isEnabled: () => true,
  page: 'AddonModFeedbackIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a feedback on the device. */
export const AddonModFeedbackPrefetchHandler: CoreCourseModulePrefetchHandler = {
  name: 'AddonModFeedback',
  modName: 'feedback',
  component: 'mod_feedback',
  isEnabled: () => true,
  download: async ({ id }, courseId, options) =>
    (await import('./services/feedback-download')).downloadFeedback(id, courseId, options),
};

/** Sends what was answered without a network. */
export const feedbackSync = outboxJob(
  'AddonModFeedback',
  async () => (await import('./services/feedback-sync')).AddonModFeedbackSync.instance,
);
