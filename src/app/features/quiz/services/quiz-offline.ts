import { Injectable } from '@angular/core';
import type { SQLiteDBBatchStatement } from '@/classes/sqlitedb';
import type { DeviceFileEntry } from '@/device/file';
import { CoreQuestionAnswers, CoreQuestionOffline, CoreQuestionRefusal } from '@/features/question';
import { isFileEntry } from '@/services/utils/utils/files';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModQuizAttempt, AddonModQuizQuiz } from './quiz-records';
import { ATTEMPTS_TABLE } from './quiz-tables';

const COMPONENT = 'mod_quiz';
/** Answers that the site may have taken, though it never said so. */
const SENT = 'mod_quiz_sent';

/** What the device knows of an attempt that the site doesn't. */
export interface AddonModQuizOfflineAttempt {
  id: number;
  quizid: number;
  courseid: number;
  uniqueid: number;
  currentpage: number;
  finished: number;
  maybesent: number;
}

/** Answers on the device, as long as the site doesn't have them. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizOfflineProvider {
  /**
   * Keeps the answers of a page. Those of other pages stay.
   *
   * @param end Whether the user handed the attempt in, or its time ended it.
   */
  async saveAttempt(
    quiz: Pick<AddonModQuizQuiz, 'id' | 'course'>,
    attempt: AddonModQuizAttempt,
    answers: CoreQuestionAnswers,
    { finish = false, timeUp = false } = {},
    siteId?: string,
  ): Promise<void> {
    const finished = timeUp ? 2 : Number(finish);
    const row: SQLiteDBBatchStatement = [
      `INSERT OR REPLACE INTO ${ATTEMPTS_TABLE} (id, quizid, courseid, uniqueid, currentpage, finished, maybesent)
       VALUES (?, ?, ?, ?, ?, ?, 0)`,
      [attempt.id, quiz.id, quiz.course, attempt.uniqueid, Math.max(0, attempt.currentpage), finished],
    ];
    // One batch: answers without their attempt would never be sent.
    await CoreQuestionOffline.instance.saveAnswers(COMPONENT, attempt.id, answers, siteId, [row]);
  }

  async getAttempts(quizId?: number, siteId?: string): Promise<AddonModQuizOfflineAttempt[]> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    return db.getRecords<AddonModQuizOfflineAttempt>(ATTEMPTS_TABLE, quizId ? { quizid: quizId } : undefined, 'id');
  }

  async getAttempt(attemptId: number, siteId?: string): Promise<AddonModQuizOfflineAttempt | undefined> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    const [attempt] = await db.getRecords<AddonModQuizOfflineAttempt>(ATTEMPTS_TABLE, { id: attemptId });
    return attempt;
  }

  /** For the screen: with files' numbers as they were. */
  getAnswers(attemptId: number, siteId?: string): Promise<CoreQuestionAnswers> {
    return CoreQuestionOffline.instance.getAnswers(COMPONENT, attemptId, siteId);
  }

  /** The files of the device that belong to some answers. */
  async getFiles(answers: CoreQuestionAnswers, siteId: string): Promise<DeviceFileEntry[]> {
    const files = Object.keys(answers).map((field) => CoreQuestionOffline.instance.getFiles(field, siteId));
    return (await Promise.all(files)).flat().filter((file): file is DeviceFileEntry => !!file && isFileEntry(file));
  }

  /** Which fields of some answers have files on the device. */
  async getFieldsWithFiles(answers: CoreQuestionAnswers): Promise<string[]> {
    const fields = Object.keys(answers);
    const files = await Promise.all(fields.map((field) => CoreQuestionOffline.instance.getFiles(field)));
    return fields.filter((_, index) => files[index]?.length);
  }

  getAnswersToSend(
    attemptId: number,
    siteId: string,
  ): Promise<{ answers: CoreQuestionAnswers; refusals: CoreQuestionRefusal[] }> {
    return CoreQuestionOffline.instance.getAnswersToSend(COMPONENT, attemptId, siteId);
  }

  /** The site is about to be told that the attempt has ended. */
  async markAsMaybeSent(attemptId: number, siteId: string): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.updateRecords(ATTEMPTS_TABLE, { maybesent: 1 }, { id: attemptId });
  }

  /** The site gave no answer to these. If it has them, what is changed from now on is newer. */
  saveSentAnswers(attemptId: number, answers: CoreQuestionAnswers, siteId?: string): Promise<void> {
    return CoreQuestionOffline.instance.saveAnswers(SENT, attemptId, answers, siteId);
  }

  getSentAnswers(attemptId: number, siteId: string): Promise<CoreQuestionAnswers> {
    return CoreQuestionOffline.instance.getAnswers(SENT, attemptId, siteId);
  }

  /** The site has everything, or it was given up. */
  async removeAttempt(attemptId: number, siteId?: string): Promise<void> {
    await CoreQuestionOffline.instance.removeAnswers(COMPONENT, attemptId, siteId, [
      [`DELETE FROM ${ATTEMPTS_TABLE} WHERE id = ?`, [attemptId]],
    ]);
    await CoreQuestionOffline.instance.removeAnswers(SENT, attemptId, siteId);
  }
}

export class AddonModQuizOffline extends makeSingleton(AddonModQuizOfflineProvider) {}
