import { Injectable } from '@angular/core';
import type { SQLiteDBBatchStatement } from '@/classes/sqlitedb';
import { CoreFileUploader, CoreFileUploaderFile, CoreUnsentFile, CoreUnsentItem } from '@/services/file-uploader';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { byQuestion } from './answers';
import { ANSWERS_TABLE, FILES_TABLE } from './question-tables';
import type { CoreQuestionAnswers } from './records';

interface AnswersRow {
  answers: string;
}

interface FilesRow {
  field: string;
  files: string;
}

/** What was answered, on the device: as long as the site doesn't have it. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionOfflineProvider {
  /**
   * Keeps the answers of some questions, in place of those that they had. Answers of other questions stay, and so do
   * files.
   *
   * @param alongside Stored in the same batch: what says that the attempt has answers here, for instance.
   */
  async saveAnswers(
    component: string,
    attemptId: number,
    answers: CoreQuestionAnswers,
    siteId?: string,
    alongside: readonly SQLiteDBBatchStatement[] = [],
  ): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    const rows = Array.from(byQuestion(answers), ([question, own]): SQLiteDBBatchStatement => [
      `INSERT OR REPLACE INTO ${ANSWERS_TABLE} (component, attemptid, question, answers) VALUES (?, ?, ?, ?)`,
      [component, attemptId, question, JSON.stringify(own)],
    ]);
    await db.executeBatch([...rows, ...alongside]);
  }

  /** Everything that was answered in an attempt; empty when the device has nothing. */
  async getAnswers(component: string, attemptId: number, siteId?: string): Promise<CoreQuestionAnswers> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    const rows = await db.getRecords<AnswersRow>(ANSWERS_TABLE, { component, attemptid: attemptId });
    return Object.assign({}, ...rows.map(({ answers }) => JSON.parse(answers) as CoreQuestionAnswers));
  }

  /** The same for the site: files that were kept with the answers are uploaded. */
  async getAnswersToSend(component: string, attemptId: number, siteId: string): Promise<CoreQuestionAnswers> {
    const answers = await this.getAnswers(component, attemptId, siteId);
    for (const field of Object.keys(answers)) {
      const files = await this.getFilesRow(field, siteId);
      if (files) {
        // All of them, into a new area: the one that came with the question may be gone by now.
        const draftId = await CoreFileUploader.instance.uploadKeptFiles(itemOf(field, siteId), files);
        answers[field] = String(draftId);
      }
    }
    return answers;
  }

  /** The site has them, or they were given up. */
  async removeAnswers(
    component: string,
    attemptId: number,
    siteId = CoreSites.instance.getCurrentSiteId(),
    alongside: readonly SQLiteDBBatchStatement[] = [],
  ): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    const kept = new Set((await db.getRecords<FilesRow>(FILES_TABLE)).map(({ field }) => field));
    const fields = Object.keys(await this.getAnswers(component, attemptId, siteId)).filter((field) => kept.has(field));
    await db.executeBatch([
      [`DELETE FROM ${ANSWERS_TABLE} WHERE component = ? AND attemptid = ?`, [component, attemptId]],
      ...fields.map((field): SQLiteDBBatchStatement => [`DELETE FROM ${FILES_TABLE} WHERE field = ?`, [field]]),
      ...alongside,
    ]);
    await Promise.all(fields.map((field) => CoreFileUploader.instance.removeKeptFiles(itemOf(field, siteId))));
  }

  /** Keeps the files of an answer until the answer is sent. From now on the list holds the kept files. */
  async keepFiles(
    field: string,
    files: CoreFileUploaderFile[],
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await CoreFileUploader.instance.keepFiles(itemOf(field, siteId), files, async (kept) => {
      await db.insertRecord(FILES_TABLE, { field, files: JSON.stringify(kept) });
    });
  }

  /** The files that were kept for an answer; nothing when they are still those of the site. */
  async getFiles(
    field: string,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<CoreFileUploaderFile[] | undefined> {
    const files = await this.getFilesRow(field, siteId);
    return files && CoreFileUploader.instance.getKeptFiles(itemOf(field, siteId), files);
  }

  /** The site has the files of an answer. */
  async removeFiles(field: string, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.deleteRecords(FILES_TABLE, { field });
    await CoreFileUploader.instance.removeKeptFiles(itemOf(field, siteId));
  }

  private async getFilesRow(field: string, siteId: string): Promise<CoreUnsentFile[] | undefined> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    const [row] = await db.getRecords<FilesRow>(FILES_TABLE, { field });
    return row && (JSON.parse(row.files) as CoreUnsentFile[]);
  }
}

export class CoreQuestionOffline extends makeSingleton(CoreQuestionOfflineProvider) {}

function itemOf(field: string, siteId: string): CoreUnsentItem {
  return { component: 'CoreQuestion', id: field, siteId };
}
