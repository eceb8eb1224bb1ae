import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreApp, CoreTimeUtils } from '@/singletons/companions';
import { AddonModQuiz } from './quiz';
import { AddonModQuizHelper } from './quiz-helper';
import { AddonModQuizOffline } from './quiz-offline';
import type { AddonModQuizAccessInformation, AddonModQuizAttempt, AddonModQuizQuiz } from './quiz-records';
import { AddonModQuizSync } from './quiz-sync';

/** What decides how a user goes on with a quiz. */
export interface AddonModQuizSituation {
  quiz: AddonModQuizQuiz;
  accessInfo: AddonModQuizAccessInformation;
  /** The attempt that isn't handed in yet; without one a new one has to begin. */
  openAttempt?: AddonModQuizAttempt;
  /** Of the newest attempt, open or not; 0 when there is none. */
  lastAttemptId: number;
}

export async function readSituation(courseId: number, quizId: number): Promise<AddonModQuizSituation> {
  const readingStrategy = CoreApp.instance.isOnline() ? ReadingStrategy.PreferNetwork : ReadingStrategy.PreferCache;
  // Its settings were read a moment ago, by the screen that leads here.
  const quiz = await AddonModQuiz.instance.getQuizById(courseId, quizId);
  const options = { cmId: quiz.coursemodule, readingStrategy };
  const [accessInfo, attempts, syncTime] = await Promise.all([
    AddonModQuiz.instance.getQuizAccessInformation(quiz.id, options),
    AddonModQuiz.instance.getUserAttempts(quiz.id, options),
    AddonModQuizSync.instance.getSyncTime(quiz.id),
  ]);
  const last = attempts.at(-1);
  return {
    quiz: {
      ...AddonModQuizHelper.instance.getPlayedQuiz(quiz),
      syncTimeReadable: syncTime ? CoreTimeUtils.instance.userDate(syncTime) : undefined,
    },
    accessInfo,
    lastAttemptId: last?.id ?? 0,
    openAttempt: last && !AddonModQuizHelper.instance.isClosed(last) ? await withOwnState(quiz, last) : undefined,
  };
}

/** The attempt as it stands on the device, which may have gone on without the site. */
async function withOwnState(
  { navmethod }: AddonModQuizQuiz,
  attempt: AddonModQuizAttempt,
): Promise<AddonModQuizAttempt> {
  const own = await AddonModQuizOffline.instance.getAttempt(attempt.id);
  if (!own) {
    return attempt;
  }
  // In a quiz that goes in order, the site lets nobody back to a page that was left on another device.
  const currentpage = Math.max(own.currentpage, navmethod === 'sequential' ? attempt.currentpage : 0);
  return { ...attempt, currentpage, finishedOffline: !!own.finished };
}
