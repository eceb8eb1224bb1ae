import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreOutboxChange, CoreOutboxEntry, CoreUnsendableError } from '@/services/sync/outbox';
import { ignoreErrors } from '@/services/utils/utils/promises';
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

  protected async send(entry: Entry, siteId: string): Promise<void> {
    const { item, data, maybeSent } = entry;
    if (data.basedOn !== undefined && !maybeSent) {
      const changed = await this.getTimeOfUnfinished(entry, siteId);
      if (changed && changed !== data.basedOn) {
        throw goneOnElsewhere();
      }
    }
    for (const page of data.pages) {
      if (data.isComplete && page === data.pages.at(-1)) {
        await this.outbox.markSending(entry, siteId, [
          data.isRepeatable === false ? 0 : await this.keepUnfinished(entry, siteId),
        ]);
      }
      const reply = await AddonModFeedback.instance.processPage(Number(item), page, siteId);
      if (!page.goPrevious && !reply.completed && (reply.jumpto === null || reply.jumpto === page.page)) {
        throw new CoreUnsendableError(Translate.instance.instant('addon.mod_feedback.answersrefused'));
      }
      this.replies.set(replyKey(item, siteId), reply);
      if (reply.completed) {
        break;
      }
    }
  }

  protected override async hasArrived(entry: Entry, siteId: string): Promise<boolean> {
    const { item, key, data } = entry;
    // What was noted before the last page. All pages before it can be sent twice.
    const [unfinished] = (await this.outbox.get(item, key!, siteId))?.known ?? [];
    if (unfinished === undefined) {
      return false;
    }
    const options = { cmId: data.cmId, readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    const { cansubmit } = await AddonModFeedback.instance.getAccessRights(Number(item), options);
    return !cansubmit || (unfinished > 0 && !(await this.getTimeOfUnfinished(entry, siteId)));
  }

  /**
   * Where one can answer again, only this tells whether the last page has arrived: the site has an unfinished response
   * before, and none afterwards. When all is on one page, it gets that page as an unfinished one first.
   *
   * @returns When the unfinished response was last changed, in seconds; 0 when the site keeps none.
   */
  private async keepUnfinished(entry: Entry, siteId: string): Promise<number> {
    const { item, data } = entry;
    const [page, ...others] = data.pages;
    const time = await this.getTimeOfUnfinished(entry, siteId);
    if (time || others.length) {
      return time;
    }
    if (page.page > 0) {
      // The pages before this one were handed in at another device.
      throw goneOnElsewhere();
    }
    // Whoever proves to be a person does so only once.
    const fields = page.fields.filter(({ name }) => !/captcha/.test(name));
    await ignoreErrors(
      AddonModFeedback.instance.processPage(Number(item), { page: 0, fields, goPrevious: true }, siteId),
    );
    return this.getTimeOfUnfinished(entry, siteId);
  }

  private getTimeOfUnfinished({ item, data: { cmId } }: Entry, siteId: string): Promise<number> {
    const options = { cmId, readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    return AddonModFeedback.instance.getTimeOfUnfinished(Number(item), options);
  }
}

export class AddonModFeedbackSync extends makeSingleton(AddonModFeedbackSyncProvider) {}

function replyKey(item: string | number, siteId: string): string {
  return `${siteId} ${item}`;
}

function goneOnElsewhere(): CoreUnsendableError {
  return new CoreUnsendableError(Translate.instance.instant('addon.mod_feedback.answerschangedonsite'));
}
