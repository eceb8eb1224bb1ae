/*
 * Sends the waiting changes of workshops to the site, one web service call for each kind of
 * change. The base class is given the outbox, and the overrides supply what is particular to
 * workshops: the place on the site, the mark of a change and the sending itself. Sending relies on
 * the place that was read, which decides between adding and updating and supplies the form of an
 * assessment. When the site refuses answers, its messages are kept in memory until somebody takes
 * them.
 */
import { Injectable } from '@angular/core';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import { makeSingleton } from '@/singletons/singleton';
import { frameAnswers } from './assessment-form';
import { AddonModWorkshopPlace, markOfChange, readPlace } from './workshop-marks';
import {
  AddonModWorkshopAssessmentChange,
  AddonModWorkshopChange,
  AddonModWorkshopPending,
  AddonModWorkshopSubmissionChange,
  WORKSHOP_OUTBOX,
} from './workshop-offline';
import { AddonModWorkshopRefusedError, WORKSHOP_COMPONENT, writeWorkshop } from './workshop-ws';

/**
 * Goes with the texts as their format.
 */
const HTML = 1;

/** Sends what authors, reviewers and teachers did, each once, and only over what they have seen. */
@Injectable({ providedIn: 'root' })
export class AddonModWorkshopSyncProvider extends CoreActivityOutboxSync<
  AddonModWorkshopChange,
  AddonModWorkshopPlace
> {
  /** Carries the `workshopId`. */
  static readonly AUTO_SYNCED = 'addon_mod_workshop_auto_synced';

  /**
   * By assessment ID. Filled when sending fails with a refusal, emptied by `takeRefusedAnswers`,
   * and lost when the app closes.
   */
  private readonly refusedAnswers = new Map<number, Readonly<Record<string, string>>>();

  constructor() {
    super(WORKSHOP_OUTBOX, WORKSHOP_COMPONENT, AddonModWorkshopSyncProvider.AUTO_SYNCED);
  }

  /** What the site found wrong with the answers of an assessment that it has just refused, by their names. */
  takeRefusedAnswers(assessmentId: number): Readonly<Record<string, string>> {
    // Taking removes the messages, so a second call gives an empty object until the site refuses
    // again.
    const refused = this.refusedAnswers.get(assessmentId) ?? {};
    this.refusedAnswers.delete(assessmentId);
    return refused;
  }

  protected getEventData(item: string): object {
    return { workshopId: Number(item) };
  }

  /**
   * Evaluations, and deletions of somebody else's submission, give undefined.
   */
  protected placeOf({ data }: AddonModWorkshopPending): { courseId: number; cmId: number } | undefined {
    const isOwn = data.kind === 'submission' || data.kind === 'assessment' || (data.kind === 'deletion' && data.isOwn);
    return isOwn ? { courseId: data.courseId, cmId: data.cmId } : undefined;
  }

  protected override readPlace(entry: AddonModWorkshopPending, siteId: string): Promise<AddonModWorkshopPlace> {
    // The bare name is the function imported from `workshop-marks`, not this method, so it doesn't
    // call itself.
    return readPlace(entry, siteId);
  }

  protected override markOf(entry: AddonModWorkshopPending, siteId: string): Promise<string> {
    return markOfChange(entry, siteId);
  }

  protected async send(entry: AddonModWorkshopPending, siteId: string, place: AddonModWorkshopPlace): Promise<void> {
    const { data } = entry;
    switch (data.kind) {
      case 'submission':
        // Checking `data.kind` narrows `data` but not `entry`, so the entry is put together again
        // with the narrowed data.
        return this.sendSubmission({ ...entry, data }, place, siteId);
      case 'deletion':
        // If the place is empty, there is nothing to delete and no request is made. The ID comes
        // from the place because the one in the change can be 0.
        return place.submission && writeWorkshop('delete_submission', { submissionid: place.submission.id }, siteId);
      case 'assessment':
        return this.sendAssessment({ ...entry, data }, place, siteId);
      case 'submission-evaluation': {
        // The grade goes out in points as it was typed, and an empty string stands for no
        // override.
        const { submissionId: submissionid, feedback: feedbacktext, grade: gradeover } = data;
        const published = data.published ? 1 : 0;
        const evaluation = { submissionid, feedbacktext, feedbackformat: HTML, published, gradeover };
        return writeWorkshop('evaluate_submission', evaluation, siteId);
      }
      case 'assessment-evaluation': {
        const { assessmentId: assessmentid, feedback: feedbacktext, weight, grade: gradinggradeover } = data;
        const evaluation = { assessmentid, feedbacktext, feedbackformat: HTML, weight, gradinggradeover };
        return writeWorkshop('evaluate_assessment', evaluation, siteId);
      }
    }
  }

  private async sendSubmission(
    entry: AddonModWorkshopPending & { data: AddonModWorkshopSubmissionChange },
    { submission }: AddonModWorkshopPlace,
    siteId: string,
  ): Promise<void> {
    const { title, content } = entry.data;
    // Files go first, because the call needs the ID of their upload; if that fails, the submission
    // isn't written. Undefined leaves the field out, while null content is sent as an empty text.
    const attachmentsid = await this.outbox.uploadFiles(entry, siteId);
    const form = {
      title,
      content: content ?? '',
      contentformat: HTML,
      ...(attachmentsid !== undefined && { attachmentsid }),
    };
    // What the site has now decides, not what it had when the user wrote: a submission that has
    // arrived meanwhile is updated rather than added again.
    await (submission
      ? writeWorkshop('update_submission', { submissionid: submission.id, ...form }, siteId)
      : writeWorkshop('add_submission', { workshopid: Number(entry.item), ...form }, siteId));
  }

  private async sendAssessment(
    entry: AddonModWorkshopPending & { data: AddonModWorkshopAssessmentChange },
    { form }: AddonModWorkshopPlace,
    siteId: string,
  ): Promise<void> {
    const { assessmentId, answers, feedback, weight } = entry.data;
    const attachmentsId = await this.outbox.uploadFiles(entry, siteId);
    // Later spreads win, so the user's answers replace what `frameAnswers` gives under the same
    // name. Feedback and weight are left out only when undefined: a weight of 0 is sent, as "0".
    const fields: Record<string, string | number> = {
      ...(form && frameAnswers(form)),
      ...answers,
      ...(feedback !== undefined && { feedbackauthor: feedback, feedbackauthorformat: HTML }),
      ...(attachmentsId !== undefined && { feedbackauthorattachmentsid: attachmentsId }),
      ...(weight !== undefined && { weight }),
    };
    const data = Object.entries(fields).map(([name, value]) => ({ name, value: String(value) }));
    try {
      await writeWorkshop('update_assessment', { assessmentid: assessmentId, data }, siteId);
    } catch (error) {
      // Only a refusal brings messages for single answers. The error is thrown on in either case,
      // or the change would pass for sent.
      if (error instanceof AddonModWorkshopRefusedError) {
        this.refusedAnswers.set(assessmentId, error.fields);
      }
      throw error;
    }
  }
}

export class AddonModWorkshopSync extends makeSingleton(AddonModWorkshopSyncProvider) {}
