import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreOutboxChange, CoreOutboxEntry, CoreUnsendableError } from '@/services/sync/outbox';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModFeedback, AddonModFeedbackPageReply } from './feedback';
import { AddonModFeedbackStoredResponse, FEEDBACK_OUTBOX } from './feedback-offline';

type Entry = CoreOutboxEntry<AddonModFeedbackStoredResponse>;

/** Sends responses, page by page. */
@Injectable({ providedIn: 'root' })
export class AddonModFeedbackSyncProvider extends CoreActivityOutboxSync<AddonModFeedbackStoredResponse> {
  /** What the site said to the last page, for the form that waits for it. */
  private readonly replies = new Map<string, AddonModFeedbackPageReply>();

  constructor() {
    super(FEEDBACK_OUTBOX, 'mod_feedback', 'addon_mod_feedback_auto_synced');
  }

  /**
   * Stores what was filled in, and sends it at once where that is possible. Fails with the site's reason when it refuses.
   *
   * @returns What the site says to it; nothing while it waits.
   */
  async savePages(
    change: CoreOutboxChange<AddonModFeedbackStoredResponse>,
  ): Promise<Partial<AddonModFeedbackPageReply> | undefined> {
    const siteId = CoreSites.instance.getCurrentSiteId();
    const reply = replyKey(change.item, siteId);
    this.replies.delete(reply);
    await this.outbox.put(change, siteId);
    const waiting = await this.sendNow(change, siteId);
    if (waiting?.refusal !== undefined) {
      if (change.data.pages.length === 1) {
        // The form still has it. Earlier pages are nowhere else.
        await this.outbox.remove(waiting, siteId);
      }
      throw new CoreError(waiting.refusal);
    }
    return waiting ? undefined : (this.replies.get(reply) ?? {});
  }

  protected placeOf({ data }: Entry): AddonModFeedbackStoredResponse | undefined {
    return data.isComplete ? data : undefined;
  }

  protected getEventData(item: string): object {
    return { feedbackId: Number(item) };
  }

  protected async send({ item, data, maybeSent }: Entry, siteId: string): Promise<void> {
    const feedbackId = Number(item);
    if (data.basedOn !== undefined && !maybeSent) {
      const changed = await AddonModFeedback.instance.getTimeOfUnfinished(feedbackId, {
        cmId: data.cmId,
        readingStrategy: ReadingStrategy.OnlyNetwork,
        siteId,
      });
      if (changed && changed !== data.basedOn) {
        throw new CoreUnsendableError(Translate.instance.instant('addon.mod_feedback.answerschangedonsite'));
      }
    }
    for (const page of data.pages) {
      const reply = await AddonModFeedback.instance.processPage(feedbackId, page, siteId);
      if (!page.goPrevious && !reply.completed && (reply.jumpto === null || reply.jumpto === page.page)) {
        throw new CoreUnsendableError(Translate.instance.instant('addon.mod_feedback.answersrefused'));
      }
      this.replies.set(replyKey(item, siteId), reply);
      if (reply.completed) {
        break;
      }
    }
  }

  protected override async hasArrived({ item, data }: Entry, siteId: string): Promise<boolean> {
    // Other pages than the last one can be sent twice.
    const options = { cmId: data.cmId, readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    return (
      data.isComplete &&
      (!(await AddonModFeedback.instance.getAccessRights(Number(item), options)).cansubmit ||
        // Where one can answer again: of several pages, the first ones were there before the last one was sent.
        (data.pages.length > 1 && !(await AddonModFeedback.instance.getTimeOfUnfinished(Number(item), options))))
    );
  }
}

export class AddonModFeedbackSync extends makeSingleton(AddonModFeedbackSyncProvider) {}

function replyKey(item: string | number, siteId: string): string {
  return `${siteId} ${item}`;
}
