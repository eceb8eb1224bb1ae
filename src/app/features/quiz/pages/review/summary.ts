/*
 * Turns the raw review into the texts above its questions. An attempt that isn't finished gets
 * only its state: time, grade and additional data are left out. For a finished one the time comes
 * first, then the grade, if the review options show marks and the quiz has grades. The attempt is
 * copied before texts are added, so the review that was passed in stays as it was.
 */
import { CoreDomUtils, CoreTextUtils, CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonModQuiz, AddonModQuizProvider } from '../../services/quiz';
import type {
  AddonModQuizAttempt,
  AddonModQuizQuiz,
  AddonModQuizReview,
  AddonModQuizReviewOptions,
} from '../../services/quiz-records';

/** Up to a minute, it is the way of the answers that took longer than the time limit. */
const TOLERANCE = 60;

export interface AddonModQuizReviewedAttempt extends AddonModQuizAttempt {
  readableState: string;
  showCompleted: boolean;
  timeTaken?: string;
  overTime?: string;
  readableMark?: string;
  readableGrade?: string;
}

/** What stands above the questions of a review. */
export function summarizeReview(
  quiz: AddonModQuizQuiz,
  review: AddonModQuizReview,
  { someoptions }: AddonModQuizReviewOptions,
): { attempt: AddonModQuizReviewedAttempt; additionalData: AddonModQuizReview['additionaldata'] } {
  const showCompleted = review.attempt.state === AddonModQuizProvider.ATTEMPT_FINISHED;
  const attempt: AddonModQuizReviewedAttempt = {
    ...review.attempt,
    readableState: AddonModQuiz.instance.getAttemptReadableStateName(review.attempt.state),
    showCompleted,
  };
  if (!showCompleted) {
    return { attempt, additionalData: [] };
  }

  // In seconds. When start and end are the same, neither of the two times is set.
  const taken = attempt.timefinish - attempt.timestart;
  if (taken) {
    attempt.timeTaken = CoreTimeUtils.instance.formatTime(taken).trim();
    // The tolerance only decides whether to speak of overtime; the amount counts from the limit
    // itself. With a limit of 600, 660 seconds say nothing, and 661 are reported as 61 over.
    if (quiz.timelimit && taken > quiz.timelimit + TOLERANCE) {
      attempt.overTime = CoreTimeUtils.instance.formatTime(taken - quiz.timelimit).trim();
    }
  }
  if (
    (someoptions['marks'] ?? 0) >= AddonModQuizProvider.QUESTION_OPTIONS_MARK_AND_MAX &&
    AddonModQuiz.instance.quizHasGrades(quiz)
  ) {
    Object.assign(attempt, describeGrade(quiz, review));
  }
  // Help that only works on the site's own pages.
  const additionalData = review.additionaldata.map((row) => ({
    ...row,
    content: CoreDomUtils.instance.removeElementFromHtml(row.content, '.helptooltip'),
  }));
  return { attempt, additionalData };
}

/**
 * A quiz marked out of 4 and graded out of 10 gives, for 3 marks and grade 7.5, the mark 3/4 and
 * "7.5 out of 10 (75%)". The mark is left out when both maxima are equal, the percentage when the
 * grade is out of 100.
 */
function describeGrade(
  quiz: AddonModQuizQuiz,
  { grade, attempt }: AddonModQuizReview,
): Pick<AddonModQuizReviewedAttempt, 'readableMark' | 'readableGrade'> {
  const format = (value: number | string | null | undefined): string =>
    AddonModQuiz.instance.formatGrade(value, quiz.decimalpoints);
  // A grade of 0 is a real grade and goes on below; only a missing one ends here.
  if (grade === null || grade === undefined || grade === '') {
    return { readableGrade: format(grade) };
  }
  const values = { grade: format(grade), maxgrade: format(quiz.grade) };
  const marks = { grade: format(attempt.sumgrades), maxgrade: format(quiz.sumgrades) };
  // Without marks there is nothing to take a part of: `quizHasGrades` has seen to that.
  const percent = CoreTextUtils.instance.roundToDecimals((100 * (attempt.sumgrades ?? 0)) / quiz.sumgrades!, 0);
  return {
    readableMark:
      quiz.grade === quiz.sumgrades
        ? undefined
        : Translate.instance.instant('addon.mod_quiz.outofshort', { $a: marks }),
    readableGrade:
      quiz.grade === 100
        ? Translate.instance.instant('addon.mod_quiz.outof', { $a: values })
        : Translate.instance.instant('addon.mod_quiz.outofpercent', { $a: { ...values, percent } }),
  };
}
