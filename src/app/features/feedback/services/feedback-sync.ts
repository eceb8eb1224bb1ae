import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreOutboxChange, CoreOutboxEntry, CoreUnsendableError } from '@/services/sync/outbox';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModFeedback, AddonModFeedbackPageReply } from './feedback';
import { AddonModFeedbackProgress, AddonModFeedbackStoredResponse, FEEDBACK_OUTBOX } from './feedback-offline';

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
   * Stores what was filled in, and sends it at once where that is possible. Fails with the site's reason when it
   * refuses; the form begins with it the next time.
   *
   * @param stored Called when the device has it.
   * @returns What the site says to it; nothing while it waits.
   */
  async savePages(
    change: CoreOutboxChange<AddonModFeedbackStoredResponse>,
    siteId: string,
    stored?: () => void,
  ): Promise<Partial<AddonModFeedbackPageReply> | undefined> {
    const reply = replyKey(change.item, siteId);
    this.replies.delete(reply);
    await this.outbox.put(change, siteId);
    stored?.();
    const waiting = await this.sendNow(change, siteId);
    if (waiting?.refusal !== undefined) {
      throw new CoreError(waiting.refusal);
    }
    return waiting ? undefined : (this.replies.get(reply) ?? {});
  }

  protected placeOf({ data }: Entry): AddonModFeedbackStoredResponse | undefined {
    return data.nextPage === undefined ? data : undefined;
  }

  protected getEventData(item: string): object {
    return { feedbackId: Number(item) };
  }

  protected async send(entry: Entry, siteId: string): Promise<void> {
    const { item, data } = entry;
    const { pages, nextPage, basedOn } = data;
    // What the site has may be an earlier try.
    const isOwn = entry.maybeSent || entry.known.length > 0;
    // Where nobody answers twice, the site itself refuses what comes too late.
    const mayRepeat = await this.mayRepeat(entry, siteId);
    const unfinished = mayRepeat || basedOn !== undefined ? await this.getTimeOfUnfinished(entry, siteId) : 0;
    const hasChanged = !!unfinished && basedOn !== undefined && unfinished !== basedOn;
    if ((hasChanged && !isOwn) || (mayRepeat && !unfinished && pages[0].page > 0)) {
      throw new CoreUnsendableError(Translate.instance.instant('addon.mod_feedback.answerschangedonsite'));
    }
    await this.outbox.markSending({ ...entry, known: [AddonModFeedbackProgress.PagesSent] }, siteId);
    for (const page of pages) {
      const isLast = nextPage === undefined && page === pages.at(-1);
      if (isLast) {
        const isKept = !!unfinished || pages.length > 1 || (mayRepeat && (await this.keepUnfinished(entry, siteId)));
        const { LastSent, LastSentAlone } = AddonModFeedbackProgress;
        await this.outbox.markSending({ ...entry, known: [isKept ? LastSent : LastSentAlone] }, siteId);
      }
      // Where the user has yet to go on, a page needn't be complete.
      const goPrevious = nextPage !== undefined && page.page >= nextPage;
      const reply = await AddonModFeedback.instance.processPage(Number(item), { ...page, goPrevious }, siteId);
      const isTaken = reply.completed || goPrevious || (reply.jumpto !== null && reply.jumpto !== page.page && !isLast);
      if (!isTaken) {
        throw new CoreUnsendableError(Translate.instance.instant('addon.mod_feedback.answersrefused'));
      }
      this.replies.set(replyKey(item, siteId), reply);
      if (reply.completed) {
        break;
      }
    }
  }

  /** Whoever tries again what was refused must know how far it got. */
  protected override async findSame({ known }: Entry): Promise<readonly number[]> {
    return known;
  }

  /**
   * Where one can answer again, only this tells whether the last page has arrived: before, the site has an unfinished
   * response, and afterwards none.
   */
  protected override async hasArrived(entry: Entry, siteId: string): Promise<boolean> {
    const { item, key, data } = entry;
    const [progress = AddonModFeedbackProgress.PagesSent] = (await this.outbox.get(item, key!, siteId))?.known ?? [];
    if (progress === AddonModFeedbackProgress.PagesSent) {
      // Pages before the last one can be sent twice.
      return false;
    }
    const options = { cmId: data.cmId, readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    const { cansubmit } = await AddonModFeedback.instance.getAccessRights(Number(item), options);
    const wasKept = progress === AddonModFeedbackProgress.LastSent;
    return !cansubmit || (wasKept && !(await this.getTimeOfUnfinished(entry, siteId)));
  }

  /** Of a response on one page, the site has nothing unfinished: it gets the page as such first. Gives whether it has. */
  private async keepUnfinished(entry: Entry, siteId: string): Promise<boolean> {
    const [{ page, fields }] = entry.data.pages;
    // Whoever proves to be a person does so only once.
    const unfinished = { page, fields: fields.filter(({ name }) => !/captcha/.test(name)), goPrevious: true };
    await ignoreErrors(AddonModFeedback.instance.processPage(Number(entry.item), unfinished, siteId));
    return !!(await this.getTimeOfUnfinished(entry, siteId));
  }

  /** Unless the site says that one can't. */
  private async mayRepeat({ data: { courseId, cmId } }: Entry, siteId: string): Promise<boolean> {
    const feedback = await ignoreErrors(AddonModFeedback.instance.getFeedbackByModule(courseId, cmId, { siteId }));
    return !!(feedback?.multiple_submit ?? true);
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
