/*
 * Reads surveys and their questions from the site and submits answers to it. A survey is found by
 * its course and module; its record then gives the id with which the questions are asked for.
 * These are rearranged for the screen before they are returned, so callers don't see the site's
 * own format. Submitting names its site explicitly, since answers may be sent later from the
 * outbox.
 */
import { Injectable } from '@angular/core';
import { CoreActivityAnswers } from '@/core/courses/services/activity-answers';
import { CoreActivityRecord, CoreActivityRecords } from '@/core/courses/services/activity-records';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreStatusAnswer, checkStatus } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModSurveyQuestion, AddonModSurveySiteQuestion, formatQuestions } from './survey-questions';

export interface AddonModSurveyRecord extends CoreActivityRecord {
  /** The user has answered it. */
  surveydone: boolean | number;
}

/** An answer under the name that the site has for it. */
export interface AddonModSurveyAnswer {
  key: string;
  /**
   * Text also for options: "2" is the second one, "0" or an empty text means that none was chosen.
   */
  value: string;
}

/** Surveys and their questions. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveyProvider {
  private readonly surveys = new CoreActivityRecords<AddonModSurveyRecord>(
    'mod_survey_get_surveys_by_courses',
    'surveys',
  );
  private readonly answers = new CoreActivityAnswers('mod_survey');

  getSurvey(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModSurveyRecord> {
    return this.surveys.get(courseId, cmId, options);
  }

  /** As the screen shows them, one after the other. */
  async getQuestions(
    { id, coursemodule: cmId }: AddonModSurveyRecord,
    options?: CoreReadOptions,
  ): Promise<AddonModSurveyQuestion[]> {
    // The site wants the survey's own id, while the module id only goes along with the reading
    // options.
    const { questions } = await this.answers.read<{ questions: AddonModSurveySiteQuestion[] }>(
      'mod_survey_get_questions',
      { surveyid: id },
      { cmId, ...options },
    );
    return formatQuestions(questions);
  }

  /** For good: there is no second time. */
  async submitAnswers(surveyId: number, answers: readonly AddonModSurveyAnswer[], siteId: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    // The call can come back normally and still report a failure in its status, so the answer is
    // checked before the submission counts as done.
    checkStatus(await site.write<CoreStatusAnswer>('mod_survey_submit_answers', { surveyid: surveyId, answers }));
  }
}

export class AddonModSurvey extends makeSingleton(AddonModSurveyProvider) {}
