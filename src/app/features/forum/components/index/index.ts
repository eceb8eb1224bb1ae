/*
 * Shows the discussions of a forum together with what was written on the device and is not sent
 * yet. `read` gathers everything into one `ForumContent`, and the computed signals derive what is
 * displayed from it. Events of this forum adjust that content, reload it or do both, while
 * `fetchMoreDiscussions` appends further pages. Discussions and forms open in `panes`, and the
 * page that is open there tells in turn which row is selected.
 */
import { Component, computed, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { panesAround } from '@/components/split-view/panes';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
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
import { AddonModForumOffline, writtenIn } from '../../services/forum-offline';
import type {
  AddonModForumChangeDiscussionEventData,
  AddonModForumDiscussion,
  AddonModForumEventData,
  AddonModForumRecord,
  AddonModForumSortOrder,
  AddonModForumViewDiscussionEventData,
} from '../../services/forum-records';
import { syncOfForum } from '../../services/forum-sync';

/** A discussion or a reply that the site doesn't have, as the list shows it. */
interface Unsent {
  /**
   * The number of the entry on the device, not that of a discussion or a post.
   */
  id: number;
  /** What it opens, as `selectedDiscussion` names it. */
  opens: number;
  /** What was written, when it stands in a discussion of the site. */
  postId?: number;
  /** HTML. */
  subject: string;
  userid: number;
  userfullname?: string;
  userpictureurl?: string;
  /**
   * Missing for replies and edits, for a discussion that goes to several groups, and when the
   * groups can't be read.
   */
  groupname?: string;
  refusal?: string;
  /** It was sent, and no answer has come yet. */
  maybeSent: boolean;
}

interface ForumContent extends CoreActivityContent<AddonModForumRecord> {
  discussions: readonly AddonModForumDiscussion[];
  /** How many pages of the list they fill. */
  pages: number;
  canLoadMore: boolean;
  /** In which the discussions stand, where the site can sort them. */
  order?: AddonModForumSortOrder;
  unsent: readonly Unsent[];
  canAddDiscussion: boolean;
  canPin: boolean;
  availabilityMessage: string;
}

interface Choice {
  /** Until somebody chooses one here, that of all forums of the site. */
  order?: AddonModForumSortOrder;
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
    CoreNoticeComponent,
    CoreNotSentComponent,
    CoreTimeAgoPipe,
    CoreUserAvatarComponent,
    IonAvatar,
    IonBadge,
    IonFab,
    IonFabButton,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModForumIndexComponent extends CoreCourseActivityFrameComponent<ForumContent, Choice> {
  override readonly component = AddonModForumProvider.COMPONENT;
  override readonly refreshText = 'addon.mod_forum.refreshdiscussions';
  protected override readonly viewed = ['mod_forum_view_forum', 'forumid'] as const;
  /**
   * Given as a function, so the module's id is read when it is asked for and not while the fields
   * are set up.
   */
  protected override readonly sync = syncOfForum(() => this.module().id);
  /** The only discussion of such a forum begins with the same text. */
  override readonly displayDescription = computed(() => this.activity()?.type !== 'single');

  protected readonly discussions = computed(() => this.content()?.discussions ?? []);
  /** Those that the site doesn't have. One that is being sent may be there already. */
  protected readonly unsent = computed(() =>
    (this.content()?.unsent ?? []).filter((one) => !isListed(one, this.discussions())),
  );
  /** What stands beside the list: the id of a discussion, the time of an unsent one below 0, or 0. */
  protected readonly selectedDiscussion = computed(() => {
    const { discussionId = 0, timeCreated = 0 } = this.panes.openPage()?.params ?? {};
    // The id of a discussion wins. Without one, a time of 1700 gives -1700, the same number that
    // `opens` has in the row of that unsent discussion. With neither it is -0, which `===` takes
    // for 0.
    return Number(discussionId) || -Number(timeCreated);
  });

  protected readonly sortingAvailable = AddonModForum.instance.isSortingAvailable();
  protected readonly sortOrders = AddonModForum.instance.getSortOrders();
  protected readonly selectedSortOrder = computed(() => this.content()?.order);
  protected readonly sortOrderSelectorExpanded = signal(false);

  protected readonly canLoadMore = computed(() => !!this.content()?.canLoadMore);
  /**
   * Holds the very content whose next page failed to load. As soon as another content takes its
   * place the two differ, so the error goes away without being reset.
   */
  private readonly failedToLoadMore = signal<ForumContent | undefined>(undefined);
  protected readonly loadMoreError = computed(() => !!this.content() && this.failedToLoadMore() === this.content());
  protected readonly addDiscussionText = computed(() => {
    // A type without an entry here gets the general text for a new discussion.
    const keys: Record<string, string> = { qanda: 'addanewquestion', news: 'addanewtopic', blog: 'addanewtopic' };
    return `addon.mod_forum.${keys[this.activity()?.type ?? ''] ?? 'addanewdiscussion'}`;
  });
  protected readonly descriptionNote = computed(() => {
    const { numdiscussions } = this.activity() ?? {};
    // A count of 0 gives no note either, just as a missing one.
    return numdiscussions
      ? (Translate.instance.instant('addon.mod_forum.numdiscussions', { numdiscussions }) as string)
      : undefined;
  });

  /**
   * `selectedDiscussion` above uses this field before it is set, which works because a computed
   * signal runs only when it is read.
   */
  private readonly panes = panesAround();
  /**
   * Taken once, when the screen is made, so stored entries and ratings are read for the same site
   * as long as the screen lives.
   */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  constructor() {
    super();
    this.listen<AddonModForumEventData>(AddonModForumProvider.NEW_DISCUSSION_EVENT, async () => {
      // What waits on the device is there at once, however slow the site is.
      const activity = this.activity()!;
      // The strategy matters only for the names of the groups. If they can't be had this way, the
      // rows still appear, without a group name.
      const unsent = await this.fetchUnsent(activity, { readingStrategy: ReadingStrategy.OnlyCache });
      this.change((content) => ({ ...content, unsent }));
      await this.reload();
    });
    this.listen<AddonModForumEventData>(AddonModForumProvider.REPLY_DISCUSSION_EVENT, () => this.reload());
    this.listen<AddonModForumChangeDiscussionEventData>(AddonModForumProvider.CHANGE_DISCUSSION_EVENT, (change) => {
      // At once; their order follows.
      this.changeDiscussion(change.discussionId, (one) => withChange(one, change));
      return this.reload();
    });
    this.listen<AddonModForumViewDiscussionEventData>(AddonModForumProvider.VIEW_DISCUSSION_EVENT, ({ discussion }) => {
      // While offline the count stays as it is. Unlike the other events this one causes no reload.
      if (this.isOnline()) {
        this.changeDiscussion(discussion, (one) => ({ ...one, numunread: 0 }));
      }
    });
  }

  /** @param postId A post to show. */
  protected openDiscussion(discussionId: number, postId?: number): void {
    void this.panes.push('AddonModForumDiscussionPage', {
      discussionId,
      courseId: this.courseId(),
      cmId: this.module().id,
      forumId: this.activity()?.id,
      trackPosts: !!this.activity()?.istracked,
      postId,
    });
  }

  protected openUnsent({ opens, postId }: Unsent): void {
    if (postId) {
      // In its discussion, which may be gone from the list: others delete too.
      this.openDiscussion(opens, postId);
    } else {
      // Without a `postId` it is a new discussion, and `opens` is its time below 0: -1700 becomes
      // 1700 again.
      this.openNewDiscussion(-opens);
    }
  }

  /** @param timeCreated Of one that the site doesn't have yet. */
  protected openNewDiscussion(timeCreated?: number): void {
    void this.panes.push('AddonModForumNewDiscussionPage', {
      forumId: this.activity()?.id,
      courseId: this.courseId(),
      cmId: this.module().id,
      timeCreated,
    });
  }

  protected async showSortOrderSelector(): Promise<void> {
    // Loaded before the selector counts as expanded: if the import fails, the signal is still
    // false.
    const { AddonModForumSortOrderSelectorPage } = await import('../../pages/sort-order-selector/sort-order-selector');
    this.sortOrderSelectorExpanded.set(true);
    const chosen = await openModal<AddonModForumSortOrder>(
      AddonModForumSortOrderSelectorPage,
      { sortOrders: this.sortOrders, selected: this.selectedSortOrder()?.value },
      Translate.instance.instant('core.sort'),
    );
    this.sortOrderSelectorExpanded.set(false);
    if (chosen) {
      // Storing isn't waited for. The screen doesn't depend on it, since `read` prefers the order
      // chosen here to the stored one; the setting matters to forums opened later.
      void CoreSites.instance.getCurrentSite()?.setLocalSiteConfig(ORDER_SETTING, chosen.value);
      await this.choose({ order: chosen });
    }
  }

  protected async showOptionsMenu(event: Event, discussion: AddonModForumDiscussion): Promise<void> {
    await openPopover(
      async () =>
        (await import('../discussion-options-menu/discussion-options-menu')).AddonForumDiscussionOptionsMenuComponent,
      { discussion, canPin: this.content()?.canPin, forum: this.activity() },
      event,
    );
  }

  protected async fetchMoreDiscussions(complete: () => void): Promise<void> {
    // Kept to find out after the wait whether the list is still the one that the page was asked
    // for.
    const before = this.content();
    try {
      if (before) {
        const { activity, order, pages } = before;
        // Pages count from 0, so the number of pages shown is also the number of the next one:
        // with pages 0 and 1 in the list, `pages` is 2 and page 2 is fetched.
        const more = await AddonModForum.instance.getDiscussions(activity, order?.value, pages);
        // A reload may have replaced the content as well. With the same order and as many pages
        // the new page still fits, and it is joined to the content of now, not to `before`.
        // Otherwise it is dropped.
        const now = this.content();
        // Another order may have been chosen meanwhile.
        if (now?.order === order && now?.pages === pages) {
          this.change((content) => ({
            ...content,
            discussions: withoutRepeats([...content.discussions, ...more.discussions]),
            pages: pages + 1,
            canLoadMore: more.canLoadMore,
          }));
        }
      }
    } catch {
      this.failedToLoadMore.set(this.content());
    } finally {
      // Called in every case, whether the page was added, dropped or not loaded, so the caller
      // isn't left waiting.
      complete();
    }
  }

  /**
   * The forum and the order come first, since the requests after them need both; the others then
   * run side by side. If the lists, the unsent entries or the ratings fail, the whole read fails.
   * The two requests inside `ignoreErrors` may fail alone, and the code below copes with their
   * missing results.
   */
  protected override async read(options: CoreReadOptions, choice: Choice): Promise<ForumContent> {
    const forum = await AddonModForum.instance.getForum(this.courseId(), this.module().id, options);
    const order = choice.order ?? (await this.getSortOrder());
    const ratings = { component: 'mod_forum', ratingArea: 'post', contextLevel: 'module', instanceId: forum.cmid };
    const [lists, unsent, hasRatings, canAdd, access] = await Promise.all([
      this.fetchLists(forum, order?.value, options),
      this.fetchUnsent(forum, options),
      CoreRatingOffline.instance.hasRatings(ratings, this.siteId),
      ignoreErrors(AddonModForum.instance.canAddDiscussion(forum.id, { cmId: forum.cmid, ...options })),
      ignoreErrors(AddonModForum.instance.getAccessInformation(forum, options)),
    ]);
    // What the forum's record says counts, even if it is false. Only when it says nothing does the
    // separate answer decide, and no answer means no.
    const canAddDiscussion = forum.cancreatediscussions ?? !!canAdd?.status;
    // Runs in the background, and only for a read without a strategy of its own. The screen
    // doesn't wait for it.
    if (canAddDiscussion && options.readingStrategy === undefined) {
      void readWhatWritersNeed(forum);
    }
    // `pages` counts the lists that were read, not the discussions, so dropping repeats doesn't
    // shift the number of the next page. Only the last list can tell whether more follow.
    return {
      activity: forum,
      discussions: withoutRepeats(lists.flatMap(({ discussions }) => discussions)),
      pages: lists.length,
      canLoadMore: !!lists.at(-1)?.canLoadMore,
      order,
      unsent,
      hasOffline: unsent.length > 0 || hasRatings,
      canAddDiscussion,
      canPin: !!canAdd?.canpindiscussions && AddonModForum.instance.isPinningAvailable(),
      availabilityMessage: AddonModForumHelper.instance.getAvailabilityMessage(forum, access),
    };
  }

  /**
   * Lets through only events of the forum on the screen. Until the forum has been read there is no
   * id to match, so a callback can count on `activity()` being there. What the callback returns is
   * not waited for.
   */
  private listen<Data extends AddonModForumEventData>(event: string, callback: (data: Data) => unknown): void {
    listenToSite<Data>(event, (data) => {
      if (data.forumId === this.activity()?.id) {
        void callback(data);
      }
    });
  }

  /**
   * Makes new objects instead of changing the old ones, so that signals notice. An id that isn't
   * in the list changes no discussion.
   */
  private changeDiscussion(id: number, change: (one: AddonModForumDiscussion) => AddonModForumDiscussion): void {
    this.change((content) => ({
      ...content,
      discussions: content.discussions.map((one) => (one.discussion === id ? change(one) : one)),
    }));
  }

  private async getSortOrder(): Promise<AddonModForumSortOrder | undefined> {
    if (!this.sortingAvailable) {
      return undefined;
    }
    const stored = await CoreSites.instance.getCurrentSite()?.getLocalSiteConfig(ORDER_SETTING, 0);
    // With nothing stored, or with a value that this site doesn't offer, the first order is used.
    return this.sortOrders.find(({ value }) => value === Number(stored)) ?? this.sortOrders[0];
  }

  /** As many pages as are shown: the user keeps the place. */
  private fetchLists(
    forum: AddonModForumRecord,
    order: number | undefined,
    options: CoreReadOptions,
  ): Promise<{ discussions: AddonModForumDiscussion[]; canLoadMore: boolean }[]> {
    const { order: shownOrder, pages: shown = 1 } = this.content() ?? {};
    // With three pages shown in the same order, pages 0, 1 and 2 are read again; another order
    // starts over with page 0. Where the site can't sort, both orders are undefined and count as
    // the same.
    const pages = Array.from({ length: order === shownOrder?.value ? shown : 1 }, (_, page) => page);
    // The results stand in the order of the pages, whichever arrives first. One failed page fails
    // them all, so the list never gets a gap.
    return Promise.all(pages.map((page) => AddonModForum.instance.getDiscussions(forum, order, page, options)));
  }

  private async fetchUnsent(
    { id, cmid }: AddonModForumRecord,
    { readingStrategy }: CoreReadOptions,
  ): Promise<Unsent[]> {
    const entries = await AddonModForumOffline.instance.getAll(id, this.siteId);
    // Without entries the groups are not asked for.
    if (!entries.length) {
      return [];
    }
    const userid = CoreSites.instance.getCurrentSiteUserId();
    // The rows are shown as written by the current user, so name and picture come from the site's
    // info.
    const { fullname, userpictureurl } = CoreSites.instance.getCurrentSite()?.getInfo() ?? {};
    // Needed only for the names of groups, so a failure here must not hide what the user has
    // written.
    const allowed = await ignoreErrors(
      CoreGroups.instance.getActivityAllowedGroups(cmid, { userId: userid, siteId: this.siteId, readingStrategy }),
    );
    return entries.map(({ id, data, refusal, maybeSent }) => {
      const written = writtenIn(data);
      const row = {
        id,
        // It was typed as plain text.
        subject: CoreTextUtils.instance.escapeHTML(written.subject),
        userid,
        userfullname: fullname,
        userpictureurl,
        refusal,
        maybeSent,
      };
      if ('postId' in written) {
        // An edit keeps the number of its post and a reply gets it below 0: with `postId` 12, an
        // edit gives 12 and a reply -12. This way the two can stand in the list without being
        // mixed up.
        return { ...row, opens: written.discussionId, postId: 'edit' in data ? written.postId : -written.postId };
      }
      const { timecreated, groupId, groupIds } = written;
      // With several groups there is no single name to show.
      const groupname = groupIds ? undefined : allowed?.groups.find((group) => group.id === groupId)?.name;
      return { ...row, opens: -timecreated, groupname };
    });
  }
}

/** A discussion that is being sent may be on the site already. */
function isListed(
  { postId, subject, userid, maybeSent }: Unsent,
  discussions: readonly AddonModForumDiscussion[],
): boolean {
  // The unsent subject was escaped and that of the site is HTML, so both are reduced to plain text
  // before they are compared.
  const words = (html: string) => CoreTextUtils.instance.cleanTags(html, true);
  const isIt = (one: AddonModForumDiscussion) => one.userid === userid && words(one.subject) === words(subject);
  // Only a new discussion whose sending got no answer is compared. One that was not sent stays
  // visible even if the user has another with the same subject, and replies are not in this list
  // at all.
  return maybeSent && !postId && discussions.some(isIt);
}

/** The list moves on between two pages, so the second may begin with what ended the first. */
function withoutRepeats(discussions: readonly AddonModForumDiscussion[]): AddonModForumDiscussion[] {
  // A map keeps the first place of a key but its last value: the ids 5, 6, 6, 7 become 5, 6, 7,
  // with the 6 that was read last.
  return [...new Map(discussions.map((one) => [one.discussion, one])).values()];
}
