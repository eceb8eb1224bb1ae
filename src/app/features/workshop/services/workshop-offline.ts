import { Injectable } from '@angular/core';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { CoreOutbox, CoreOutboxEntry } from '@/services/sync/outbox';
import { makeSingleton } from '@/singletons/singleton';

interface Change {
  courseId: number;
  cmId: number;
  /** The mark of what the user has seen in its place: see `markOnSite` in `workshop-marks.ts`. */
  basedOn: string;
  /** Marks of what the same form has saved before: by now the site may have it. */
  sentBefore?: string[];
}

/** What an author wrote. */
export interface AddonModWorkshopSubmissionChange extends Change {
  kind: 'submission';
  /** Plain text. */
  title: string;
  /** As the site takes it; null where submissions have no text. */
  content: string | null;
  /** Marks of the files on the site: they stay, unless the change has files of its own. */
  keptFiles: readonly string[];
}

export interface AddonModWorkshopDeletionChange extends Change {
  kind: 'deletion';
  /** 0 for the user's own, if the site may have it already. */
  submissionId: number;
  isOwn: boolean;
}

/** What a reviewer found. */
export interface AddonModWorkshopAssessmentChange extends Change {
  kind: 'assessment';
  assessmentId: number;
  /** The answers under the site's names. */
  answers: Record<string, string>;
  /** Missing where the workshop doesn't ask for it. */
  feedback?: string;
  /** Missing for those who don't decide about it. */
  weight?: number;
  /** As above. */
  keptFiles: readonly string[];
}

/** What a teacher says to the author. */
export interface AddonModWorkshopSubmissionEvaluation extends Change {
  kind: 'submission-evaluation';
  submissionId: number;
  feedback: string;
  published: boolean;
  /** Points in place of the computed ones; empty for none. */
  grade: string;
  maxGrade: number;
}

/** What a teacher says to the reviewer. */
export interface AddonModWorkshopAssessmentEvaluation extends Change {
  kind: 'assessment-evaluation';
  assessmentId: number;
  feedback: string;
  weight: number;
  grade: string;
  maxGrade: number;
}

export type AddonModWorkshopChange =
  | AddonModWorkshopSubmissionChange
  | AddonModWorkshopDeletionChange
  | AddonModWorkshopAssessmentChange
  | AddonModWorkshopSubmissionEvaluation
  | AddonModWorkshopAssessmentEvaluation;

type Kind = AddonModWorkshopChange['kind'];

/** A change that waits. */
export type AddonModWorkshopPending<K extends Kind = Kind> = CoreOutboxEntry<AddonModWorkshopChange> & {
  data: Extract<AddonModWorkshopChange, { kind: K }>;
};

export const WORKSHOP_OUTBOX = new CoreOutbox<AddonModWorkshopChange>('AddonModWorkshop');

/** A later change of the same kind about the same thing takes the place of the one before. */
export function keyOfChange(change: AddonModWorkshopChange): string {
  switch (change.kind) {
    case 'submission':
      return change.kind;
    case 'deletion':
    case 'submission-evaluation':
      return `${change.kind}#${change.submissionId}`;
    default:
      return `${change.kind}#${change.assessmentId}`;
  }
}

/** What a site doesn't have yet of a workshop. */
@Injectable({ providedIn: 'root' })
export class AddonModWorkshopOfflineProvider {
  /** Whether something of a workshop waits, also what the site refused. */
  hasOfflineData(workshopId: number, siteId?: string): Promise<boolean> {
    return WORKSHOP_OUTBOX.has(workshopId, siteId);
  }

  /** All that waits in a workshop. */
  getAll(workshopId: number, siteId?: string): Promise<AddonModWorkshopPending[]> {
    return WORKSHOP_OUTBOX.list(workshopId, siteId);
  }

  async find<K extends Kind>(
    workshopId: number,
    kind: K,
    id?: number,
    siteId?: string,
  ): Promise<AddonModWorkshopPending<K> | undefined> {
    const key = id === undefined ? kind : `${kind}#${id}`;
    return (await WORKSHOP_OUTBOX.get(workshopId, key, siteId)) as AddonModWorkshopPending<K> | undefined;
  }

  getFiles(pending: AddonModWorkshopPending, siteId?: string): Promise<CoreFileUploaderFile[]> {
    return WORKSHOP_OUTBOX.getFiles(pending, siteId);
  }

  /** The user takes it back. */
  discard(pending: AddonModWorkshopPending, siteId?: string): Promise<void> {
    return WORKSHOP_OUTBOX.remove(pending, siteId);
  }
}

export class AddonModWorkshopOffline extends makeSingleton(AddonModWorkshopOfflineProvider) {}
