import { signal } from '@angular/core';
import { CoreSilentError } from '@/classes/errors';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { CoreQuestion, CoreQuestionAnswers, CoreQuestionRecord } from '@/features/question';
import { recallSiteClock } from '@/services/site-clock';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { errorCodeOf, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreDomUtils, CoreSites } from '@/singletons/companions';
import { answeredOnDevice } from '../../services/attempt-questions';
import { readSituation } from '../../services/attempt-situation';
import { AddonModQuiz, AddonModQuizProvider, AddonModQuizReadOptions } from '../../services/quiz';
import { AddonModQuizHelper } from '../../services/quiz-helper';
import { AddonModQuizOffline } from '../../services/quiz-offline';
import type {
  AddonModQuizAccessInformation,
  AddonModQuizAttempt,
  AddonModQuizAttemptPage,
  AddonModQuizPreflightData,
  AddonModQuizQuiz,
} from '../../services/quiz-records';
import { AddonModQuizSync } from '../../services/quiz-sync';

/**
 * An attempt that is being played: where its questions come from, and where the answers go. In quizzes that allow it,
 * that is the device for as long as the site can't be reached.
 */
export class AddonModQuizSession {
  readonly quiz = signal<AddonModQuizQuiz | undefined>(undefined);
  readonly attempt = signal<AddonModQuizAttempt | undefined>(undefined);
  /** Whether the attempt is played without the site at the moment. */
  readonly offline = signal(false);
  /** Filled by the access rules; the site wants it with every call. */
  readonly preflightData: AddonModQuizPreflightData = {};

  private accessInfo!: AddonModQuizAccessInformation;
  /** The one to go on with. Without it a new one begins. */
  private openAttempt?: AddonModQuizAttempt;

  /** The site was told that the user hands in the attempt, and gave no answer. */
  private endMayHaveArrived = false;

  /** Once an attempt has begun. */
  get played(): { quiz: AddonModQuizQuiz; attempt: AddonModQuizAttempt } {
    return { quiz: this.quiz()!, attempt: this.attempt()! };
  }

  /**
   * @param lastClosedId The newest attempt that was over when the user asked for the next one.
   * @returns Whether there is that next one to go on with, or to begin. Otherwise it is over, too.
   */
  async load(courseId: number, quizId: number, lastClosedId?: number): Promise<boolean> {
    await recallSiteClock();
    const { quiz, accessInfo, openAttempt, lastAttemptId } = await readSituation(courseId, quizId);
    this.accessInfo = accessInfo;
    this.openAttempt = openAttempt;
    this.quiz.set(quiz);
    return !!openAttempt || lastAttemptId === (lastClosedId ?? lastAttemptId);
  }

  /** Begins an attempt or goes on with the open one, and sends what the device has kept of it. */
  async begin(): Promise<AddonModQuizAttempt> {
    const quiz = this.quiz()!;
    const check = (offline: boolean): Promise<AddonModQuizAttempt> =>
      AddonModQuizHelper.instance.getAndCheckPreflightData(
        quiz,
        this.accessInfo,
        this.preflightData,
        this.openAttempt,
        offline,
        false,
        'addon.mod_quiz.startattempt',
      );
    this.offline.set(!!this.openAttempt && !!quiz.allowofflineattempts && !CoreApp.instance.isOnline());
    // Only the site can begin an attempt.
    const attempt = await (this.openAttempt ? this.orOffline(check) : check(false));
    // Its time runs: whatever fails from here on, the next try goes on with it.
    this.openAttempt = attempt;
    const sent = await this.orOffline(async (offline) => (offline ? undefined : this.sendKept(attempt)));
    if (sent?.warning) {
      const alert = await CoreDomUtils.instance.showErrorModal(sent.warning);
      await alert?.onDidDismiss();
    }
    return sent?.attempt ?? attempt;
  }

  /** When the attempt must be handed in, by the site's clock. */
  async readEndTime({ id }: AddonModQuizAttempt): Promise<number | undefined> {
    const quizId = this.quiz()!.id;
    const { endtime } = await this.read((options) =>
      AddonModQuiz.instance.getAttemptAccessInformation(quizId, id, options),
    );
    return endtime;
  }

  /**
   * Teachers can give more time, or less, while an attempt runs.
   *
   * @param known The end that the player counts down to.
   * @returns The new end, if it has changed. Without a time the attempt has no end any more, or is over.
   */
  async findNewEndTime(known?: number): Promise<{ endtime?: number } | undefined> {
    if (this.offline()) {
      return undefined;
    }
    const { quiz, attempt } = this.played;
    const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.OnlyNetwork };
    const info = await ignoreErrors(AddonModQuiz.instance.getAttemptAccessInformation(quiz.id, attempt.id, options));
    if (!info || info.endtime === known) {
      return undefined;
    }
    // Answers are saved by themselves until shortly before the end that follows from these.
    const changed = await ignoreErrors(AddonModQuiz.instance.getQuizById(quiz.course, quiz.id, options));
    if (changed) {
      const { timelimit, timeclose } = changed;
      this.quiz.update((played) => played && { ...played, timelimit, timeclose });
    }
    return info;
  }

  readPage(page: number): Promise<AddonModQuizAttemptPage> {
    const { id } = this.played.attempt;
    return this.read((options) => AddonModQuiz.instance.getAttemptData(id, page, this.preflightData, options));
  }

  /** All questions, and how far each is. */
  async readSummary(): Promise<CoreQuestionRecord[]> {
    const { id } = this.played.attempt;
    const all = await this.read((options) => AddonModQuiz.instance.getAttemptSummary(id, this.preflightData, options));
    const questions = CoreQuestion.instance.prepareQuestions(all);
    if (!this.offline()) {
      return questions;
    }
    const answers = await AddonModQuizOffline.instance.getAnswers(id);
    return answeredOnDevice(questions, answers, await AddonModQuizOffline.instance.getFieldsWithFiles(answers));
  }

  /** The questions of a page as the site has them at this moment. Fails when it can't be asked. */
  async readQuestionsOnSite(page = this.played.attempt.currentpage): Promise<CoreQuestionRecord[]> {
    const { quiz, attempt } = this.played;
    const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.OnlyNetwork };
    return (await AddonModQuiz.instance.getAttemptData(attempt.id, page, this.preflightData, options)).questions;
  }

  /** The site has taken a page: the copy for the time without a network must know what the site knows now. */
  refreshCopy(page: number): Promise<void> {
    return this.whileOnline(() => this.readQuestionsOnSite(page));
  }

  /** The network may go away: from now on all pages are on the device. */
  keepForOffline(): Promise<void> {
    return this.whileOnline(async ({ course, coursemodule }) => {
      const module = await CoreCourse.instance.getModule(coursemodule, course);
      await CoreCourseModulePrefetch.instance.downloadModule(module, course, true);
    });
  }

  /** For quizzes that go on without a network: prepares for it. Never fails. */
  private async whileOnline(prepare: (quiz: AddonModQuizQuiz) => Promise<unknown>): Promise<void> {
    const { quiz } = this.played;
    if (!quiz.allowofflineattempts || this.offline()) {
      return;
    }
    if (await promiseWorks(prepare(quiz))) {
      await ignoreErrors(AddonModQuizSync.instance.markAsSynchronised(quiz.id));
    }
  }

  /** The page on which the attempt goes on later. */
  viewPage(page: number): void {
    if (!this.offline()) {
      const { id } = this.played.attempt;
      void ignoreErrors(AddonModQuiz.instance.viewAttempt(id, page, this.preflightData));
    }
  }

  /**
   * Hands in a page.
   *
   * @returns The state of the attempt from now on.
   */
  async send(answers: CoreQuestionAnswers, finish: boolean, timeUp: boolean): Promise<string> {
    const { quiz, attempt } = this.played;
    const wasOffline = this.offline();
    const state = await this.orOffline((offline) =>
      AddonModQuiz.instance.processAttempt(quiz, attempt, answers, this.preflightData, finish, timeUp, offline),
    );
    if (!wasOffline && this.offline() && (finish || timeUp)) {
      // Perhaps only the answer was lost.
      await AddonModQuizOffline.instance.markAsMaybeSent(attempt.id, CoreSites.instance.getCurrentSiteId());
    }
    // Once the network is back, this page goes the way of those before it: with the files that were kept for it.
    return (wasOffline && (await this.goOnline())) || state;
  }

  /**
   * The user has handed in the attempt, and that failed: the site may have done it all the same.
   *
   * @returns The state of the attempt, if it is over by that.
   */
  async findEnd(error: unknown): Promise<string | undefined> {
    if (isWebServiceError(error)) {
      return isAlreadyClosed(error) && this.endMayHaveArrived ? AddonModQuizProvider.ATTEMPT_FINISHED : undefined;
    }
    this.endMayHaveArrived = true;
    const { quiz, attempt } = this.played;
    const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.OnlyNetwork };
    const attempts = await ignoreErrors(AddonModQuiz.instance.getUserAttempts(quiz.id, options));
    const onSite = attempts?.find(({ id }) => id === attempt.id);
    return onSite && AddonModQuizHelper.instance.isClosed(onSite) ? onSite.state : undefined;
  }

  /**
   * The attempt is over, and the site takes nothing of it any more: what was only on the device stays to be read.
   *
   * @returns What the user should know of that.
   */
  async giveUpKept(): Promise<string | undefined> {
    return (await this.sendKept(this.played.attempt)).warning;
  }

  /** The user has handed in the attempt, but must sign in once more: that is enough then. */
  async keepEnd(): Promise<void> {
    const { quiz, attempt } = this.played;
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, {}, { finish: true });
  }

  /** The site couldn't be told that the time is over. From now on the device has the answers, and sends them. */
  async keepForLater(answers: CoreQuestionAnswers, mayHaveArrived: boolean): Promise<void> {
    const { quiz, attempt } = this.played;
    await AddonModQuizOffline.instance.saveAttempt(quiz, attempt, answers, { timeUp: true });
    if (mayHaveArrived) {
      await AddonModQuizOffline.instance.markAsMaybeSent(attempt.id, CoreSites.instance.getCurrentSiteId());
    }
    this.offline.set(true);
  }

  /**
   * Sends what was answered without the site.
   *
   * @returns The state of the attempt; nothing when the site still can't be reached.
   */
  async goOnline(): Promise<string | undefined> {
    if (!CoreApp.instance.isOnline()) {
      return undefined;
    }
    try {
      const { attempt, warning } = await this.sendKept(this.played.attempt);
      this.offline.set(false);
      if (warning) {
        void CoreDomUtils.instance.showErrorModal(warning);
      }
      return attempt.state;
    } catch {
      // It goes on without the site. What is kept is sent later.
      return undefined;
    }
  }

  /** Does something with the site, or again without it, once it can't be reached and the quiz allows that. */
  async orOffline<T>(work: (offline: boolean) => Promise<T>): Promise<T> {
    if (!this.offline()) {
      try {
        return await work(false);
      } catch (error) {
        const isAnswer = error instanceof CoreSilentError || isWebServiceError(error);
        if (isAnswer || !this.quiz()?.allowofflineattempts) {
          throw error;
        }
        this.offline.set(true);
      }
    }
    return work(true);
  }

  private async sendKept(attempt: AddonModQuizAttempt): Promise<{ attempt: AddonModQuizAttempt; warning?: string }> {
    const waiting = await AddonModQuizOffline.instance.getAttempt(attempt.id);
    if (!waiting) {
      return { attempt };
    }
    const { state, warnings } = await AddonModQuizSync.instance.sendAttempt(this.quiz()!, waiting, this.preflightData);
    return { attempt: { ...attempt, state, finishedOffline: false }, warning: warnings[0] };
  }

  private read<T>(reader: (options: AddonModQuizReadOptions) => Promise<T>): Promise<T> {
    return this.orOffline((offline) =>
      reader({
        cmId: this.quiz()?.coursemodule,
        readingStrategy: offline ? ReadingStrategy.PreferCache : ReadingStrategy.OnlyNetwork,
      }),
    );
  }
}

/** The attempt was handed in somewhere else, or its time ran out there. */
export function isAlreadyClosed(error: unknown): boolean {
  return errorCodeOf(error) === 'attemptalreadyclosed';
}
