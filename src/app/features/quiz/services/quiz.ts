import { Injectable } from '@angular/core';
import { CoreWSError } from '@/classes/errors';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import { CoreQuestion, CoreQuestionAnswers, CoreQuestionRecord } from '@/features/question';
import { siteNow } from '@/services/site-clock';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModQuizOffline } from './quiz-offline';
import type {
  AddonModQuizAccessInformation,
  AddonModQuizAttempt,
  AddonModQuizAttemptAccessInformation,
  AddonModQuizAttemptPage,
  AddonModQuizPreflightData,
  AddonModQuizQuiz,
  AddonModQuizReview,
  AddonModQuizReviewOptions,
} from './quiz-records';

/** A reader that says to which module its answer belongs. */
export interface AddonModQuizReadOptions extends CoreReadOptions {
  cmId?: number;
}

interface NamedValue {
  name: string;
  value: string | number;
}

interface SiteWarning {
  warningcode: string;
  message: string;
}

const PREFIX = 'AddonModQuiz:';
/** Under which a site keeps the last attempt at a quiz that was handed in from here. */
const endedName = (quizId: number): string => `AddonModQuizEnded#${quizId}`;

/** Quizzes and the attempts of the user: what the site says, and what it is told. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizProvider {
  /** Of files, answers and blocked synchronisations. */
  static readonly COMPONENT = 'mod_quiz';

  static readonly ATTEMPT_IN_PROGRESS = 'inprogress';
  static readonly ATTEMPT_OVERDUE = 'overdue';
  static readonly ATTEMPT_FINISHED = 'finished';
  static readonly ATTEMPT_ABANDONED = 'abandoned';

  static readonly GRADE_HIGHEST = 1;
  /** The review option "marks" from which on marks are shown, not only what can be reached. */
  static readonly QUESTION_OPTIONS_MARK_AND_MAX = 2;

  private readonly quizzes = new CoreActivityRecords<AddonModQuizQuiz>('mod_quiz_get_quizzes_by_courses', 'quizzes');

  // Reading

  getQuiz(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModQuizQuiz> {
    return this.quizzes.get(courseId, cmId, options);
  }

  getQuizById(courseId: number, quizId: number, options?: CoreReadOptions): Promise<AddonModQuizQuiz> {
    return this.quizzes.getByInstance(courseId, quizId, options);
  }

  getQuizAccessInformation(quizId: number, options: AddonModQuizReadOptions): Promise<AddonModQuizAccessInformation> {
    return this.read(
      'mod_quiz_get_quiz_access_information',
      { quizid: quizId },
      `${quizId}:access`,
      byTheClock(options),
    );
  }

  /** @param attemptId 0: the last one. */
  getAttemptAccessInformation(
    quizId: number,
    attemptId: number,
    options: AddonModQuizReadOptions,
  ): Promise<AddonModQuizAttemptAccessInformation> {
    return this.read(
      'mod_quiz_get_attempt_access_information',
      { quizid: quizId, attemptid: attemptId },
      `${quizId}:attemptaccess:${attemptId}`,
      byTheClock(options),
    );
  }

  /** All attempts of the user, the first one first. */
  async getUserAttempts(quizId: number, options: AddonModQuizReadOptions): Promise<AddonModQuizAttempt[]> {
    const { attempts } = await this.read<{ attempts: AddonModQuizAttempt[] }>(
      'mod_quiz_get_user_attempts',
      { quizid: quizId, status: 'all', includepreviews: 1 },
      `${quizId}:attempts`,
      options,
    );
    // While the site can't be reached, the list is older than the end of the attempt.
    const site = await CoreSites.instance.getSite(options.siteId);
    const ended = JSON.parse(await site.getLocalSiteConfig(endedName(quizId), '{}')) as Partial<AddonModQuizAttempt>;
    const isOlder = ({ id, state }: AddonModQuizAttempt): boolean => id === ended.id && state !== ended.state;
    return attempts.map((attempt) => (isOlder(attempt) ? { ...attempt, ...ended } : attempt));
  }

  /** The types of the questions that the user may get. */
  async getQuizRequiredQtypes(quizId: number, options: AddonModQuizReadOptions): Promise<string[]> {
    const { questiontypes } = await this.read<{ questiontypes: string[] }>(
      'mod_quiz_get_quiz_required_qtypes',
      { quizid: quizId },
      `${quizId}:qtypes`,
      options,
    );
    return questiontypes;
  }

  /** What may be seen of some of the finished attempts, and what of all. */
  async getCombinedReviewOptions(quizId: number, options: AddonModQuizReadOptions): Promise<AddonModQuizReviewOptions> {
    const { someoptions, alloptions } = await this.read<{ someoptions: NamedValue[]; alloptions: NamedValue[] }>(
      'mod_quiz_get_combined_review_options',
      { quizid: quizId },
      `${quizId}:reviewoptions`,
      options,
    );
    return { someoptions: byName(someoptions), alloptions: byName(alloptions) };
  }

  /** The grade that counts; nothing while there is none, or when the user may not see it. */
  async getUserBestGrade(quizId: number, options: AddonModQuizReadOptions): Promise<number | undefined> {
    const { hasgrade, grade } = await this.read<{ hasgrade: boolean; grade?: number }>(
      'mod_quiz_get_user_best_grade',
      { quizid: quizId },
      `${quizId}:bestgrade`,
      options,
    );
    return hasgrade ? grade : undefined;
  }

  /** HTML; empty when there is none for this grade. */
  async getFeedbackForGrade(quizId: number, grade: number, options: AddonModQuizReadOptions): Promise<string> {
    const { feedbacktext } = await this.read<{ feedbacktext: string }>(
      'mod_quiz_get_quiz_feedback_for_grade',
      { quizid: quizId, grade },
      `${quizId}:feedback:${grade}`,
      options,
    );
    return feedbacktext;
  }

  /** A page of an attempt, to be answered. */
  getAttemptData(
    attemptId: number,
    page: number,
    preflightData: AddonModQuizPreflightData,
    options: AddonModQuizReadOptions,
  ): Promise<AddonModQuizAttemptPage> {
    return this.read(
      'mod_quiz_get_attempt_data',
      { attemptid: attemptId, page, preflightdata: pairs(preflightData) },
      `attempt:${attemptId}:${page}`,
      options,
    );
  }

  /** All questions of an attempt, and how far each is. */
  async getAttemptSummary(
    attemptId: number,
    preflightData: AddonModQuizPreflightData,
    options: AddonModQuizReadOptions,
  ): Promise<CoreQuestionRecord[]> {
    const { questions } = await this.read<{ questions: CoreQuestionRecord[] }>(
      'mod_quiz_get_attempt_summary',
      { attemptid: attemptId, preflightdata: pairs(preflightData) },
      `attempt:${attemptId}:summary`,
      options,
    );
    return questions;
  }

  /** Everything that was answered, with marks and feedback as far as the user may see them. */
  getAttemptReview(attemptId: number, options: AddonModQuizReadOptions): Promise<AddonModQuizReview> {
    return this.read('mod_quiz_get_attempt_review', { attemptid: attemptId }, `attempt:${attemptId}:review`, options);
  }

  // Telling the site

  /** Begins an attempt: its time runs from now on. Fails with the reason when the site doesn't let the user. */
  async startAttempt(quizId: number, preflightData: AddonModQuizPreflightData): Promise<AddonModQuizAttempt> {
    const site = await CoreSites.instance.getSite();
    const { attempt, warnings } = await site.write<{ attempt: AddonModQuizAttempt; warnings?: SiteWarning[] }>(
      'mod_quiz_start_attempt',
      { quizid: quizId, preflightdata: pairs(preflightData) },
    );
    if (warnings?.length) {
      throw new CoreWSError(warnings[0]);
    }
    return attempt;
  }

  /** The page on which an attempt goes on later. */
  async viewAttempt(attemptId: number, page: number, preflightData: AddonModQuizPreflightData): Promise<void> {
    const site = await CoreSites.instance.getSite();
    const args = { attemptid: attemptId, page, preflightdata: pairs(preflightData) };
    await site.write('mod_quiz_view_attempt', args, { changesNothing: true });
  }

  /** Keeps answers while the user is still at them. */
  async saveAttempt(
    quiz: AddonModQuizQuiz,
    attempt: AddonModQuizAttempt,
    answers: CoreQuestionAnswers,
    preflightData: AddonModQuizPreflightData,
    offline: boolean,
  ): Promise<void> {
    if (offline) {
      await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, answers);
      return;
    }
    const site = await CoreSites.instance.getSite();
    const { status, warnings } = await site.write<{ status: boolean; warnings?: SiteWarning[] }>(
      'mod_quiz_save_attempt',
      {
        attemptid: attempt.id,
        data: pairs(CoreQuestion.instance.getAnswersForSite(answers)),
        preflightdata: pairs(preflightData),
      },
      // A draft: what follows from the answers, follows when they are handed in.
      { changesNothing: true },
    );
    if (!status) {
      throw new CoreWSError(
        warnings?.[0] ?? { message: Translate.instance.instant('addon.mod_quiz.errorsaveattempt') },
      );
    }
  }

  /**
   * Hands in the answers of a page.
   *
   * @param finish The attempt ends with it.
   * @param timeUp It ends because its time is over. The site's clock decides whether that is so.
   * @returns The state of the attempt from now on.
   */
  async processAttempt(
    quiz: AddonModQuizQuiz,
    attempt: AddonModQuizAttempt,
    answers: CoreQuestionAnswers,
    preflightData: AddonModQuizPreflightData,
    finish: boolean,
    timeUp: boolean,
    offline: boolean,
    siteId?: string,
  ): Promise<string> {
    if (offline) {
      await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, answers, { finish, timeUp }, siteId);
      return attempt.state;
    }
    const site = await CoreSites.instance.getSite(siteId);
    if (finish || timeUp) {
      // Now: the app may end before the answer is here, and must not offer to go on with the attempt.
      site.noteChange();
    }
    try {
      const { state } = await site.write<{ state: string }>('mod_quiz_process_attempt', {
        attemptid: attempt.id,
        data: pairs(CoreQuestion.instance.getAnswersForSite(answers)),
        finishattempt: finish ? 1 : 0,
        timeup: timeUp ? 1 : 0,
        preflightdata: pairs(preflightData),
      });
      if (state === AddonModQuizProvider.ATTEMPT_FINISHED) {
        const ended = JSON.stringify({ id: attempt.id, state, timefinish: siteNow() });
        await ignoreErrors(site.setLocalSiteConfig(endedName(quiz.id), ended));
      }
      return state;
    } catch (error) {
      if (!isWebServiceError(error)) {
        await ignoreErrors(AddonModQuizOffline.instance.saveSentAnswers(attempt.id, answers, siteId));
      }
      throw error;
    }
  }

  // Texts and rules

  /** By the site's clock; nothing when an attempt can be handed in at any time. */
  getAttemptDueTime(quiz: AddonModQuizQuiz, { state, timestart }: AddonModQuizAttempt): number | undefined {
    const due = Math.min(
      quiz.timelimit ? timestart + quiz.timelimit : Infinity,
      quiz.timeclose ? quiz.timeclose : Infinity,
    );
    const grace = state === AddonModQuizProvider.ATTEMPT_OVERDUE ? (quiz.graceperiod ?? 0) : 0;
    return Number.isFinite(due) ? due + grace : undefined;
  }

  /** The end comes before the next automatic saving would, and hands everything in. */
  isAttemptTimeNearlyOver(quiz: AddonModQuizQuiz, attempt: AddonModQuizAttempt): boolean {
    const due = this.getAttemptDueTime(quiz, attempt);
    return due !== undefined && due - siteNow() < (quiz.autosaveperiod ?? 0);
  }

  getAttemptReadableStateName(state: string): string {
    const key = `addon.mod_quiz.state${state}`;
    const name: string = Translate.instance.instant(key);
    return name === key ? state : name;
  }

  quizHasGrades({ grade = 0, sumgrades }: AddonModQuizQuiz): boolean {
    return grade >= 0.000005 && (sumgrades ?? 0) >= 0.000005;
  }

  /** A grade as text. A missing one isn't there yet. */
  formatGrade(grade: number | string | null | undefined, decimals = 2): string {
    if (grade === null || grade === undefined || grade === '') {
      return Translate.instance.instant('addon.mod_quiz.notyetgraded');
    }
    return CoreUtils.instance.formatFloat(CoreTextUtils.instance.roundToDecimals(Number(grade), decimals));
  }

  /** Marks, as points of the gradebook. */
  rescaleGrade(marks: number | null | undefined, { grade = 0, sumgrades }: AddonModQuizQuiz): number | undefined {
    return typeof marks === 'number' && sumgrades ? (marks * grade) / sumgrades : undefined;
  }

  private async read<Answer>(
    method: string,
    data: Record<string, unknown>,
    key: string,
    { cmId, readingStrategy, siteId }: AddonModQuizReadOptions,
  ): Promise<Answer> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.read<Answer>(method, data, {
      cacheKey: PREFIX + key,
      // The password is no part of it, and a page read later is newer.
      getCacheUsingCacheKey: true,
      getEmergencyCacheUsingCacheKey: true,
      uniqueCacheKey: true,
      secretArguments: ['preflightdata'],
      ...(cmId && { component: AddonModQuizProvider.COMPONENT, componentId: cmId }),
      ...getReadingStrategyPreSets(readingStrategy),
    });
  }
}

export class AddonModQuiz extends makeSingleton(AddonModQuizProvider) {}

/** For what keeps somebody out: that ends at its time, however fresh a stored answer is. */
const byTheClock = (options: AddonModQuizReadOptions): AddonModQuizReadOptions => ({
  ...options,
  readingStrategy: options.readingStrategy ?? ReadingStrategy.PreferNetwork,
});

function pairs(record: Readonly<Record<string, string>>): NamedValue[] {
  return Object.entries(record).map(([name, value]) => ({ name, value }));
}

function byName(options: readonly NamedValue[]): Record<string, number> {
  return Object.fromEntries(options.map(({ name, value }) => [name, Number(value)]));
}
