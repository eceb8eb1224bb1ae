import { CoreFileUploader } from '@/services/file-uploader';
import type { CoreSyncPageBlock } from '@/services/sync/page-block';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { openModalForOutcome } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import { AddonModForum, AddonModForumProvider } from './forum';
import {
  AddonModForumOffline,
  AddonModForumOfflineEdit,
  FORUM_OUTBOX,
  editChange,
  keyOfEdit,
  repliesOf,
} from './forum-offline';
import type { AddonModForumEditedPost, AddonModForumPost, AddonModForumRecord } from './forum-records';
import { AddonModForumSync } from './forum-sync';
import { hasEdit, isChangedByOthers, versionOf } from './post-versions';
import type { AddonModForumReplyPlace } from './reply-form';

/** How the form closes when the user prefers what somebody else has made of the post. */
export const KEEPS_OTHER_TEXT = 'keeps-other-text';

/** A post that is being changed. */
interface Draft {
  /** As the form shows it first. */
  post: AddonModForumEditedPost;
  /** What closing the form costs nothing of. */
  original: AddonModForumEditedPost;
  /** What somebody else has made of it since the user changed it. */
  other?: AddonModForumPost;
  seen: Pick<AddonModForumOfflineEdit, 'basedOn' | 'sentBefore'>;
  /** Files of it wait on the device. */
  hasOwnFiles: boolean;
}

/**
 * Lets the user change a post that is on the site. What is saved stays on the device until the site has it. When
 * somebody else has changed the post meanwhile, the user reads both texts and decides.
 */
export class AddonModForumPostEditor {
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly item: string;

  /**
   * @param block Of the page: what is being changed must not be sent.
   * @param show Shows the posts as they are now, under the overlay.
   */
  constructor(
    private readonly post: AddonModForumPost,
    private readonly place: AddonModForumReplyPlace,
    private readonly forum: AddonModForumRecord | undefined,
    private readonly block: CoreSyncPageBlock,
    private readonly show: () => Promise<unknown>,
  ) {
    this.item = repliesOf(place.forumId, place.discussionId);
  }

  async edit(): Promise<void> {
    try {
      let draft: Draft | undefined = await withOverlay(undefined, () => this.read());
      while (draft) {
        const { data, role } = await this.openForm(draft);
        const known: Draft = draft;
        draft = undefined;
        if (data) {
          draft = await withOverlay('core.sending', () => this.save(known, data));
        } else if (role === KEEPS_OTHER_TEXT) {
          await withOverlay('core.sending', () => this.discard());
        } else if (known.other) {
          // The own text stays on the device, marked, until the user decides.
          void this.show();
        }
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errorgetpost', true);
    } finally {
      this.block.release();
    }
  }

  private async read(): Promise<Draft> {
    await this.block.take(AddonModForumProvider.COMPONENT, this.item);
    const { forumId, discussionId } = this.place;
    const waiting = await AddonModForumOffline.instance.getEdit(forumId, discussionId, this.post.id, this.siteId);
    // What is on the screen has gone through the site's filters: saving that would cost the other languages.
    const reading = AddonModForum.instance.getPostToEdit(this.post.id, this.siteId);
    if (!waiting) {
      const now = await reading;
      const { id, message, attachments: files } = now;
      const post = { id, subject: CoreTextUtils.instance.cleanTags(now.subject, true), message, files };
      return { post, original: post, seen: { basedOn: await versionOf(now) }, hasOwnFiles: false };
    }

    // It can be changed once more also while the site can't be asked.
    const now = await ignoreErrors(reading);
    const { edit } = waiting.data;
    const hasOwnFiles = !!waiting.filesId;
    const files = hasOwnFiles ? await FORUM_OUTBOX.getFiles(waiting, this.siteId) : (now ?? this.post).attachments;
    const post = { id: this.post.id, subject: edit.subject, message: edit.message, files };
    const isOwn = !now || (waiting.maybeSent && (await hasEdit(now, edit))) || !(await isChangedByOthers(now, edit));
    return {
      post,
      original: post,
      other: isOwn ? undefined : now,
      seen: now
        ? { basedOn: await versionOf(now) }
        : { basedOn: edit.basedOn, sentBefore: waiting.maybeSent ? edit : edit.sentBefore },
      hasOwnFiles,
    };
  }

  /** Gives what the form goes on with, when it does. */
  private async save(draft: Draft, post: AddonModForumEditedPost): Promise<Draft | undefined> {
    const { subject, message, files } = post;
    const { basedOn, sentBefore } = draft.seen;
    const hasNewFiles =
      draft.hasOwnFiles || CoreFileUploader.instance.areFileListDifferent(files, draft.original.files);
    const change = editChange(
      {
        ...this.place,
        postId: post.id,
        subject,
        message: message ?? '',
        basedOn,
        sentBefore: sentBefore && { subject: sentBefore.subject, message: sentBefore.message },
      },
      hasNewFiles ? files : undefined,
    );
    try {
      await this.block.hold(FORUM_OUTBOX.put(change, this.siteId));
    } catch (error) {
      // The device may be full. What was written is only in the form.
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errorpost', true);
      return { ...draft, post };
    }
    this.block.release();
    const waiting = await AddonModForumSync.instance.sendNow(change, this.siteId);
    if (waiting?.refusal !== undefined) {
      const next = await this.read();
      if (next.other) {
        return next;
      }
      void CoreDomUtils.instance.showErrorModal(waiting.refusal);
    }
    await this.show();
    return undefined;
  }

  private async discard(): Promise<void> {
    this.block.release();
    await AddonModForumSync.instance.discard(this.item, keyOfEdit(this.post.id), this.siteId);
    await this.show();
  }

  private async openForm({ post, original, other }: Draft): Promise<{ data?: AddonModForumEditedPost; role?: string }> {
    const { AddonModForumEditPostPage } = await import('../pages/edit-post/edit-post');
    const props = {
      post,
      original,
      other,
      component: AddonModForumProvider.COMPONENT,
      componentId: this.place.cmId,
      forum: this.forum,
    };
    const label: string = Translate.instance.instant('addon.mod_forum.yourreply');
    return (await openModalForOutcome<AddonModForumEditedPost>(AddonModForumEditPostPage, props, label)) ?? {};
  }
}

async function withOverlay<Result>(text: string | undefined, work: () => Promise<Result>): Promise<Result> {
  const loading = await CoreDomUtils.instance.showModalLoading(text, !!text);
  try {
    return await work();
  } finally {
    void loading.dismiss();
  }
}
