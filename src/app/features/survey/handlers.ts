import type { CoreCourseModuleHandler } from '@/core/courses/services/module-delegate';
import type { CoreCourseModulePrefetchHandler } from '@/core/courses/services/module-prefetch-delegate';
import { outboxJob } from '@/services/sync/job';

// There from the start of every session. What they do arrives when it is first asked for.

export const indexScreen = async () => (await import('./components/index/index')).AddonModSurveyIndexComponent;

/** A survey's row in its course. */
export const surveyRow: CoreCourseModuleHandler = {
  name: 'AddonModSurvey',
  modName: 'survey',
  isEnabled: () => true,
  page: 'AddonModSurveyIndexPage',
  getMainComponent: indexScreen,
};

/** Keeps a survey on the device. */
export const surveyDownload: CoreCourseModulePrefetchHandler = {
  name: 'AddonModSurvey',
  modName: 'survey',
  component: 'mod_survey',
  isEnabled: () => true,
  download: async ({ id }, courseId, options) => {
    const [{ AddonModSurvey }, { introFilesOf }] = await Promise.all([
      import('./services/survey'),
      import('@/core/courses/services/activity-records'),
    ]);
    const survey = await AddonModSurvey.instance.getSurvey(courseId, id, options);
    if (!survey.surveydone) {
      await AddonModSurvey.instance.getQuestions(survey, options);
    }
    return introFilesOf(survey);
  },
};

/** Sends what was answered without a network. */
export const surveySync = outboxJob(
  'AddonModSurvey',
  async () => (await import('./services/survey-sync')).AddonModSurveySync.instance,
);
