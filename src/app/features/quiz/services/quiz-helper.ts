import { Injectable } from '@angular/core';
import { CoreCanceledError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import { learnSiteClock } from '@/services/site-clock';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { errorCodeOf, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreDomUtils, CoreSites, CoreTimeUtils } from '@/singletons/companions';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModQuizAccessRules } from './access-rule-delegate';
import { forgetPreflightData, getKnownPreflightData, rememberPreflightData } from './preflight-memory';
import { AddonModQuiz, AddonModQuizProvider } from './quiz';
import type {
  AddonModQuizAccessInformation,
  AddonModQuizAttempt,
  AddonModQuizPreflightData,
  AddonModQuizQuiz,
  AddonModQuizReviewOptions,
  AddonModQuizShownAttempt,
} from './quiz-records';

const GRADE_METHODS = ['gradehighest', 'gradeaverage', 'attemptfirst', 'attemptlast'];

/** Routines over quizzes and attempts that several screens share. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizHelperProvider {
  /**
   * Begins an attempt, or goes on with one, when the rules of the quiz allow it. Asks the user for what they need.
   *
   * @param attempt The one to go on with; absent for a new one.
   * @param preflightData What is known already. What the user says is added to it.
   * @param titleKey Of the form in which the user is asked.
   */
  async getAndCheckPreflightData(
    quiz: AddonModQuizQuiz,
    { activerulenames }: AddonModQuizAccessInformation,
    preflightData: AddonModQuizPreflightData,
    attempt: AddonModQuizAttempt | undefined,
    offline: boolean,
    prefetch: boolean,
    titleKey: string,
  ): Promise<AddonModQuizAttempt> {
    if (!attempt && !CoreApp.instance.isOnline()) {
      // Nobody should get ready for nothing.
      throw translatedError('core.networkerrormsg');
    }
    const rules = AddonModQuizAccessRules.instance;
    const situation = { quiz, attempt, offline, prefetch };
    const siteId = CoreSites.instance.getCurrentSiteId();
    const fixed = await rules.getFixedPreflightData(activerulenames);
    Object.assign(preflightData, getKnownPreflightData(quiz.id, siteId), fixed);
    for (;;) {
      const toAsk = await rules.getRulesToAsk(activerulenames, situation, preflightData);
      Object.assign(preflightData, toAsk.length ? await this.askUser(quiz, toAsk, titleKey) : {});
      try {
        const checked = await this.startOrCheck(quiz, attempt, preflightData, offline);
        rememberPreflightData(quiz.id, siteId, preflightData);
        return checked;
      } catch (error) {
        const said = Object.keys(preflightData).filter((name) => !Object.hasOwn(fixed, name));
        if (!(toAsk.length || said.length) || !isWebServiceError(error)) {
          throw error;
        }
        // A wrong password, or a tap that came before the rule of a plugin was there. The user can also close the form.
        forgetPreflightData(quiz.id, siteId);
        said.forEach((name) => delete preflightData[name]);
        const alert = await CoreDomUtils.instance.showErrorModalDefault(error, 'core.error', true);
        await alert?.onDidDismiss();
      }
    }
  }

  private async askUser(quiz: AddonModQuizQuiz, rules: string[], title: string): Promise<AddonModQuizPreflightData> {
    const { AddonModQuizPreflightModalPage } = await import('../components/preflight/preflight');
    const label: string = Translate.instance.instant(title);
    const said = await openModal<AddonModQuizPreflightData>(
      AddonModQuizPreflightModalPage,
      { title, quiz, rules },
      label,
    );
    if (!said) {
      throw new CoreCanceledError();
    }
    return said;
  }

  private async startOrCheck(
    quiz: AddonModQuizQuiz,
    attempt: AddonModQuizAttempt | undefined,
    preflightData: AddonModQuizPreflightData,
    offline: boolean,
  ): Promise<AddonModQuizAttempt> {
    if (!attempt) {
      return this.start(quiz, preflightData);
    }
    if (offline || !Object.keys(preflightData).length) {
      return attempt;
    }
    const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.OnlyNetwork };
    if (attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE) {
      await AddonModQuiz.instance.getAttemptSummary(attempt.id, preflightData, options);
      return attempt;
    }
    const data = await AddonModQuiz.instance.getAttemptData(attempt.id, attempt.currentpage, preflightData, options);
    // The device may have gone further than the site knows.
    return { ...attempt, ...data.attempt, currentpage: attempt.currentpage };
  }

  private async start(quiz: AddonModQuizQuiz, preflightData: AddonModQuizPreflightData): Promise<AddonModQuizAttempt> {
    const asked = CoreTimeUtils.instance.timestamp();
    try {
      const started = await AddonModQuiz.instance.startAttempt(quiz.id, preflightData);
      await learnSiteClock(started.timestart, asked, CoreTimeUtils.instance.timestamp());
      // Without a network the quiz must not say that none has begun.
      void ignoreErrors(AddonModQuiz.instance.getUserAttempts(quiz.id, { cmId: quiz.coursemodule }));
      return started;
    } catch (error) {
      // It has begun before, but the site's answer got lost, or it was on another device.
      const options = { cmId: quiz.coursemodule, readingStrategy: ReadingStrategy.OnlyNetwork };
      const open =
        errorCodeOf(error) === 'attemptstillinprogress' &&
        (await AddonModQuiz.instance.getUserAttempts(quiz.id, options)).find((attempt) => !this.isClosed(attempt));
      if (!open) {
        throw error;
      }
      return this.startOrCheck(quiz, open, preflightData, false);
    }
  }

  /** Nothing can be answered in it any more. */
  isClosed({ state }: AddonModQuizAttempt): boolean {
    return state === AddonModQuizProvider.ATTEMPT_FINISHED || state === AddonModQuizProvider.ATTEMPT_ABANDONED;
  }

  /** Adds what screens show of a quiz. */
  getShownQuiz(
    quiz: AddonModQuizQuiz,
    { canreviewmyattempts, canpreview }: AddonModQuizAccessInformation,
    { someoptions, alloptions }: AddonModQuizReviewOptions,
  ): AddonModQuizQuiz {
    const quizzes = AddonModQuiz.instance;
    const showGradeColumn =
      (someoptions['marks'] ?? 0) >= AddonModQuizProvider.QUESTION_OPTIONS_MARK_AND_MAX && quizzes.quizHasGrades(quiz);
    const method = GRADE_METHODS[(quiz.grademethod ?? 0) - 1];
    return {
      ...this.getPlayedQuiz(quiz),
      gradeMethodReadable: method && (Translate.instance.instant(`addon.mod_quiz.${method}`) as string),
      sumGradesFormatted: quizzes.formatGrade(quiz.sumgrades ?? 0, quiz.decimalpoints),
      gradeFormatted: quizzes.formatGrade(quiz.grade ?? 0, quiz.decimalpoints),
      showAttemptColumn: quiz.attempts !== 1,
      showGradeColumn,
      showMarkColumn: showGradeColumn && quiz.grade !== quiz.sumgrades,
      showFeedbackColumn: !!quiz.hasfeedback && !!alloptions['overallfeedback'],
      // Previews are there to be looked at, but don't count as attempts of one's own.
      showReviewColumn: canreviewmyattempts || canpreview,
    };
  }

  /** Adds what is needed to play it. */
  getPlayedQuiz(quiz: AddonModQuizQuiz): AddonModQuizQuiz {
    return {
      ...quiz,
      isSequential: quiz.navmethod === 'sequential',
      readableTimeLimit: quiz.timelimit ? CoreTimeUtils.instance.formatTime(quiz.timelimit).trim() : undefined,
    };
  }

  /** Adds what lists show of an attempt. */
  getShownAttempt(
    quiz: AddonModQuizQuiz,
    attempt: AddonModQuizAttempt,
    bestGrade?: number,
    isOnlyOne = true,
  ): AddonModQuizShownAttempt {
    const quizzes = AddonModQuiz.instance;
    const finished = attempt.state === AddonModQuizProvider.ATTEMPT_FINISHED;
    const grade = quizzes.rescaleGrade(attempt.sumgrades, quiz);
    const isBest = grade !== undefined && bestGrade !== undefined && Math.abs(grade - bestGrade) < 0.000005;
    return {
      ...attempt,
      finished,
      readableState: this.getReadableState(quiz, attempt),
      readableMark: finished && quiz.showMarkColumn ? quizzes.formatGrade(attempt.sumgrades, quiz.decimalpoints) : '',
      readableGrade: finished && quiz.showGradeColumn ? quizzes.formatGrade(grade, quiz.decimalpoints) : '',
      highlightGrade:
        !!quiz.showGradeColumn &&
        quiz.grademethod === AddonModQuizProvider.GRADE_HIGHEST &&
        !isOnlyOne &&
        !attempt.preview &&
        finished &&
        isBest,
    };
  }

  /** Sentences. */
  private getReadableState(quiz: AddonModQuizQuiz, attempt: AddonModQuizAttempt): string[] {
    if (attempt.finishedOffline) {
      return [Translate.instance.instant('addon.mod_quiz.finishnotsynced')];
    }
    const name = AddonModQuiz.instance.getAttemptReadableStateName(attempt.state);
    if (attempt.state === AddonModQuizProvider.ATTEMPT_FINISHED) {
      return [name, detail('statefinisheddetails', attempt.timefinish)];
    }
    const due = AddonModQuiz.instance.getAttemptDueTime(quiz, attempt);
    if (attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE && due) {
      return [name, detail('stateoverduedetails', due)];
    }
    return attempt.state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && due
      ? [name, detail('mustbesubmittedby', due)]
      : [name];
  }

  /** For the summary of an attempt: until when it must be handed in; empty when any time will do. */
  getDueDateWarning(quiz: AddonModQuizQuiz, attempt: AddonModQuizAttempt): string {
    const due = AddonModQuiz.instance.getAttemptDueTime(quiz, attempt);
    if (!due) {
      return '';
    }
    const isOverdue = attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE;
    return detail(isOverdue ? 'overduemustbesubmittedby' : 'mustbesubmittedby', due);
  }
}

export class AddonModQuizHelper extends makeSingleton(AddonModQuizHelperProvider) {}

function detail(key: string, time: number): string {
  const date = CoreTimeUtils.instance.userDate(time * 1000, 'core.strftimedatetime');
  return Translate.instance.instant(`addon.mod_quiz.${key}`, { $a: date });
}
