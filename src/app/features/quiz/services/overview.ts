/*
 * Gathers what the page of a quiz shows: its rules, attempts, grade, feedback, and what the main
 * button offers. `readOverview` first reads the records in one batch, then what the device has
 * kept and whether the app can play the quiz. From these it works out the grade text, while
 * `getNext` decides if and how the user may go on. Nothing is shared between calls; each result is
 * built anew.
 */
import { CoreGradesHelper } from '@/features/grades';
import { CoreQuestionBehaviourDelegate, CoreQuestionDelegate } from '@/features/question';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModQuizAccessRules } from './access-rule-delegate';
import { AddonModQuiz } from './quiz';
import { AddonModQuizHelper } from './quiz-helper';
import { AddonModQuizOffline } from './quiz-offline';
import type {
  AddonModQuizAccessInformation,
  AddonModQuizAttempt,
  AddonModQuizAttemptAccessInformation,
  AddonModQuizQuiz,
  AddonModQuizShownAttempt,
} from './quiz-records';
import { AddonModQuizSync } from './quiz-sync';

class QuestionTypes extends makeSingleton(CoreQuestionDelegate) {}
class Behaviours extends makeSingleton(CoreQuestionBehaviourDelegate) {}

/** What the attempts have brought so far. */
export interface AddonModQuizResult {
  /** Empty when the user may not see it. */
  gradeResult: string;
  /** A teacher has changed the grade in the gradebook. */
  gradeOverridden: boolean;
  /** HTML, like the other one. */
  gradebookFeedback: string;
  /**
   * Picked by the best attempt grade, so a grade changed in the gradebook doesn't alter it.
   */
  overallFeedback: string;
}

/** What keeps the app from playing a quiz. */
interface Support {
  /** Something can be answered here. */
  hasSupportedQuestions: boolean;
  /**
   * May hold types even when the quiz can be played, as long as something else can be answered.
   */
  unsupportedQuestions: string[];
  /**
   * A single name in here is enough to withhold the button.
   */
  unsupportedRules: string[];
  /** Absent when the user may not know how the quiz asks. */
  behaviourSupported?: boolean;
}

interface Next {
  /** The key of what the main button says; empty when no attempt can be made here. */
  buttonText: string;
  /** The newest attempt that is over; 0 when there is none. */
  lastClosedId: number;
  /** Why the rules allow no further attempt. */
  preventMessages: string[];
}

/** What a user finds when they open a quiz. */
export interface AddonModQuizOverview extends AddonModQuizResult, Support, Next {
  quiz: AddonModQuizQuiz;
  /** What the rules say. */
  accessRules: string[];
  /** Empty when nothing was ever synchronised. */
  syncTime: string;
  /** About the last synchronisation, also when nobody looked at it. */
  syncWarnings: string[];
  attempts: AddonModQuizShownAttempt[];
  /** Answers wait on the device. */
  hasOffline: boolean;
}

/** @param instance The quiz's own number, if it is known. */
export async function readOverview(
  courseId: number,
  cmId: number,
  instance?: number,
  given: CoreReadOptions = {},
): Promise<AddonModQuizOverview> {
  const quizzes = AddonModQuiz.instance;
  const options = { ...given, cmId };
  // Not awaited yet: with a known `instance` the other reads start alongside it. Without one they
  // must wait for the id.
  const reading = quizzes.getQuiz(courseId, cmId, given);
  const quizId = instance ?? (await reading).id;
  // Together, so that a slow network is waited for once.
  const [record, access, attempts, reviewOptions, lastAccess, types, anyGrade, gradeItems] = await Promise.all([
    reading,
    quizzes.getQuizAccessInformation(quizId, options),
    quizzes.getUserAttempts(quizId, options),
    quizzes.getCombinedReviewOptions(quizId, options),
    quizzes.getAttemptAccessInformation(quizId, 0, options),
    quizzes.getQuizRequiredQtypes(quizId, options),
    quizzes.getUserBestGrade(quizId, options),
    ignoreErrors(CoreGradesHelper.instance.getActivityGrades(courseId, cmId, undefined, given)),
  ]);
  // A second round, because `getSupport` needs the record, the rules and the question types from
  // the first.
  const [kept, syncTime, syncWarnings, support] = await Promise.all([
    AddonModQuizOffline.instance.getAttempts(quizId),
    AddonModQuizSync.instance.getSyncTime(quizId),
    AddonModQuizSync.instance.getSyncWarnings(quizId),
    getSupport(record, access, types),
  ]);

  const quiz = AddonModQuizHelper.instance.getShownQuiz(record, access, reviewOptions);
  // Dropped when the grade column is hidden, so that neither the attempts nor the feedback below
  // give the grade away.
  const bestGrade = quiz.showGradeColumn ? anyGrade : undefined;
  // The site can't know that an attempt was finished on the device, so this is marked from what is
  // kept there.
  const known = attempts.map((attempt) => ({
    ...attempt,
    finishedOffline: kept.some(({ id, finished }) => id === attempt.id && !!finished),
  }));
  // An activity can have several grade items. This takes the first whose number is 0 or missing.
  const item = gradeItems?.find(({ itemnumber }) => !itemnumber);
  const overridden = item?.gradeisoverridden ? item.graderaw : undefined;
  // `??` lets an overriding 0 count: with a best grade of 6 and an override of 0, the result is 0.
  // An override without a raw grade falls back to 6.
  const grade = overridden ?? bestGrade;
  // `every` is also true for an empty list, so without attempts `isfinished` alone decides.
  const isFinal = lastAccess.isfinished && known.every((attempt) => AddonModQuizHelper.instance.isClosed(attempt));
  const gradeResult = quiz.showGradeColumn && typeof grade === 'number' ? describeGrade(quiz, grade, isFinal) : '';
  return {
    quiz,
    accessRules: access.accessrules,
    syncTime: syncTime ? CoreTimeUtils.instance.userDate(syncTime) : '',
    syncWarnings,
    attempts: known.map((attempt) =>
      AddonModQuizHelper.instance.getShownAttempt(quiz, attempt, bestGrade, known.length === 1),
    ),
    hasOffline: kept.length > 0,
    gradeResult,
    gradeOverridden: !!gradeResult && !!item?.gradeisoverridden,
    gradebookFeedback: item?.feedback ?? '',
    overallFeedback:
      quiz.showFeedbackColumn && bestGrade !== undefined
        ? await quizzes.getFeedbackForGrade(quizId, bestGrade, options)
        : '',
    ...support,
    ...getNext(quiz, access, lastAccess, known, support),
  };
}

/**
 * Words the grade as provisional, with the grading method, or as final. The final text is nested:
 * the “out of” phrase is translated first and then put into the sentence.
 */
function describeGrade(quiz: AddonModQuizQuiz, grade: number, isFinal: boolean): string {
  const mygrade = AddonModQuiz.instance.formatGrade(grade, quiz.decimalpoints);
  if (!isFinal) {
    const $a = { method: quiz.gradeMethodReadable, mygrade, quizgrade: quiz.gradeFormatted };
    return Translate.instance.instant('addon.mod_quiz.gradesofar', { $a });
  }
  const $a = { grade: mygrade, maxgrade: quiz.gradeFormatted };
  const result: string = Translate.instance.instant('addon.mod_quiz.outofshort', { $a });
  return Translate.instance.instant('addon.mod_quiz.yourfinalgradeis', { $a: result });
}

async function getSupport(
  { preferredbehaviour }: AddonModQuizQuiz,
  { activerulenames }: AddonModQuizAccessInformation,
  types: readonly string[],
): Promise<Support> {
  // An unknown behaviour stays undefined instead of becoming false, since only false blocks
  // playing in `getNext`.
  const [unsupportedRules, unsupportedQuestions, behaviourSupported] = await Promise.all([
    AddonModQuizAccessRules.instance.getUnsupportedRules(activerulenames),
    QuestionTypes.instance.getUnsupportedTypes(types),
    preferredbehaviour === undefined ? undefined : Behaviours.instance.isSupported(preferredbehaviour),
  ]);
  // Descriptions hold nothing to answer. With `description` and an unsupported `essay` this is
  // false, and so it is for an empty list of types.
  return {
    hasSupportedQuestions: types.some((type) => type !== 'description' && !unsupportedQuestions.includes(type)),
    unsupportedQuestions,
    unsupportedRules,
    behaviourSupported,
  };
}

function getNext(
  quiz: AddonModQuizQuiz,
  access: AddonModQuizAccessInformation,
  lastAccess: AddonModQuizAttemptAccessInformation,
  attempts: readonly AddonModQuizAttempt[],
  support: Support,
): Next {
  // Relies on the attempts being ordered from oldest to newest. Only the newest can count as open.
  const last = attempts.at(-1);
  const open = last && !AddonModQuizHelper.instance.isClosed(last) ? last : undefined;
  const lastClosedId = attempts.findLast((attempt) => AddonModQuizHelper.instance.isClosed(attempt))?.id ?? 0;
  // A missing `hasquestions` counts as 1, so only an explicit 0 blocks. Unsupported types block
  // only when nothing else can be answered; an empty list of types doesn't.
  const isPlayable =
    Number(quiz.hasquestions ?? 1) !== 0 &&
    (support.hasSupportedQuestions || !support.unsupportedQuestions.length) &&
    !support.unsupportedRules.length &&
    support.behaviourSupported !== false;
  // Going on with an open attempt or previewing isn't a new attempt, so the reasons against new
  // ones don't apply.
  const isNew = !open && !access.canpreview;
  // General reasons come first; those against a new attempt are used only when there are none.
  const preventMessages =
    access.preventaccessreasons.length || !isNew ? access.preventaccessreasons : lastAccess.preventnewattemptreasons;
  // With no reasons given, the button can still be withheld, for lack of support or of permission.
  if (preventMessages.length || !isPlayable || !(access.canattempt || access.canpreview)) {
    return { preventMessages, buttonText: '', lastClosedId };
  }
  return { preventMessages, buttonText: `addon.mod_quiz.${nameNext(access, last, open)}`, lastClosedId };
}

function nameNext(
  { canpreview }: AddonModQuizAccessInformation,
  last: AddonModQuizAttempt | undefined,
  open: AddonModQuizAttempt | undefined,
): string {
  // Checked before the preview, so an open attempt is continued even by someone who may preview.
  // One finished on the device leads to its summary.
  if (open) {
    return open.finishedOffline ? 'summaryofattempt' : 'continueattemptquiz';
  }
  if (canpreview) {
    return 'previewquiznow';
  }
  return last ? 'reattemptquiz' : 'startattempt';
}
