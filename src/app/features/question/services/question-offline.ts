import { Injectable } from '@angular/core';
import type { SQLiteDBBatchStatement } from '@/classes/sqlitedb';
import type { DeviceFileEntry } from '@/device/file';
import {
  CoreFileUploader,
  CoreFileUploaderFile,
  CoreUnsentFile,
  CoreUnsentItem,
  CoreUploadOptions,
} from '@/services/file-uploader';
import { getReasonOfRefusal } from '@/services/sync/outbox-sync';
import { isFileEntry } from '@/services/utils/utils/files';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { byQuestion } from './answers';
import { ANSWERS_TABLE, FILES_TABLE } from './question-tables';
import type { CoreQuestionAnswers, CoreQuestionRefusal } from './records';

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

  /**
   * The same for the site: files that were kept with the answers are uploaded. What the site doesn't take of them holds
   * up nothing else. A field is empty when not even the files that the site has could be put together again.
   */
  async getAnswersToSend(
    component: string,
    attemptId: number,
    siteId: string,
  ): Promise<{ answers: CoreQuestionAnswers; refusals: CoreQuestionRefusal[] }> {
    const answers = await this.getAnswers(component, attemptId, siteId);
    const refusals: CoreQuestionRefusal[] = [];
    for (const field of Object.keys(answers)) {
      const files = await this.getFilesRow(field, siteId);
      if (files) {
        answers[field] = await this.uploadFiles(field, files, refusals, siteId);
      }
    }
    return { answers, refusals };
  }

  /** All of them, into a new area: the one that came with the question may be gone by now. */
  private async uploadFiles(
    field: string,
    files: readonly CoreUnsentFile[],
    refusals: CoreQuestionRefusal[],
    siteId: string,
  ): Promise<string> {
    const item = itemOf(field, siteId);
    const refused: CoreQuestionRefusal[] = [];
    try {
      const options = { onRefused: collectIn(refused) };
      const draftId = await CoreFileUploader.instance.uploadKeptFiles(item, files, options);
      refusals.push(...refused);
      return String(draftId);
    } catch (error) {
      const kept = await CoreFileUploader.instance.getKeptFiles(item, files);
      if (!isWebServiceError(error) && kept.length === files.length) {
        throw error;
      }
      // The site won't have them another time either, or one is no longer on the device.
      refusals.push({
        files: kept.filter((file): file is DeviceFileEntry => isFileEntry(file)),
        reason: getReasonOfRefusal(error),
      });
      return '';
    }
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

/** For an upload that goes on without the files that the site doesn't take. */
export function collectIn(refusals: CoreQuestionRefusal[]): NonNullable<CoreUploadOptions['onRefused']> {
  return (file, error) => refusals.push({ files: [file], reason: getReasonOfRefusal(error) });
}

function itemOf(field: string, siteId: string): CoreUnsentItem {
  return { component: 'CoreQuestion', id: field, siteId };
}
