import { ElementRef, Injectable, signal } from '@angular/core';
import { CoreFileUploader } from '@/services/file-uploader';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonModForumProvider } from './forum';
import { AddonModForumHelper } from './forum-helper';
import { AddonModForumOffline, AddonModForumOfflineReply, FORUM_OUTBOX, repliesOf, replyChange } from './forum-offline';
import type { AddonModForumPost, AddonModForumReplyData } from './forum-records';
import { AddonModForumSync } from './forum-sync';

/** Where the replies of a page belong. */
export type AddonModForumReplyPlace = Pick<AddonModForumOfflineReply, 'forumId' | 'cmId' | 'courseId' | 'discussionId'>;

const closed = (): AddonModForumReplyData => ({
  replyingTo: 0,
  isEditing: false,
  subject: '',
  message: null,
  files: [],
  isprivatereply: false,
});

/** The reply that is being written in a discussion: one for all posts, so only one form is open at a time. */
@Injectable()
export class AddonModForumReplyForm {
  readonly replyData = signal(closed());
  /** What the form showed first. */
  readonly originalData = signal(closed());
  /** The post below which the form stands, while one of the site is being answered. */
  readonly answered = signal<AddonModForumPost | undefined>(undefined);

  /** Ends when the discussion shows what was saved last. Its page sets it; until then the overlay stays. */
  shown: Promise<unknown> = Promise.resolve();

  /** The form on the screen, while there is one. */
  element?: ElementRef<HTMLElement>;

  /** Held while a post of the site is being changed. */
  readonly editing = new CoreSyncPageBlock();

  private readonly block = new CoreSyncPageBlock();
  private readonly site = CoreSites.instance.getCurrentSite()!;
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  /** Opens the form under a post; with the reply that already waits for the network, when there is one. */
  async showReplyForm(post: AddonModForumPost, place: AddonModForumReplyPlace): Promise<void> {
    if (this.replyData().replyingTo === post.id && !this.replyData().isEditing) {
      return;
    }
    if (await this.cancel()) {
      const hasReply = await AddonModForumOffline.instance.getReply(place.forumId, place.discussionId, post.id);
      if (hasReply) {
        await this.editReply(post.id, place);
      } else {
        this.open({ replyingTo: post.id, subject: post.replysubject });
        this.answered.set(post);
        await this.restorePrivacy();
      }
    }
  }

  /** Opens the form for a reply that waits on the device, by the post that it answers. */
  async editReply(postId: number, { forumId, discussionId }: AddonModForumReplyPlace): Promise<void> {
    if (!(await this.cancel())) {
      return;
    }
    // Should it be sent just now, there is nothing left to edit. A slow site takes its time for that.
    const loading = await CoreDomUtils.instance.showModalLoading();
    await this.block.take(AddonModForumProvider.COMPONENT, repliesOf(forumId, discussionId));
    const entry = await AddonModForumOffline.instance.getReply(forumId, discussionId, postId, this.siteId);
    void loading.dismiss();
    if (!entry) {
      this.block.release();
      void CoreDomUtils.instance.showErrorModal('addon.mod_forum.alreadyposted', true);
      return;
    }
    const { subject, message, isPrivate } = entry.data.reply;
    const files = await FORUM_OUTBOX.getFiles(entry, this.siteId);
    this.open({ replyingTo: postId, isEditing: true, subject, message, files, isprivatereply: isPrivate });
    await this.restorePrivacy();
  }

  /** The editor brings a text back that was never sent: what was meant for one person must not be for all then. */
  changePrivacy(isprivatereply: boolean): void {
    this.replyData.update((data) => ({ ...data, isprivatereply }));
    void ignoreErrors(this.site.setLocalSiteConfig(this.privacyName(), Number(isprivatereply)));
  }

  hasChanged(): boolean {
    const [data, original] = [this.replyData(), this.originalData()];
    return (
      data.isprivatereply !== original.isprivatereply || AddonModForumHelper.instance.hasPostDataChanged(data, original)
    );
  }

  /**
   * Stores the reply, and sends it if that is possible. Gives why the site refused it, if it did: the reply stays in
   * the discussion then, marked.
   */
  async reply(place: AddonModForumReplyPlace): Promise<string | undefined> {
    const { replyingTo, isEditing, subject, message, isprivatereply, files } = this.replyData();
    const reply = { ...place, postId: replyingTo, subject, message: message ?? '', isPrivate: isprivatereply };
    const change = replyChange(reply, files.length || isEditing ? files : undefined);

    await this.block.hold(FORUM_OUTBOX.put(change, this.siteId));
    this.block.release();
    // Leaving costs nothing any more, should the session end now for example.
    this.originalData.set(this.replyData());
    // Nor is the text a draft: after the app was closed it would be offered as one that was never sent.
    CoreDomUtils.instance.triggerFormSubmittedEvent(this.element, false, this.siteId);
    const waiting = await AddonModForumSync.instance.sendNow(change, this.siteId);
    this.close();
    return waiting?.refusal;
  }

  /** Closes the form. Asks first when that costs a text; false when the user goes on writing. */
  async cancel(): Promise<boolean> {
    const question: string = Translate.instance.instant('core.confirmcanceledit');
    if (this.hasChanged() && !(await promiseWorks(CoreDomUtils.instance.showConfirm(question)))) {
      return false;
    }
    this.discard();
    return true;
  }

  /** Closes the form without a question: the text is given up. */
  discard(): void {
    CoreDomUtils.instance.triggerFormCancelledEvent(this.element, this.siteId);
    void CoreFileUploader.instance.clearTmpFiles(this.replyData().files);
    this.close();
  }

  private async restorePrivacy(): Promise<void> {
    const { replyingTo, isprivatereply } = this.replyData();
    const kept = await this.site.getLocalSiteConfig(this.privacyName(), Number(isprivatereply));
    if (this.replyData().replyingTo === replyingTo) {
      this.replyData.update((data) => ({ ...data, isprivatereply: !!kept }));
    }
  }

  private privacyName(): string {
    return `AddonModForumReplyIsPrivate:${this.replyData().replyingTo}`;
  }

  private close(): void {
    this.block.release();
    void ignoreErrors(this.site.deleteSiteConfig(this.privacyName()));
    this.open({});
  }

  private open(data: Partial<AddonModForumReplyData>): void {
    this.answered.set(undefined);
    this.replyData.set({ ...closed(), ...data });
    this.originalData.set({ ...this.replyData(), files: [...this.replyData().files] });
  }
}
