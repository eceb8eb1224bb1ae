import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import type { CoreCronJobHandler } from '@/services/cron';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModQuizIndexComponent;

/** A quiz's row in its course. */
export const quizRow: CoreCourseModuleHandler = {
  name: 'AddonModQuiz',
  modName: 'quiz',
  isEnabled: () => true,
  page: 'AddonModQuizIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a quiz on the device, with the attempt that is open. */
export const quizDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModQuiz',
  modName: 'quiz',
  component: 'mod_quiz',
  isEnabled: () => true,
  updates: ['grades'],
  download: async ({ id }, courseId, options) =>
    (await import('./services/quiz-download')).downloadQuiz(id, courseId, options),
};

/** Sends answers that are only on the device. */
export const quizSync: CoreCronJobHandler = {
  name: 'AddonModQuiz',
  runsWhenConnected: true,
  getInterval: () => 600_000,
  execute: async (siteId, force) => (await import('./services/quiz-job')).sendWaitingAnswers(siteId, force),
};
