import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModFeedbackFormItem, answerOf, answersIn, fieldsOf, printAnswer } from './feedback-items';
import type { AddonModFeedbackField } from './feedback-records';

/** A page that was filled in. */
export interface AddonModFeedbackStoredPage {
  page: number;
  fields: readonly AddonModFeedbackField[];
  /** The questions and answers in words, in HTML. */
  written: readonly string[];
}

/** What a site doesn't have yet of a response. */
export interface AddonModFeedbackStoredResponse {
  courseId: number;
  cmId: number;
  /** In the order of the form. From `nextPage` on they needn't be complete. */
  pages: readonly AddonModFeedbackStoredPage[];
  /** Where the user goes on. Absent once the response is submitted: then nobody changes it any more. */
  nextPage?: number;
  /**
   * When the response on the site was last changed, as far as the device knew; 0 for never. Absent when it needn't be
   * looked at: the user had the newest one before them.
   */
  basedOn?: number;
}

/** Where a page leads. */
export interface AddonModFeedbackStep extends Pick<AddonModFeedbackStoredResponse, 'nextPage' | 'basedOn'> {
  /** The pages that are asked after these answers. */
  asked: readonly number[];
}

/** How far a response got on its way; what the outbox keeps of it as `known`. */
export enum AddonModFeedbackProgress {
  PagesSent = 2,
  /** The last page is on its way, and the site has an unfinished response until that arrives. */
  LastSent = 1,
  LastSentAlone = 0,
}

type Entry = CoreOutboxEntry<AddonModFeedbackStoredResponse>;

export const FEEDBACK_OUTBOX = new CoreOutbox<AddonModFeedbackStoredResponse>('AddonModFeedback');

/** The answers that a site doesn't have yet. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackOfflineProvider {
  /** Whether answers wait, also those that the site refused. */
  hasAnswers(feedbackId: number, siteId?: string): Promise<boolean> {
    return FEEDBACK_OUTBOX.has(feedbackId, siteId);
  }

  /** The response that the user goes on with: an unfinished one, or one that the site didn't take. */
  async getResponse(feedbackId: number, siteId?: string): Promise<Entry | undefined> {
    return (await FEEDBACK_OUTBOX.list(feedbackId, siteId)).findLast(({ refusal, data, known }) =>
      // Where the site had newer answers, nothing was sent: those count, and the refused ones stay beside them.
      refusal === undefined ? data.nextPage !== undefined : known.length > 0,
    );
  }

  /** Whether a submitted response waits. What the site has of an unfinished one belongs to it. */
  async isSubmitted(feedbackId: number, siteId?: string): Promise<boolean> {
    return (await FEEDBACK_OUTBOX.list(feedbackId, siteId)).some(
      ({ refusal, data }) => refusal === undefined && data.nextPage === undefined,
    );
  }

  /** By the ids of their items. */
  async getAnswers(feedbackId: number, siteId?: string): Promise<Map<number, string>> {
    const response = await this.getResponse(feedbackId, siteId);
    return answersIn(response?.data.pages.flatMap(({ fields }) => fields) ?? []);
  }

  /** A page as the outbox takes it: with the others that still wait. */
  async toChange(
    feedbackId: number,
    { courseId, cmId }: { courseId: number; cmId: number },
    page: number,
    items: readonly AddonModFeedbackFormItem[],
    { asked, nextPage, basedOn }: AddonModFeedbackStep,
  ): Promise<CoreOutboxChange<AddonModFeedbackStoredResponse>> {
    const former = await this.getResponse(feedbackId);
    const written = items.flatMap((item) => {
      const answer = item.template === 'label' || item.template === 'captcha' ? '' : answerOf(item);
      return answer ? `<p><strong>${item.name}</strong><br>${printAnswer(item, answer)}</p>` : [];
    });
    const pages = [
      // Pages that are no longer asked after these answers would be taken for another response.
      ...(former?.data.pages.filter((one) => one.page !== page && asked.includes(one.page)) ?? []),
      { page, fields: fieldsOf(items), written },
    ].sort((a, b) => a.page - b.page);
    const isWaiting = former && former.refusal === undefined;
    return {
      item: feedbackId,
      // It takes the place of what the site refused: the form began with that.
      key: former?.key ?? Date.now(),
      data: {
        courseId,
        cmId,
        pages,
        nextPage,
        basedOn: isWaiting ? (former.maybeSent ? undefined : former.data.basedOn) : basedOn,
      },
      about: { courseId, cmId, written: pages.flatMap((one) => one.written), isWhole: true },
    };
  }
}

export class AddonModFeedbackOffline extends makeSingleton(AddonModFeedbackOfflineProvider) {}
