/*
 * Shows one post and carries out what is chosen for it: reply, edit, delete or discard. The reply
 * form is state from outside that other posts can use too, so each post only computes whether the
 * form stands with it. After a change the post doesn't alter its own data; it emits `onPostChange`
 * or triggers an event, and new data comes in through the inputs.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCanceledError } from '@/classes/errors';
import { CoreFilesComponent } from '@/components/files/files';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreRatingAggregateComponent, CoreRatingInfo, CoreRatingRateComponent } from '@/features/rating';
import { CoreTag, CoreTagListComponent } from '@/features/tag';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreDomUtils, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { openPopover } from '@/singletons/popover';
import { AddonModForum, AddonModForumProvider } from '../../services/forum';
import { keyOfEdit, repliesOf } from '../../services/forum-offline';
import type {
  AddonModForumAccessInformation,
  AddonModForumChangeDiscussionEventData,
  AddonModForumDiscussion,
  AddonModForumPost,
  AddonModForumRecord,
} from '../../services/forum-records';
import { AddonModForumSync } from '../../services/forum-sync';
import { AddonModForumReplyForm, AddonModForumReplyPlace } from '../../services/reply-form';
import type { AddonForumPostAction } from '../post-options-menu/post-options-menu';
import { AddonModForumReplyFormComponent } from '../reply-form/reply-form';

/** One post of a discussion, with the form that answers it. */
@Component({
  selector: 'addon-mod-forum-post',
  imports: [
    AddonModForumReplyFormComponent,
    CoreFilesComponent,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreNotSentComponent,
    CoreRatingAggregateComponent,
    CoreRatingRateComponent,
    CoreTagListComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './post.html',
  styleUrl: './post.css',
})
export class AddonModForumPostComponent {
  readonly post = input.required<AddonModForumPost>();
  readonly courseId = input.required<number>();
  readonly discussionId = input.required<number>();
  /** Only with the first post: it shows what is special about the discussion. */
  readonly discussion = input<AddonModForumDiscussion>();
  readonly component = input.required<string>();
  /** The number of the forum's module. */
  readonly componentId = input.required<number>();
  /** Whether unread posts are marked. */
  readonly trackPosts = input(false);
  readonly forum = input<AddonModForumRecord>();
  readonly accessInfo = input<AddonModForumAccessInformation>();
  /** Of the post that it answers. */
  readonly parentSubject = input<string>();
  readonly ratingInfo = input<CoreRatingInfo>();

  /** The posts of the discussion have changed. */
  readonly onPostChange = output<void>();

  /**
   * Posts of the site have ids above 0; a reply that is only on the device doesn't.
   */
  protected readonly isSent = computed(() => this.post().id > 0);
  /**
   * True for an unsent reply, and also for a post of the site with an edit that is still on the
   * device.
   */
  protected readonly waits = computed(() => !this.isSent() || !!this.post().isEdited);
  /** A subject that says no more than that this is an answer would be read again and again. */
  protected readonly displaySubject = computed(() => {
    const { parentid, subject } = this.post();
    // The first post has no parent and keeps its subject. Below "Trip", the subject "Re: Trip" is
    // hidden, but "Re: Boat" is shown.
    return !parentid || ownSubject(subject) !== ownSubject(this.parentSubject() ?? '');
  });
  protected readonly tagsEnabled = CoreTag.instance.areTagsAvailable();
  /** Without its forum a stored reply would not be found again. */
  protected readonly canReply = computed(
    () => !!this.forum() && this.isSent() && this.post().capabilities.reply && !this.post().isprivatereply,
  );
  /**
   * Without a forum `forumId` is 0; `canReply` is false in that case.
   */
  protected readonly place = computed<AddonModForumReplyPlace>(() => ({
    forumId: this.forum()?.id ?? 0,
    cmId: this.componentId(),
    courseId: this.courseId(),
    discussionId: this.discussionId(),
  }));

  private readonly replyForm = inject(AddonModForumReplyForm);
  /**
   * For an unsent reply the form names the post that is answered, not the reply itself. With
   * `replyingTo` 12, the form stands with post 12 while a new answer is written, and with the
   * unsent reply to 12 while that one is edited.
   */
  protected readonly isReplying = computed(() => {
    const { replyingTo, isEditing } = this.replyForm.replyData();
    return this.isSent()
      ? !isEditing && replyingTo === this.post().id
      : isEditing && replyingTo === this.post().parentid;
  });

  protected showReplyForm(): void {
    void this.replyForm.showReplyForm(this.post(), this.place());
  }

  protected async showOptionsMenu(event: Event): Promise<void> {
    const action = await openPopover<AddonForumPostAction>(
      async () => (await import('../post-options-menu/post-options-menu')).AddonForumPostOptionsMenuComponent,
      { post: this.post(), canStore: !!this.forum() },
      event,
    );
    // If the menu closes without a choice, none of the branches applies and nothing happens.
    if (action === 'edit') {
      // A post of the site has an editor of its own. An unsent reply goes back into the reply form
      // and is looked up by the post that it answers.
      await (this.isSent() ? this.editPost() : this.replyForm.editReply(this.post().parentid, this.place()));
    } else if (action === 'delete') {
      await this.deletePost();
    } else if (action === 'discard') {
      await this.discardText();
    }
  }

  private async editPost(): Promise<void> {
    const { AddonModForumPostEditor } = await import('../../services/edit-post');
    // Given to the editor to call. `shown` is read after the emit because listeners run at once
    // and may have put a new promise there.
    const show = (): Promise<unknown> => {
      this.onPostChange.emit();
      return this.replyForm.shown;
    };
    await new AddonModForumPostEditor(this.post(), this.place(), this.forum(), this.replyForm.editing, show).edit();
  }

  private async deletePost(): Promise<void> {
    // Post and place are read before the question, so that what is deleted is what the user was
    // asked about, even if the inputs change meanwhile.
    const post = this.post();
    const { forumId, cmId, discussionId } = this.place();
    try {
      // A post without a parent begins the discussion, so the question is then about the whole
      // discussion.
      await CoreDomUtils.instance.showDeleteConfirm(
        post.parentid ? 'addon.mod_forum.confirmdeletepost' : 'addon.mod_forum.confirmdeletediscussion',
      );
      const change: AddonModForumChangeDiscussionEventData = { forumId, cmId, discussionId, deleted: true, post };
      // Read before the request, so the event names the site on which the deletion began, even if
      // the user changes sites during the wait.
      const siteId = CoreSites.instance.getCurrentSiteId();
      const loading = await CoreDomUtils.instance.showModalLoading('core.deleting', true);
      try {
        await AddonModForum.instance.deletePost(post.id);
        // Triggered only once the site has deleted the post; a failure skips it and goes to the
        // `catch` below.
        CoreEvents.trigger(AddonModForumProvider.CHANGE_DISCUSSION_EVENT, change, siteId);
        await this.replyForm.shown;
      } finally {
        // Also after a failure, or the loading sign would stay on the screen.
        void loading.dismiss();
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errordelete', true);
      // After a cancelled question nothing was sent, so there is nothing to read again.
      if (!(error instanceof CoreCanceledError)) {
        // It may be gone all the same: an answer can get lost, and others delete too.
        this.onPostChange.emit();
      }
    }
  }

  private async discardText(): Promise<void> {
    try {
      await CoreDomUtils.instance.showConfirm(
        Translate.instance.instant('addon.mod_forum.confirmdiscard'),
        undefined,
        Translate.instance.instant('core.discard'),
      );
      const { forumId, discussionId } = this.place();
      // An edit is stored under a key made from the post's own id, an unsent reply under the id of
      // the post that it answers. The wrong key would miss the text or hit another one.
      const key = this.isSent() ? keyOfEdit(this.post().id) : this.post().parentid;
      await AddonModForumSync.instance.discard(repliesOf(forumId, discussionId), key);
      // Reached only when the text was discarded; a cancelled question or a failure leaves the
      // list as it is.
      this.onPostChange.emit();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errordelete', true);
    }
  }
}

/** Without the "Re:" in front, in whatever language. */
function ownSubject(subject: string): string {
  const start: string = Translate.instance.instant('addon.mod_forum.re');
  let text = CoreTextUtils.instance.cleanTags(subject, true).trim();
  for (const prefix of [start, 'Re:']) {
    // Repeated, since answers to answers pile up prefixes: "Re: Re: Trip" becomes "Trip". Trimming
    // after each cut lets the next prefix stand at the start again.
    while (text.startsWith(prefix)) {
      text = text.slice(prefix.length).trim();
    }
  }
  return text;
}
