import { Component, computed, inject, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonCard } from '@ionic/angular/ion-card';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreFabDirective } from '@/directives/fab';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreRatingOffline } from '@/features/rating';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreTimeAgoPipe } from '@/pipes/time-ago';
import { CoreGroups } from '@/services/groups';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import { openPopover } from '@/singletons/popover';
import { withChange } from '../../services/discussion-state';
import { AddonModForum, AddonModForumProvider } from '../../services/forum';
import { readWhatWritersNeed } from '../../services/forum-download';
import { AddonModForumHelper } from '../../services/forum-helper';
import { AddonModForumOffline } from '../../services/forum-offline';
import type {
  AddonModForumChangeDiscussionEventData,
  AddonModForumDiscussion,
  AddonModForumEventData,
  AddonModForumRecord,
  AddonModForumSortOrder,
  AddonModForumSyncedEventData,
  AddonModForumViewDiscussionEventData,
} from '../../services/forum-records';
import { AddonModForumSyncProvider, syncOfForum } from '../../services/forum-sync';

/** A discussion or a reply that the site doesn't have, as the list shows it. */
interface Unsent {
  id: number;
  /** What it opens, as `selectedDiscussion` names it. */
  opens: number;
  /** The post that a reply answers. */
  answers?: number;
  /** HTML. */
  subject: string;
  userid: number;
  userfullname?: string;
  userpictureurl?: string;
  groupname?: string;
  refusal?: string;
  /** It was sent, and no answer has come yet. */
  maybeSent: boolean;
}

/** In which the user likes the list: for all forums of the site. */
const ORDER_SETTING = 'AddonModForumListOrder';

/** The screen of a forum: its discussions, those that wait for the network first. */
@Component({
  selector: 'addon-mod-forum-index',
  imports: [
    CoreContextMenuItemComponent,
    CoreCourseModuleFrameComponent,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreNotSentComponent,
    CoreTimeAgoPipe,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonCard,
    IonFab,
    IonFabButton,
    IonIcon,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModForumIndexComponent extends CoreCourseActivityFrameComponent<AddonModForumRecord> {
  override readonly component = AddonModForumProvider.COMPONENT;
  override readonly refreshText = 'addon.mod_forum.refreshdiscussions';
  protected override readonly viewed = ['mod_forum_view_forum', 'forumid'] as const;
  protected override readonly sync = syncOfForum(() => this.module().id);
  /** The only discussion of such a forum begins with the same text. */
  override readonly displayDescription = computed(() => this.forum()?.type !== 'single');

  protected readonly forum = signal<AddonModForumRecord | undefined>(undefined);
  protected readonly discussions = signal<AddonModForumDiscussion[]>([]);
  protected readonly unsent = signal<Unsent[]>([]);
  /** What stands beside the list: the id of a discussion, the time of an unsent one below 0, or 0. */
  protected readonly selectedDiscussion = computed(() => {
    const { discussionId = 0, timeCreated = 0 } = this.panes.openPage()?.params ?? {};
    return Number(discussionId) || -Number(timeCreated);
  });

  protected readonly sortingAvailable = AddonModForum.instance.isSortingAvailable();
  protected readonly sortOrders = AddonModForum.instance.getSortOrders();
  protected readonly selectedSortOrder = signal<AddonModForumSortOrder | undefined>(undefined);
  protected readonly sortOrderSelectorExpanded = signal(false);

  protected readonly canLoadMore = signal(false);
  protected readonly loadMoreError = signal(false);
  protected readonly canAddDiscussion = signal(false);
  protected readonly canPin = signal(false);
  protected readonly availabilityMessage = signal('');
  protected readonly addDiscussionText = computed(() => {
    const keys: Record<string, string> = { qanda: 'addanewquestion', news: 'addanewtopic', blog: 'addanewtopic' };
    return `addon.mod_forum.${keys[this.forum()?.type ?? ''] ?? 'addanewdiscussion'}`;
  });
  protected readonly descriptionNote = computed(() => {
    const { numdiscussions } = this.forum() ?? {};
    return numdiscussions
      ? (Translate.instance.instant('addon.mod_forum.numdiscussions', { numdiscussions }) as string)
      : undefined;
  });

  private readonly panes = inject(CoreSplitViewComponent);
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /** How many pages of the list are shown. */
  private pages = 1;
  private reads = 0;

  constructor() {
    super();
    this.listen<AddonModForumEventData>(AddonModForumProvider.NEW_DISCUSSION_EVENT, async () => {
      // What waits on the device is there at once, however slow the site is.
      await ignoreErrors(this.showKnown());
      await this.reload();
    });
    this.listen<AddonModForumEventData>(AddonModForumProvider.REPLY_DISCUSSION_EVENT, () => this.reload());
    this.listen<AddonModForumChangeDiscussionEventData>(AddonModForumProvider.CHANGE_DISCUSSION_EVENT, (change) => {
      // At once; their order follows.
      this.discussions.update((discussions) =>
        discussions.map((one) => (one.discussion === change.discussionId ? withChange(one, change) : one)),
      );
      return this.reload();
    });
    this.listen<AddonModForumSyncedEventData>(AddonModForumSyncProvider.MANUAL_SYNCED, ({ source }) =>
      source === 'index' ? undefined : this.reload(),
    );
    this.listen<AddonModForumViewDiscussionEventData>(
      AddonModForumProvider.VIEW_DISCUSSION_EVENT,
      ({ discussion: id }) => {
        this.discussions.update((discussions) =>
          discussions.map((one) => (one.discussion === id && this.isOnline() ? { ...one, numunread: 0 } : one)),
        );
      },
    );
  }

  protected openDiscussion(
    discussionId: number,
    more: { discussion: AddonModForumDiscussion } | { postId: number },
  ): void {
    void this.panes.push('AddonModForumDiscussionPage', {
      discussionId,
      courseId: this.courseId(),
      cmId: this.module().id,
      forumId: this.forum()?.id,
      trackPosts: !!this.forum()?.istracked,
      ...more,
    });
  }

  protected openUnsent({ opens, answers }: Unsent): void {
    if (answers) {
      // In its discussion, which may be gone from the list: others delete too.
      this.openDiscussion(opens, { postId: -answers });
    } else {
      this.openNewDiscussion(-opens);
    }
  }

  /** @param timeCreated Of one that the site doesn't have yet. */
  protected openNewDiscussion(timeCreated?: number): void {
    void this.panes.push('AddonModForumNewDiscussionPage', {
      forumId: this.forum()?.id,
      courseId: this.courseId(),
      cmId: this.module().id,
      timeCreated,
    });
  }

  protected async showSortOrderSelector(): Promise<void> {
    const { AddonModForumSortOrderSelectorPage } = await import('../../pages/sort-order-selector/sort-order-selector');
    this.sortOrderSelectorExpanded.set(true);
    const chosen = await openModal<AddonModForumSortOrder>(
      AddonModForumSortOrderSelectorPage,
      { sortOrders: this.sortOrders, selected: this.selectedSortOrder()?.value },
      Translate.instance.instant('core.sort'),
    );
    this.sortOrderSelectorExpanded.set(false);
    if (chosen) {
      this.selectedSortOrder.set(chosen);
      this.pages = 1;
      void CoreSites.instance.getCurrentSite()?.setLocalSiteConfig(ORDER_SETTING, chosen.value);
      await this.showContent();
    }
  }

  protected async showOptionsMenu(event: Event, discussion: AddonModForumDiscussion): Promise<void> {
    await openPopover(
      async () =>
        (await import('../discussion-options-menu/discussion-options-menu')).AddonForumDiscussionOptionsMenuComponent,
      { discussion, canPin: this.canPin(), forum: this.forum() },
      event,
    );
  }

  protected async fetchMoreDiscussions(complete: () => void): Promise<void> {
    const forum = this.forum();
    const order = this.selectedSortOrder()?.value;
    try {
      if (forum) {
        const { discussions, canLoadMore } = await AddonModForum.instance.getDiscussions(forum, order, this.pages);
        // Another order may have been chosen meanwhile.
        if (order === this.selectedSortOrder()?.value) {
          this.pages++;
          this.discussions.update((shown) => withoutRepeats([...shown, ...discussions]));
          this.canLoadMore.set(canLoadMore);
        }
      }
      this.loadMoreError.set(false);
    } catch {
      this.loadMoreError.set(true);
    } finally {
      complete();
    }
  }

  protected override showKnown(): Promise<AddonModForumRecord> {
    return this.fetchContent({ readingStrategy: ReadingStrategy.OnlyCache });
  }

  protected override async fetchContent(options: CoreReadOptions = {}): Promise<AddonModForumRecord> {
    const read = ++this.reads;
    const forum = await AddonModForum.instance.getForum(this.courseId(), this.module().id, options);
    const order = await this.getSortOrder();
    const ratings = { component: 'mod_forum', ratingArea: 'post', contextLevel: 'module', instanceId: forum.cmid };
    const [lists, unsent, hasRatings, canAdd, access] = await Promise.all([
      this.fetchLists(forum, order?.value, options),
      this.fetchUnsent(forum, options),
      CoreRatingOffline.instance.hasRatings(ratings, this.siteId),
      ignoreErrors(AddonModForum.instance.canAddDiscussion(forum.id, { cmId: forum.cmid, ...options })),
      ignoreErrors(AddonModForum.instance.getAccessInformation(forum, options)),
    ]);
    if (read !== this.reads) {
      return forum; // A later one knows more.
    }
    const onSite = lists.flatMap(({ discussions }) => discussions);
    this.unsent.set(unsent.filter((one) => !isListed(one, onSite)));
    this.hasOffline.set(unsent.length > 0 || hasRatings);
    this.canAddDiscussion.set(forum.cancreatediscussions ?? !!canAdd?.status);
    this.canPin.set(!!canAdd?.canpindiscussions && AddonModForum.instance.isPinningAvailable());
    this.availabilityMessage.set(AddonModForumHelper.instance.getAvailabilityMessage(forum, access));
    if (!this.selectedSortOrder() || this.selectedSortOrder() === order) {
      this.selectedSortOrder.set(order);
      this.discussions.set(withoutRepeats(onSite));
      this.canLoadMore.set(!!lists.at(-1)?.canLoadMore);
      this.loadMoreError.set(false);
    }
    this.forum.set(forum);
    if (this.canAddDiscussion() && options.readingStrategy === undefined) {
      void readWhatWritersNeed(forum);
    }
    return forum;
  }

  protected override async invalidateContent(): Promise<void> {
    const forumId = this.forum()?.id ?? this.module().instance ?? 0;
    await Promise.allSettled([
      AddonModForum.instance.invalidateForumData(this.courseId()),
      AddonModForum.instance.invalidateDiscussionsList(forumId),
      AddonModForum.instance.invalidateAccessInformation(forumId),
      AddonModForum.instance.invalidateCanAddDiscussion(forumId),
      CoreGroups.instance.invalidateActivityGroupInfo(this.module().id),
    ]);
  }

  private listen<Data extends AddonModForumEventData>(event: string, callback: (data: Data) => unknown): void {
    listenToSite<Data>(event, (data) => {
      if (data.forumId === this.forum()?.id) {
        void callback(data);
      }
    });
  }

  private async reload(): Promise<void> {
    const forumId = this.forum()!.id;
    await Promise.allSettled([
      AddonModForum.instance.invalidateForumData(this.courseId()),
      AddonModForum.instance.invalidateDiscussionsList(forumId),
      AddonModForum.instance.invalidateCanAddDiscussion(forumId),
    ]);
    await this.showContent();
  }

  private async getSortOrder(): Promise<AddonModForumSortOrder | undefined> {
    if (!this.sortingAvailable) {
      return undefined;
    }
    const stored = await CoreSites.instance.getCurrentSite()?.getLocalSiteConfig(ORDER_SETTING, 0);
    return (
      this.selectedSortOrder() ?? this.sortOrders.find(({ value }) => value === Number(stored)) ?? this.sortOrders[0]
    );
  }

  /** As many pages as are shown: the user keeps the place. */
  private fetchLists(
    forum: AddonModForumRecord,
    order: number | undefined,
    options: CoreReadOptions,
  ): Promise<{ discussions: AddonModForumDiscussion[]; canLoadMore: boolean }[]> {
    const pages = Array.from({ length: this.pages }, (_, page) => page);
    return Promise.all(pages.map((page) => AddonModForum.instance.getDiscussions(forum, order, page, options)));
  }

  private async fetchUnsent(
    { id, cmid }: AddonModForumRecord,
    { readingStrategy }: CoreReadOptions,
  ): Promise<Unsent[]> {
    const entries = await AddonModForumOffline.instance.getAll(id, this.siteId);
    if (!entries.length) {
      return [];
    }
    const userid = CoreSites.instance.getCurrentSiteUserId();
    const { fullname, userpictureurl } = CoreSites.instance.getCurrentSite()?.getInfo() ?? {};
    const allowed = await ignoreErrors(
      CoreGroups.instance.getActivityAllowedGroups(cmid, userid, this.siteId, false, readingStrategy),
    );
    return entries.map(({ id, data, refusal, maybeSent }) => {
      const { subject } = 'reply' in data ? data.reply : data.discussion;
      const row = {
        id,
        // It was typed as plain text.
        subject: CoreTextUtils.instance.escapeHTML(subject),
        userid,
        userfullname: fullname,
        userpictureurl,
        refusal,
        maybeSent,
      };
      if ('reply' in data) {
        return { ...row, opens: data.reply.discussionId, answers: data.reply.postId };
      }
      const { timecreated, groupId, groupIds } = data.discussion;
      const groupname = groupIds ? undefined : allowed?.groups.find((group) => group.id === groupId)?.name;
      return { ...row, opens: -timecreated, groupname };
    });
  }
}

/** A discussion that is being sent may be on the site already. */
function isListed(
  { answers, subject, userid, maybeSent }: Unsent,
  discussions: readonly AddonModForumDiscussion[],
): boolean {
  const words = (html: string) => CoreTextUtils.instance.cleanTags(html, true);
  const isIt = (one: AddonModForumDiscussion) => one.userid === userid && words(one.subject) === words(subject);
  return maybeSent && !answers && discussions.some(isIt);
}

/** The list moves on between two pages, so the second may begin with what ended the first. */
function withoutRepeats(discussions: readonly AddonModForumDiscussion[]): AddonModForumDiscussion[] {
  return [...new Map(discussions.map((one) => [one.discussion, one])).values()];
}
