import { Injectable } from '@angular/core';
import { Md5 } from 'ts-md5';
import { translatedError } from '@/classes/translated-error';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreQuestion, CoreQuestionAnswers, CoreQuestionRecord, CoreQuestionRefusal } from '@/features/question';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreFeatureSync, CoreSyncResult } from '@/services/sync/feature-sync';
import { CoreOutbox } from '@/services/sync/outbox';
import { getReasonOfRefusal } from '@/services/sync/outbox-sync';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreSync } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModQuizAccessRules } from './access-rule-delegate';
import { UNKNOWN_CHECK, isAnswered } from './attempt-questions';
import { findMissing, keepNotTaken, keepRefusedFiles, wordsIn } from './not-taken';
import { getKnownPreflightData } from './preflight-memory';
import { AddonModQuiz, AddonModQuizProvider } from './quiz';
import { AddonModQuizOffline, AddonModQuizOfflineAttempt } from './quiz-offline';
import type { AddonModQuizAttempt, AddonModQuizPreflightData, AddonModQuizQuiz } from './quiz-records';

const FINISHED_STATES = [AddonModQuizProvider.ATTEMPT_FINISHED, AddonModQuizProvider.ATTEMPT_ABANDONED];

/** What was written in quizzes that the site doesn't let the user into any more. It is only shown from here. */
const SHUT_OUT = new CoreOutbox<object>('AddonModQuiz');
/** Under which a site keeps a digest of what the user could read. */
const shownName = (quizId: number): string => `AddonModQuizShutOut#${quizId}`;

/** Brings answers of the device to the site. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizSyncProvider extends CoreFeatureSync {
  /** Something was sent that nobody asked for. Payload: `quizId` and the result. */
  static readonly AUTO_SYNCED = 'addon_mod_quiz_auto_synced';

  constructor() {
    super(AddonModQuizProvider.COMPONENT, AddonModQuizSyncProvider.AUTO_SYNCED);
  }

  protected override async getWaitingItems(siteId: string): Promise<number[]> {
    const attempts = await AddonModQuizOffline.instance.getAttempts(undefined, siteId);
    return [...new Set(attempts.map(({ quizid }) => quizid))];
  }

  protected override async synchronise(item: string, siteId: string): Promise<CoreSyncResult> {
    const quizId = Number(item);
    const result: CoreSyncResult = { updated: false, warnings: [] };
    const attempts = await AddonModQuizOffline.instance.getAttempts(quizId, siteId);
    try {
      for (const waiting of attempts) {
        const quiz = await AddonModQuiz.instance.getQuizById(waiting.courseid, quizId, { siteId });
        const { warnings } = await this.sendAttempt(quiz, waiting, undefined, siteId);
        result.updated = true;
        result.warnings.push(...warnings);
      }
    } catch (error) {
      const refusal = await this.getRefusal(quizId, siteId);
      if (refusal === undefined) {
        throw error;
      }
      if (await this.shutOut(quizId, attempts, refusal, siteId)) {
        result.warnings.push(refusal);
      }
      return result;
    }
    const shutOut = await SHUT_OUT.get(quizId, quizId, siteId);
    if (shutOut) {
      await SHUT_OUT.remove(shutOut, siteId);
      await (await CoreSites.instance.getSite(siteId)).setLocalSiteConfig(shownName(quizId), '');
    }
    return result;
  }

  /**
   * The answers wait on, in case the site lets the user in again. Until then their words can be read in the course.
   *
   * @returns Whether this is news.
   */
  private async shutOut(
    quizId: number,
    attempts: readonly AddonModQuizOfflineAttempt[],
    refusal: string,
    siteId: string,
  ): Promise<boolean> {
    const site = await CoreSites.instance.getSite(siteId);
    const answers = await Promise.all(attempts.map(({ id }) => AddonModQuizOffline.instance.getAnswers(id, siteId)));
    // Whoever writes more has not read and discarded that.
    const shown = Md5.hashStr(JSON.stringify([refusal, attempts.map(({ id }) => id), answers]));
    if ((await site.getLocalSiteConfig(shownName(quizId), '')) === shown) {
      if (!(await SHUT_OUT.get(quizId, quizId, siteId))) {
        // The user has read and discarded them.
        await Promise.all(attempts.map(({ id }) => AddonModQuizOffline.instance.removeAttempt(id, siteId)));
      }
      return false;
    }
    const place = await ignoreErrors(CoreCourse.instance.getModulePlaceByInstance('quiz', quizId, siteId));
    const about = { courseId: attempts[0].courseid, cmId: place?.cmId, written: answers.flatMap(wordsIn) };
    await SHUT_OUT.put({ item: quizId, key: quizId, data: {}, about }, siteId);
    await SHUT_OUT.markRefused((await SHUT_OUT.get(quizId, quizId, siteId))!, refusal, siteId);
    await site.setLocalSiteConfig(shownName(quizId), shown);
    return true;
  }

  /** Why the site doesn't let the user into the quiz any more. */
  private async getRefusal(quizId: number, siteId: string): Promise<string | undefined> {
    try {
      await AddonModQuiz.instance.getUserAttempts(quizId, { readingStrategy: ReadingStrategy.OnlyNetwork, siteId });
      return undefined;
    } catch (error) {
      return isWebServiceError(error) ? getReasonOfRefusal(error) : undefined;
    }
  }

  /** What the device has of a quiz is what the site has, without anything to send. */
  async markAsSynchronised(quizId: number): Promise<void> {
    await CoreSync.instance.insertOrUpdateSyncRecord(this.component, quizId, { time: Date.now() });
  }

  protected override getEventData(item: string): object {
    return { quizId: Number(item) };
  }

  /**
   * Sends what the device has of one attempt. Fails when that can't be done now: then everything stays as it is.
   *
   * @param givenPreflightData Absent when nobody is there who could be asked for it.
   * @returns The state of the attempt on the site, and, for the user, what became of answers that it can't take any more.
   */
  async sendAttempt(
    quiz: AddonModQuizQuiz,
    waiting: AddonModQuizOfflineAttempt,
    givenPreflightData?: AddonModQuizPreflightData,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<{ state: string; warnings: string[] }> {
    const warnings: string[] = [];
    let state: string = AddonModQuizProvider.ATTEMPT_FINISHED;
    const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    const attempt = (await AddonModQuiz.instance.getUserAttempts(quiz.id, options)).find(({ id }) => id === waiting.id);
    if (!attempt || FINISHED_STATES.includes(attempt.state)) {
      if (await this.holdsAnswers(waiting, siteId)) {
        warnings.push(Translate.instance.instant('addon.mod_quiz.warningattemptfinished'));
      }
      await this.keepLeftOver(quiz, waiting, siteId);
    } else {
      const preflightData = givenPreflightData ?? (await this.getPreflightData(quiz, siteId));
      const isLate =
        attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE && (await this.holdsAnswers(waiting, siteId));
      if (isLate) {
        warnings.push(Translate.instance.instant('addon.mod_quiz.warninganswerstoolate'));
      }
      const { answers, refusals, lost } = await this.getUsableAnswers(attempt, waiting, preflightData, siteId);
      const discarded = Object.keys(lost).length > 0;
      // Whose answers were lost wants to look at them again before the end.
      const finish = waiting.finished === 1 && !discarded;
      if (discarded) {
        const text = waiting.finished ? 'warningdatadiscardedfromfinished' : 'warningdatadiscarded';
        warnings.push(Translate.instance.instant(`addon.mod_quiz.${text}`));
      }
      if (waiting.finished) {
        await AddonModQuizOffline.instance.markAsMaybeSent(waiting.id, siteId);
      }
      const timeUp = waiting.finished === 2;
      state = await AddonModQuiz.instance.processAttempt(
        quiz,
        attempt,
        answers,
        preflightData,
        finish,
        timeUp,
        false,
        siteId,
      );
      if (isLate) {
        await this.keepLeftOver(quiz, waiting, siteId);
      }
      const left = { written: wordsIn(lost), files: await AddonModQuizOffline.instance.getFiles(lost, siteId) };
      await keepNotTaken(quiz, Translate.instance.instant('addon.mod_quiz.warningdatadiscarded'), left, siteId);
      const refused = await keepRefusedFiles(quiz, refusals, siteId);
      warnings.push(...(refused ? [refused] : []));
    }
    await AddonModQuizOffline.instance.removeAttempt(waiting.id, siteId);
    // It may also have gone on elsewhere.
    (await CoreSites.instance.getSite(siteId)).noteChange();
    if (waiting.finished) {
      await ignoreErrors(CoreCourse.instance.moduleMayBeDone(quiz.course, quiz.coursemodule, siteId));
    }
    return { state, warnings };
  }

  /** The site takes no answers to an attempt any more: what it lacks of them can be read and copied here. */
  private async keepLeftOver(
    quiz: AddonModQuizQuiz,
    { id, maybesent }: AddonModQuizOfflineAttempt,
    siteId: string,
  ): Promise<void> {
    const answers = await AddonModQuizOffline.instance.getAnswers(id, siteId);
    const files = await AddonModQuizOffline.instance.getFiles(answers, siteId);
    const missing = await findMissing(quiz, id, answers, files, siteId);
    const reason = maybesent ? 'maybetaken' : 'nottaken';
    await keepNotTaken(quiz, Translate.instance.instant(`addon.mod_quiz.${reason}`), missing, siteId);
  }

  /** The answers that still belong to the state of their questions on the site. */
  private async getUsableAnswers(
    attempt: AddonModQuizAttempt,
    waiting: AddonModQuizOfflineAttempt,
    preflightData: AddonModQuizPreflightData,
    siteId: string,
  ): Promise<{ answers: CoreQuestionAnswers; refusals: CoreQuestionRefusal[]; lost: CoreQuestionAnswers }> {
    if (attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE) {
      return { answers: {}, refusals: [], lost: {} };
    }
    const { answers: kept, refusals } = await AddonModQuizOffline.instance.getAnswersToSend(waiting.id, siteId);
    if (!Object.keys(kept).length) {
      return { answers: {}, refusals, lost: {} };
    }
    const questions = await AddonModQuiz.instance.getAttemptSummary(attempt.id, preflightData, {
      readingStrategy: ReadingStrategy.OnlyNetwork,
      siteId,
    });
    const sent = await AddonModQuizOffline.instance.getSentAnswers(waiting.id, siteId);
    const answers: CoreQuestionAnswers = {};
    const lost: CoreQuestionAnswers = {};
    for (const question of questions) {
      const prefix = `q${attempt.uniqueid}:${question.slot}_`;
      let own = Object.fromEntries(Object.entries(kept).filter(([name]) => name.startsWith(prefix)));
      const checkName = `${prefix}:sequencecheck`;
      const check = String(question.sequencecheck);
      if (!Object.keys(own).length) {
        continue;
      }
      let fits = [UNKNOWN_CHECK, check].includes(own[checkName]);
      if (!fits) {
        const saved = await this.readSavedAnswers(question, attempt, preflightData, siteId);
        // What the site has came from here, though it never said so: what was changed since is newer.
        fits = !holds({}, saved) && holds(sent, saved);
        // An answer may have arrived although the site's reply didn't: then nothing is lost.
        Object.assign(lost, !fits && !holds(saved, own) && own);
      }
      if (fits && Object.keys(own).some((name) => /:itemid$|_attachments$/.test(name))) {
        const saved = await this.readSavedAnswers(question, attempt, preflightData, siteId);
        own = CoreQuestion.instance.getAnswersForSite(own, saved);
      }
      if (fits) {
        Object.assign(answers, own, { [checkName]: check });
      }
    }
    return { answers, refusals, lost };
  }

  /** Empty when the site doesn't show them any more. */
  private async readSavedAnswers(
    { slot, page }: CoreQuestionRecord,
    attempt: AddonModQuizAttempt,
    preflightData: AddonModQuizPreflightData,
    siteId: string,
  ): Promise<CoreQuestionAnswers> {
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    const reading = AddonModQuiz.instance.getAttemptData(attempt.id, page, preflightData, options);
    const data = await reading.catch((error: unknown) => {
      // A lost connection is no reason to give up an answer.
      if (!isWebServiceError(error)) {
        throw error;
      }
      return undefined;
    });
    const question = data?.questions.find((one) => one.slot === slot);
    return question ? CoreQuestion.instance.getSavedAnswers(question) : {};
  }

  /** Whether the device has answers that the site can't have. */
  private async holdsAnswers({ id, maybesent }: AddonModQuizOfflineAttempt, siteId: string): Promise<boolean> {
    return !maybesent && Object.keys(await AddonModQuizOffline.instance.getAnswers(id, siteId)).length > 0;
  }

  private async getPreflightData(quiz: AddonModQuizQuiz, siteId: string): Promise<AddonModQuizPreflightData> {
    const options = { cmId: quiz.coursemodule, siteId };
    const { activerulenames } = await AddonModQuiz.instance.getQuizAccessInformation(quiz.id, options);
    const known = {
      ...(await AddonModQuizAccessRules.instance.getFixedPreflightData(activerulenames)),
      ...getKnownPreflightData(quiz.id, siteId),
    };
    const situation = { quiz, offline: false, prefetch: true, attempt: {} as AddonModQuizAttempt };
    if ((await AddonModQuizAccessRules.instance.getRulesToAsk(activerulenames, situation, known)).length) {
      throw translatedError('addon.mod_quiz.opentosend');
    }
    return known;
  }
}

export class AddonModQuizSync extends makeSingleton(AddonModQuizSyncProvider) {}

/** Whether all that was answered in some fields stands in others too. */
function holds(answers: CoreQuestionAnswers, answered: CoreQuestionAnswers): boolean {
  return Object.entries(answered).every(([name, value]) => !isAnswered(name, value) || answers[name] === value);
}
