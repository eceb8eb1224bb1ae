import { signal } from '@angular/core';
import type { CoreQuestionAnswers } from '@/features/question';
import { CoreApp, CoreDomUtils, CoreUtils } from '@/singletons/companions';
import { AddonModQuiz } from './quiz';
import { AddonModQuizOffline } from './quiz-offline';
import type { AddonModQuizAttempt, AddonModQuizPreflightData, AddonModQuizQuiz } from './quiz-records';
import { AddonModQuizSync } from './quiz-sync';

/** Where the answers of a player go: to the site, or, in quizzes that allow it, to the device while there is no network. */
export class AddonModQuizAnswerSending {
  /** Whether the attempt is played without the site at the moment. */
  readonly offline = signal(false);

  /**
   * Hands in a page.
   *
   * @returns The state of the attempt from now on.
   */
  async send(
    quiz: AddonModQuizQuiz,
    attempt: AddonModQuizAttempt,
    answers: CoreQuestionAnswers,
    preflightData: AddonModQuizPreflightData,
    finish: boolean,
    timeUp: boolean,
  ): Promise<string> {
    await this.goOnlineIfPossible(quiz, attempt, preflightData);
    return this.orOffline(quiz, (offline) =>
      AddonModQuiz.instance.processAttempt(quiz, attempt, answers, preflightData, finish, timeUp, offline),
    );
  }

  /** Does something with the site, or again without it, once it can't be reached and the quiz allows that. */
  async orOffline<T>(quiz: AddonModQuizQuiz, work: (offline: boolean) => Promise<T>): Promise<T> {
    if (!this.offline()) {
      try {
        return await work(false);
      } catch (error) {
        if (!quiz.allowofflineattempts || CoreUtils.instance.isWebServiceError(error)) {
          throw error;
        }
        this.offline.set(true);
      }
    }
    return work(true);
  }

  /**
   * Sends what the device has kept of the attempt.
   *
   * @returns The attempt as it is after that, and what the user should know: the site couldn't take something.
   */
  async sendKept(
    quiz: AddonModQuizQuiz,
    attempt: AddonModQuizAttempt,
    preflightData: AddonModQuizPreflightData,
  ): Promise<{ attempt: AddonModQuizAttempt; warning?: string }> {
    const waiting = await AddonModQuizOffline.instance.getAttempt(attempt.id);
    if (!waiting) {
      return { attempt };
    }
    const { state, warnings } = await AddonModQuizSync.instance.sendAttempt(quiz, waiting, preflightData);
    return { attempt: { ...attempt, state }, warning: warnings[0] };
  }

  private async goOnlineIfPossible(
    quiz: AddonModQuizQuiz,
    attempt: AddonModQuizAttempt,
    preflightData: AddonModQuizPreflightData,
  ): Promise<void> {
    if (!this.offline() || !CoreApp.instance.isOnline()) {
      return;
    }
    try {
      const { warning } = await this.sendKept(quiz, attempt, preflightData);
      this.offline.set(false);
      if (warning) {
        void CoreDomUtils.instance.showErrorModal(warning);
      }
    } catch {
      // It goes on without the site. What is kept is sent later.
    }
  }
}
