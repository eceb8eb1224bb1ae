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
   * @param stored Called when the device has it.
   * @returns What the site says to it; nothing while it waits.
   */
  async savePages(
    change: CoreOutboxChange<AddonModFeedbackStoredResponse>,
    stored?: () => void,
  ): Promise<Partial<AddonModFeedbackPageReply> | undefined> {
    const siteId = CoreSites.instance.getCurrentSiteId();
    const reply = replyKey(change.item, siteId);
    this.replies.delete(reply);
    await this.outbox.put(change, siteId);
    stored?.();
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
    const [first, ...others] = data.pages;
    // Where nobody answers twice, the site itself refuses what comes too late.
    const mayRepeat = data.isRepeatable !== false;
    const unfinished = mayRepeat || data.basedOn !== undefined ? await this.getTimeOfUnfinished(entry, siteId) : 0;
    const hasChanged = !!unfinished && data.basedOn !== undefined && unfinished !== data.basedOn;
    if ((hasChanged && !maybeSent) || (mayRepeat && !unfinished && first.page > 0)) {
      throw new CoreUnsendableError(Translate.instance.instant('addon.mod_feedback.answerschangedonsite'));
    }
    for (const page of data.pages) {
      if (data.isComplete && page === data.pages.at(-1)) {
        const isKept = !!unfinished || others.length > 0 || (mayRepeat && (await this.keepUnfinished(entry, siteId)));
        await this.outbox.markSending({ ...entry, known: [Number(isKept)] }, siteId);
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

  /**
   * Where one can answer again, only this tells whether the last page has arrived: before, the site has an unfinished
   * response, and afterwards none.
   */
  protected override async hasArrived(entry: Entry, siteId: string): Promise<boolean> {
    const { item, key, data } = entry;
    const [isKept] = (await this.outbox.get(item, key!, siteId))?.known ?? [];
    if (isKept === undefined) {
      // The last page wasn't on its way yet. Those before it can be sent twice.
      return false;
    }
    const options = { cmId: data.cmId, readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    const { cansubmit } = await AddonModFeedback.instance.getAccessRights(Number(item), options);
    return !cansubmit || (!!isKept && !(await this.getTimeOfUnfinished(entry, siteId)));
  }

  /** Of a response on one page, the site has nothing unfinished: it gets the page as such first. Gives whether it has. */
  private async keepUnfinished(entry: Entry, siteId: string): Promise<boolean> {
    const [{ page, fields }] = entry.data.pages;
    // Whoever proves to be a person does so only once.
    const unfinished = { page, fields: fields.filter(({ name }) => !/captcha/.test(name)), goPrevious: true };
    await ignoreErrors(AddonModFeedback.instance.processPage(Number(entry.item), unfinished, siteId));
    return !!(await this.getTimeOfUnfinished(entry, siteId));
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
