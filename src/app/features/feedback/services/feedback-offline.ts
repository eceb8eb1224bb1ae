import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModFeedbackFormItem, answerOf, answersIn, fieldsOf, printAnswer } from './feedback-items';
import type { AddonModFeedbackField } from './feedback-records';

/** A page that was filled in. */
export interface AddonModFeedbackStoredPage {
  page: number;
  fields: readonly AddonModFeedbackField[];
  /** The user went back from it: it needn't be complete. */
  goPrevious: boolean;
  /** The questions and answers in words, in HTML. */
  written: readonly string[];
}

/** What a site doesn't have yet of a response. */
export interface AddonModFeedbackStoredResponse {
  courseId: number;
  cmId: number;
  /** In the order of the form. */
  pages: readonly AddonModFeedbackStoredPage[];
  /** Where the user goes on; absent behind the last page. */
  nextPage?: number;
  /** The last page is among them. */
  isComplete: boolean;
  /**
   * The user may answer again: once this is complete, it is handed in, and the next answers are another response. Absent
   * where the site doesn't say it.
   */
  isRepeatable?: boolean;
  /**
   * When the response on the site was last changed, as far as the device knew; 0 for never. Absent when it needn't be
   * looked at: the user had the newest one before them.
   */
  basedOn?: number;
}

/** Where a page leads. */
export interface AddonModFeedbackStep extends Pick<AddonModFeedbackStoredResponse, 'isRepeatable'> {
  goPrevious: boolean;
  nextPage?: number;
  basedOn?: number;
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

  /** The response that will be sent, and can still be changed. */
  async getResponse(feedbackId: number, siteId?: string): Promise<Entry | undefined> {
    return (await getWaiting(feedbackId, siteId)).find((entry) => !isHandedIn(entry));
  }

  /** Whether a response waits that can't be changed any more. What the site has of an unfinished one belongs to it. */
  async isHandedIn(feedbackId: number, siteId?: string): Promise<boolean> {
    return (await getWaiting(feedbackId, siteId)).some(isHandedIn);
  }

  /** By the ids of their items. */
  async getAnswers(feedbackId: number, siteId?: string): Promise<Map<number, string>> {
    const response = await this.getResponse(feedbackId, siteId);
    return answersIn(response?.data.pages.flatMap(({ fields }) => fields) ?? []);
  }

  /** A page as the outbox takes it: with those before it that still wait. */
  async toChange(
    feedbackId: number,
    { courseId, cmId }: { courseId: number; cmId: number },
    page: number,
    items: readonly AddonModFeedbackFormItem[],
    { goPrevious, nextPage, basedOn, isRepeatable }: AddonModFeedbackStep,
  ): Promise<CoreOutboxChange<AddonModFeedbackStoredResponse>> {
    const former = await this.getResponse(feedbackId);
    const written = items.flatMap((item) => {
      const answer = item.template === 'label' || item.template === 'captcha' ? '' : answerOf(item);
      return answer ? `<p><strong>${item.name}</strong><br>${printAnswer(item, answer)}</p>` : [];
    });
    // Pages that are no longer asked after these answers would be taken for another response.
    const isStillAsked = (other: number): boolean =>
      other < page || (other > page && (goPrevious || (nextPage !== undefined && other >= nextPage)));
    const pages = [
      ...(former?.data.pages.filter((one) => isStillAsked(one.page)) ?? []),
      { page, fields: fieldsOf(items), goPrevious, written },
    ].sort((a, b) => a.page - b.page);
    return {
      item: feedbackId,
      // What the site has refused stays beside it.
      key: former?.key ?? Date.now(),
      data: {
        courseId,
        cmId,
        pages,
        nextPage,
        isComplete: (!goPrevious && nextPage === undefined) || !!former?.data.isComplete,
        isRepeatable,
        basedOn: former ? (former.maybeSent ? undefined : former.data.basedOn) : basedOn,
      },
      about: { courseId, cmId, written: pages.flatMap((one) => one.written), isWhole: true },
    };
  }
}

export class AddonModFeedbackOffline extends makeSingleton(AddonModFeedbackOfflineProvider) {}

async function getWaiting(feedbackId: number, siteId?: string): Promise<Entry[]> {
  return (await FEEDBACK_OUTBOX.list(feedbackId, siteId)).filter(({ refusal }) => refusal === undefined);
}

const isHandedIn = ({ data }: Entry): boolean => data.isComplete && data.isRepeatable === true;
