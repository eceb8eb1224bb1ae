/*
 * Keeps answers to surveys in an outbox until the site has them. A survey, its questions and the
 * answers on the screen become one change, which holds the answers in the site's form for sending
 * and a readable version in HTML for people. The sync service uses the same outbox, so what is put
 * there under a survey's id is what gets sent.
 */
import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxChange } from '@/services/sync/outbox';
import { CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModSurveyAnswer, AddonModSurveyRecord } from './survey';
import { AddonModSurveyAnswers, AddonModSurveyQuestion, valueOf, wordsOf } from './survey-questions';

export interface AddonModSurveyResponse {
  courseId: number;
  cmId: number;
  answers: readonly AddonModSurveyAnswer[];
}

/**
 * One outbox shared by this service and the sync; its items are survey ids.
 */
export const SURVEY_OUTBOX = new CoreOutbox<AddonModSurveyResponse>('AddonModSurvey');

/** The answers that a site doesn't have yet. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveyOfflineProvider {
  /** Whether answers of a survey wait, also those that the site refused. */
  hasAnswers(surveyId: number, siteId?: string): Promise<boolean> {
    return SURVEY_OUTBOX.has(surveyId, siteId);
  }

  /** All answers to a survey, as the outbox takes them. */
  toChange(
    { id, course: courseId, coursemodule: cmId }: AddonModSurveyRecord,
    questions: readonly AddonModSurveyQuestion[],
    answers: AddonModSurveyAnswers,
  ): CoreOutboxChange<AddonModSurveyResponse> {
    // A grid itself has an empty name and takes no answer; its rows are in the list as questions
    // of their own.
    const asked = questions.filter(({ name }) => name);
    const { escapeHTML, replaceNewLines } = CoreTextUtils.instance;
    // Escaping comes first. The other way round, the inserted line breaks would be escaped too and
    // show up as text.
    const inLines = (text: string): string => replaceNewLines(escapeHTML(text), '<br>');
    return {
      item: id,
      key: 'answers',
      data: { courseId, cmId, answers: asked.map((one) => ({ key: one.name, value: valueOf(one, answers) })) },
      about: {
        courseId,
        cmId,
        written: asked
          .filter((question) => wordsOf(question, answers))
          .map((one) => `<p><strong>${escapeHTML(one.text)}</strong><br>${inLines(wordsOf(one, answers))}</p>`),
        isWhole: true,
      },
    };
  }
}

export class AddonModSurveyOffline extends makeSingleton(AddonModSurveyOfflineProvider) {}
