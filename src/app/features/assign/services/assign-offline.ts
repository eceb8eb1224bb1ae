import { Injectable } from '@angular/core';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { makeSingleton } from '@/singletons/singleton';

/** What a student wrote. */
export interface AddonModAssignSubmissionChange {
  kind: 'submission';
  courseId: number;
  cmId: number;
  /** What the site's function takes, by plugins, except for files. */
  plugindata: Record<string, unknown>;
  /** The part that takes the files of the change. */
  filesPart?: string;
  /** See `versionOfAttempt`. */
  basedOn: number;
}

/** What a teacher decided. */
export interface AddonModAssignGradeChange {
  kind: 'grade';
  userId: number;
  courseId: number;
  /** The fields of the site's form. */
  form: Record<string, string>;
  /** The items in the gradebook of the outcomes that the teacher has chosen anew. */
  outcomes?: number[];
  cmId?: number;
  /** The time of the grade that the teacher saw, 0 when there was none. */
  basedOn: number;
  /** The submission that is graded: its time, 0 when there was none. Grades that have waited for long lack it. */
  gradedWork?: number;
  /** Marks of the grades that the teacher has given meanwhile to the whole team. */
  teamMarks?: string[];
}

export type AddonModAssignChange = AddonModAssignSubmissionChange | AddonModAssignGradeChange;

export type AddonModAssignPending<Change extends AddonModAssignChange> = CoreOutboxEntry<AddonModAssignChange> & {
  data: Change;
};

export const ASSIGN_OUTBOX = new CoreOutbox<AddonModAssignChange>('AddonModAssign');

const SUBMISSION = 'submission';
const gradeKey = (userId: number): string => `grade#${userId}`;

/** The submissions and grades that a site doesn't have yet. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignOfflineProvider {
  /** Whether something of an assignment waits, also what the site refused. */
  hasOfflineData(assignId: number, siteId?: string): Promise<boolean> {
    return ASSIGN_OUTBOX.has(assignId, siteId);
  }

  getSubmission(
    assignId: number,
    siteId?: string,
  ): Promise<AddonModAssignPending<AddonModAssignSubmissionChange> | undefined> {
    return this.find(assignId, SUBMISSION, siteId);
  }

  getGrade(
    assignId: number,
    userId: number,
    siteId?: string,
  ): Promise<AddonModAssignPending<AddonModAssignGradeChange> | undefined> {
    return this.find(assignId, gradeKey(userId), siteId);
  }

  /** The people whose grades wait. */
  async getGradedUsers(assignId: number, siteId?: string): Promise<Set<number>> {
    const changes = await ASSIGN_OUTBOX.list(assignId, siteId);
    return new Set(changes.flatMap(({ data }) => (data.kind === 'grade' ? data.userId : [])));
  }

  /** The change as the outbox takes it. */
  toChange(
    assignId: number,
    data: AddonModAssignChange,
    files?: CoreFileUploaderFile[],
  ): CoreOutboxChange<AddonModAssignChange> {
    const { courseId, cmId } = data;
    return {
      item: assignId,
      key: data.kind === 'grade' ? gradeKey(data.userId) : SUBMISSION,
      data,
      about: { courseId, cmId, written: textsOf(data).filter(Boolean), isWhole: true },
      files,
    };
  }

  getFiles(pending: CoreOutboxEntry<AddonModAssignChange>, siteId?: string): Promise<CoreFileUploaderFile[]> {
    return ASSIGN_OUTBOX.getFiles(pending, siteId);
  }

  /** The user takes it back. */
  discard(pending: CoreOutboxEntry<AddonModAssignChange>, siteId?: string): Promise<void> {
    return ASSIGN_OUTBOX.remove(pending, siteId);
  }

  private async find<Change extends AddonModAssignChange>(
    assignId: number,
    key: string,
    siteId?: string,
  ): Promise<AddonModAssignPending<Change> | undefined> {
    return (await ASSIGN_OUTBOX.get(assignId, key, siteId)) as AddonModAssignPending<Change> | undefined;
  }
}

/** Those that only the user can say again. */
function textsOf(data: AddonModAssignChange): string[] {
  if (data.kind === 'grade') {
    return [data.form['assignfeedbackcomments_editor[text]']];
  }
  return Object.values(data.plugindata).map((part) => (part as { text?: string } | null)?.text ?? '');
}

export class AddonModAssignOffline extends makeSingleton(AddonModAssignOfflineProvider) {}
