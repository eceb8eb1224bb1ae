/*
 * Walks through one quiz and makes the reads its screens rely on, then resolves to the files those
 * screens refer to. The quiz record comes first, since its id goes into the reads after it. Access
 * information and attempts then decide which questions are fetched: reviews for finished attempts,
 * pages for one in progress. The questions gathered on the way serve only to find files, in their
 * HTML and in their response areas.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import type { CoreQuestionRecord } from '@/features/question';
import { CoreGradesHelper } from '@/features/grades';
import { CoreFilepool } from '@/services/filepool';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { AddonModQuizAccessRules } from './access-rule-delegate';
import { getKnownPreflightData } from './preflight-memory';
import { AddonModQuiz, AddonModQuizProvider, AddonModQuizReadOptions } from './quiz';
import type { AddonModQuizAttempt, AddonModQuizPreflightData, AddonModQuizQuiz } from './quiz-records';

/**
 * Reads what the screens of a quiz need: the reviews of finished attempts, and the open one if it can be played without
 * a network. No attempt is begun for it: that is the user's decision, since its time may run.
 */
export async function downloadQuiz(
  cmId: number,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const quizzes = AddonModQuiz.instance;
  const quiz = await quizzes.getQuiz(courseId, cmId, options);
  const own = { ...options, cmId };
  // Only the first two results are used; the others are requested just so that they have been
  // read. Missing grades are tolerated, but a failure of any other read here ends the download.
  const [access, attempts] = await Promise.all([
    quizzes.getQuizAccessInformation(quiz.id, own),
    quizzes.getUserAttempts(quiz.id, own),
    quizzes.getAttemptAccessInformation(quiz.id, 0, own),
    quizzes.getQuizRequiredQtypes(quiz.id, own),
    quizzes.getCombinedReviewOptions(quiz.id, own),
    ignoreErrors(CoreGradesHelper.instance.getActivityGrades(courseId, cmId, undefined, options)),
  ]);
  const bestGrade = await quizzes.getUserBestGrade(quiz.id, own);
  const marks = attempts.map(({ sumgrades }) => quizzes.rescaleGrade(sumgrades, quiz));
  // Compares with undefined, so a grade of 0 still gets its feedback. With a best grade of 8 and
  // marks of 8, 5 and undefined, the set below leaves two requests, for 8 and 5.
  const grades = [bestGrade, ...marks].filter((grade) => grade !== undefined);
  await Promise.all([...new Set(grades)].map((grade) => quizzes.getFeedbackForGrade(quiz.id, grade, own)));

  // What the user said earlier is spread last, so it wins over a fixed value of the same name.
  const preflightData = {
    ...(await AddonModQuizAccessRules.instance.getFixedPreflightData(access.activerulenames)),
    ...getKnownPreflightData(quiz.id, options.siteId),
  };
  const questions: CoreQuestionRecord[] = [];
  for (const attempt of attempts) {
    if (attempt.state === AddonModQuizProvider.ATTEMPT_FINISHED) {
      if (access.canreviewmyattempts || access.canpreview) {
        const review = await ignoreErrors(quizzes.getAttemptReview(attempt.id, own));
        questions.push(...(review?.questions ?? []));
      }
    } else if (attempt.state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && quiz.allowofflineattempts) {
      // The site refuses it while its password isn't known. The rest of the quiz is there all the same.
      const open = readOpenAttempt(quiz, attempt, preflightData, own).catch((error: unknown) => {
        // Only a refusal by the site turns into an empty list. Anything else, such as a lost
        // connection, rejects the whole download.
        if (!isWebServiceError(error)) {
          throw error;
        }
        return [];
      });
      questions.push(...(await open));
    }
  }
  return [...introFilesOf(quiz), ...questions.flatMap(filesOf)];
}

async function readOpenAttempt(
  quiz: AddonModQuizQuiz,
  attempt: AddonModQuizAttempt,
  preflightData: AddonModQuizPreflightData,
  options: AddonModQuizReadOptions,
): Promise<CoreQuestionRecord[]> {
  const pages = await Promise.all(
    pagesOf(quiz, attempt).map((page) =>
      AddonModQuiz.instance.getAttemptData(attempt.id, page, preflightData, options),
    ),
  );
  // Runs once every page has arrived, so a refused page spares these calls. A failure here also
  // discards the pages' questions.
  await Promise.all([
    AddonModQuiz.instance.getAttemptSummary(attempt.id, preflightData, options),
    AddonModQuiz.instance.getAttemptAccessInformation(quiz.id, attempt.id, options),
  ]);
  return pages.flatMap(({ questions }) => questions);
}

function pagesOf({ navmethod }: AddonModQuizQuiz, { layout, currentpage }: AddonModQuizAttempt): number[] {
  // Each 0 closes a page: "1,2,0,3,0" has two, giving pages 0 and 1, and in a sequential quiz with
  // currentpage 1 just page 1. A layout without any 0 still counts as one page.
  const ends = layout.split(',').filter((slot) => slot === '0').length;
  const pages = Array.from({ length: Math.max(1, ends) }, (_, page) => page);
  // In a quiz that goes in order there is no way back, and the site refuses the pages before.
  return navmethod === 'sequential' ? pages.slice(currentpage) : pages;
}

function filesOf({ html, responsefileareas }: CoreQuestionRecord): CoreWSFileRecord[] {
  const embedded = CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(html ?? '');
  return [...embedded, ...(responsefileareas ?? []).flatMap(({ files = [] }) => files)];
}
