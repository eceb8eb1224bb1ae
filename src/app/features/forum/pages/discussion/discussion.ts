/*
 * Shows one discussion: first what the cache has, then what the site answers. Posts of the site
 * and posts that wait on the device stay in separate signals; computed values merge, arrange and
 * flatten them into rows, of which a growing part is drawn. Each run of fetchPosts takes a number,
 * and its result is dropped if a later run has begun. Events, written replies and a shrinking
 * outbox lead back to it through refreshPosts. Event observers live from entering the page to
 * leaving it; the effects and the network subscription live as long as the page.
 */
import {
  Component,
  DestroyRef,
  OnInit,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { goOnAt } from '@/components/router-outlet/page-focus';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreNearViewportDirective } from '@/directives/near-viewport';
import {
  CoreRatingInfo,
  CoreRatingItemSet,
  CoreRatingOffline,
  CoreRatingProvider,
  CoreRatingSyncProvider,
} from '@/features/rating';
import { CoreUser } from '@/features/user';
import { askBeforeLeaving } from '@/services/leave-checks';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { expireAnswers } from '@/services/sites/screen-data';
import { refusals } from '@/services/sync/outbox';
import { ignoreErrors, timeoutPromise } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEventObserver, CoreEvents } from '@/singletons/events';
import { idParam, numberParam, switchParam } from '@/singletons/params';
import { Network } from '@/singletons/platform';
import { AddonModForumPostComponent } from '../../components/post/post';
import { DiscussionStateChange, changeDiscussion, withChange } from '../../services/discussion-state';
import { AddonModForum, AddonModForumProvider } from '../../services/forum';
import { AddonModForumArrangement, AddonModForumHelper } from '../../services/forum-helper';
import { AddonModForumOffline, FORUM_OUTBOX } from '../../services/forum-offline';
import type {
  AddonModForumAccessInformation,
  AddonModForumAuthor,
  AddonModForumChangeDiscussionEventData,
  AddonModForumDiscussion,
  AddonModForumEventData,
  AddonModForumPost,
  AddonModForumRecord,
  AddonModForumSyncedEventData,
  AddonModForumUnsentPost,
  AddonModForumViewDiscussionEventData,
} from '../../services/forum-records';
import { AddonModForumSync, AddonModForumSyncProvider } from '../../services/forum-sync';
import { findForumOfDiscussion } from '../../services/find-forum';
import { AddonModForumReplyForm } from '../../services/reply-form';

const SORT_SETTING = 'AddonModForumDiscussionSort';
/**
 * A stored order that isn't among these is ignored, and getUserSort goes on to the preference of
 * the user.
 */
const ARRANGEMENTS: readonly string[] = ['flat-oldest', 'flat-newest', 'nested'];
/** What the site calls them. */
const DISPLAY_MODES: Readonly<Record<string, AddonModForumArrangement>> = {
  '1': 'flat-oldest',
  '-1': 'flat-newest',
  '3': 'nested',
};

/** So many posts are drawn at once; then one in each frame while the reader is near their end. */
const FIRST_DRAWN = 12;
/** Milliseconds that the overlay of a saved change waits for a slow site to show it. */
const PATIENCE = 5000;
/** On the way to a post that the reader has asked for. */
const DRAWN_AT_ONCE = 10;

/** A post on the screen, and how far in it stands. */
interface Row {
  post: AddonModForumPost;
  /**
   * 0 for a post at the top of the arranged list, and one more for each level of replies.
   */
  depth: number;
}

/** A discussion: its first post, and the replies in the arrangement that the reader likes. */
@Component({
  selector: 'page-addon-mod-forum-discussion',
  imports: [
    AddonModForumPostComponent,
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CoreNearViewportDirective,
    CoreNoticeComponent,
    CorePageHeaderComponent,
    IonButton,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  providers: [AddonModForumReplyForm],
  templateUrl: './discussion.html',
  styleUrl: './discussion.css',
})
export class AddonModForumDiscussionPage implements OnInit {
  readonly discussionId = input.required({ transform: idParam });
  // What the opener knows; the page finds out the rest.
  readonly courseId = input(undefined, { transform: numberParam });
  /**
   * Together with courseId it lets showKnown find the forum in the cache. Without both, nothing is
   * shown before the site has answered.
   */
  readonly cmId = input(undefined, { transform: numberParam });
  /**
   * Used to find the forum if cmId is missing.
   */
  readonly forumId = input(undefined, { transform: numberParam });
  readonly trackPosts = input(undefined, { transform: switchParam });
  /** A post to show. */
  readonly postId = input(undefined, { transform: numberParam });
  /** A post whose replies the reader wants to see. */
  readonly parent = input(undefined, { transform: numberParam });

  /**
   * Keeps its last value when a later load can't find the discussion.
   */
  protected readonly discussion = signal<AddonModForumDiscussion | undefined>(undefined);
  protected readonly forum = signal<AddonModForumRecord | undefined>(undefined);
  protected readonly accessInfo = signal<AddonModForumAccessInformation>({});
  protected readonly canPin = signal(false);
  /** As the site has them. */
  private readonly sentPosts = signal<AddonModForumPost[]>([]);
  /**
   * Separate from the posts of the site, so that showUnsent can renew it without a request for
   * them.
   */
  private readonly unsent = signal<AddonModForumUnsentPost[]>([]);
  protected readonly ratingInfo = signal<CoreRatingInfo | undefined>(undefined);
  protected readonly hasOfflineRatings = signal(false);
  protected readonly sort = signal<AddonModForumArrangement>('nested');
  /**
   * Goes to true once, after the cache or the first load, and stays so. Later loads show in isBusy
   * alone.
   */
  protected readonly discussionLoaded = signal(false);
  protected readonly isBusy = signal(true);
  /** Why there is nothing to show. */
  protected readonly failure = signal('');
  protected readonly isOnline = signal(CoreApp.instance.isOnline());

  protected readonly component = AddonModForumProvider.COMPONENT;
  /**
   * Falls back to the input while the forum is unknown. Offline ratings are looked up and compared
   * by this number.
   */
  protected readonly moduleId = computed(() => this.forum()?.cmid ?? this.cmId() ?? 0);
  protected readonly course = computed(() => this.forum()?.course ?? this.courseId() ?? 0);
  protected readonly postHasOffline = computed(() => this.unsent().length > 0);
  /**
   * The fields replyForm and author are set further down. That works because a computed runs when
   * it is first read, not when it is declared. Posts of the site pass through keepAnswered before
   * the waiting ones join them.
   */
  private readonly allPosts = computed(() =>
    AddonModForumHelper.instance.addUnsent(
      AddonModForumHelper.instance.keepAnswered(this.sentPosts(), this.replyForm.answered()),
      this.unsent(),
      this.author,
    ),
  );
  protected readonly startingPost = computed(() => this.allPosts().find(({ parentid }) => !parentid));
  protected readonly posts = computed(() => AddonModForumHelper.instance.arrange(this.allPosts(), this.sort()));
  protected readonly rows = computed(() => this.getAllPosts());
  /** A long discussion is drawn bit by bit. */
  private readonly drawn = signal(FIRST_DRAWN);
  protected readonly drawnRows = computed(() => this.rows().slice(0, this.drawn()));
  protected readonly postSubjects = computed(() => new Map(this.allPosts().map(({ id, subject }) => [id, subject])));
  /**
   * An input of false wins over a tracked forum; the forum decides if the input is undefined.
   */
  protected readonly marksUnread = computed(() => this.trackPosts() ?? !!this.forum()?.istracked);
  protected readonly availabilityMessage = computed(() => {
    const forum = this.forum();
    return forum && AddonModForumHelper.instance.getAvailabilityMessage(forum, this.accessInfo());
  });

  /**
   * Null where the page doesn't stand in a split view.
   */
  protected readonly panes = inject(CoreSplitViewComponent, { optional: true });
  private readonly content = viewChild.required(IonContent);
  /**
   * Provided by this component, so each open discussion has its own draft, which lasts as long as
   * the page.
   */
  private readonly replyForm = inject(AddonModForumReplyForm);
  private readonly destroyRef = inject(DestroyRef);
  /**
   * Read once, so that late answers and events still belong to the site on which the page was
   * opened.
   */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly userId = CoreSites.instance.getCurrentSiteUserId();
  /** The user. */
  private readonly author = getOwnAuthor();
  /**
   * An empty list means that the page isn't listening; ionViewDidEnter relies on that.
   */
  private observers: CoreEventObserver[] = [];
  /**
   * The number of the newest load. A load that finds another number here has been overtaken.
   */
  private loads = 0;
  private hasToldRead = false;

  constructor() {
    // The form itself comes and goes with its post.
    askBeforeLeaving({ hasChanges: () => this.replyForm.hasChanged(), discard: () => this.replyForm.discard() });
    const changes = Network.instance.onChange().subscribe(() => this.isOnline.set(CoreApp.instance.isOnline()));
    // A page can be destroyed without an earlier leave event. After one, stopListening finds an
    // empty list and does nothing.
    this.destroyRef.onDestroy(() => {
      changes.unsubscribe();
      this.stopListening();
    });
    // Reading refusals makes this run again when they change. followSending reads forum and unsent
    // before its first await; without untracked, each load would start it again too.
    effect(() => {
      refusals();
      untracked(() => void ignoreErrors(this.followSending()));
    });
    // The form may stand far below: that of a reply that waits, or after a change of the order.
    effect(() => {
      const { isEditing, replyingTo } = this.replyForm.replyData();
      // A waiting reply stands in the list under the negative number of the post that it answers.
      // Editing the reply to post 42 looks for row -42, while a new reply to 42 looks for row 42.
      const postId = isEditing ? -replyingTo : replyingTo;
      // It may join the others only a moment later.
      if (postId && this.rows().some(({ post }) => post.id === postId)) {
        // drawPost reads and changes drawn. Without untracked, the effect would depend on what it
        // changes itself.
        untracked(() => void this.drawPost(postId));
      }
    });
  }

  /**
   * The order is settled before any post is shown, so the list doesn't rearrange itself under the
   * reader.
   */
  async ngOnInit(): Promise<void> {
    // Replies to a given post are shown nested, whatever the stored order is; the setting itself
    // isn't changed.
    this.sort.set(this.parent() ? 'nested' : await this.getUserSort());
    await this.showKnown();
    const wanted = this.postId() ?? this.parent();
    // Decided before the load: a post from the cache is scrolled to at once, another one after the
    // load. Either way it happens once, so the load doesn't pull back a reader who has scrolled
    // on.
    const isKnown = this.allPosts().some(({ id }) => id === wanted);
    if (wanted && isKnown) {
      void this.scrollToPost(wanted);
    }
    await this.fetchPosts(true);
    if (wanted && !isKnown) {
      void this.scrollToPost(wanted);
    }
  }

  ionViewDidEnter(): void {
    // Entering again without having left would otherwise register each observer twice.
    if (this.observers.length) {
      return;
    }
    this.listen<AddonModForumSyncedEventData>(AddonModForumSyncProvider.AUTO_SYNCED, (data) => {
      // An event without a discussion is about the whole forum, so the forum is compared instead.
      const isMeant = data.discussionId ? this.isThis(data) : data.forumId === this.forum()?.id;
      if (isMeant && data.userId === this.userId) {
        void this.refreshPosts();
      }
    });
    this.listen<CoreRatingItemSet>(CoreRatingProvider.RATING_SAVED_EVENT, (set) => {
      if (this.isRatingOfThis(set)) {
        // A rating was just stored, so the answer is known without a look into the storage.
        this.hasOfflineRatings.set(true);
      }
    });
    this.listen<CoreRatingItemSet>(CoreRatingSyncProvider.SYNCED_EVENT, (set) => {
      if (this.isRatingOfThis(set)) {
        // Other ratings may still wait after a sync, so the storage is asked again instead of
        // clearing the flag.
        void this.findOfflineRatings();
      }
    });
    this.listen<AddonModForumChangeDiscussionEventData>(AddonModForumProvider.CHANGE_DISCUSSION_EVENT, (data) => {
      if (this.isThis(data)) {
        this.holdOverlay(this.discussionChanged(data));
      }
    });
    this.tellView();
    // On the first visit ngOnInit is usually still loading, and discussionLoaded keeps this from
    // starting a second load.
    if (this.discussionLoaded() && this.postHasOffline()) {
      // They may have been sent while another page was open.
      void this.refreshPosts();
    }
  }

  ionViewWillLeave(): void {
    this.stopListening();
  }

  // What the user does

  protected async doRefresh(refresher?: Event, done?: () => void, showErrors = false): Promise<void> {
    // Before the first result there is nothing to refresh, but the refresher and the menu must
    // still be told that it is over.
    if (this.discussionLoaded()) {
      void CoreDomUtils.instance.scrollToTop(this.content());
      await this.refreshPosts(true, showErrors);
    }
    (refresher?.target as HTMLIonRefresherElement | undefined)?.complete();
    done?.();
  }

  protected async changeSort(sort: AddonModForumArrangement): Promise<void> {
    this.sort.set(sort);
    // The count returns to 12 so that a long discussion isn't redrawn in full. If a form is open
    // further down, the effect in the constructor draws up to it again, because the rows have
    // changed.
    this.drawn.set(FIRST_DRAWN);
    // Stored for the site, not for this discussion: getUserSort reads it when another one is
    // opened.
    void CoreSites.instance.getCurrentSite()?.setLocalSiteConfig(SORT_SETTING, sort);
    await CoreDomUtils.instance.scrollToTop(this.content());
  }

  protected setLockState(locked: boolean): Promise<void> {
    return this.change({ locked });
  }

  protected setPinState(pinned: boolean): Promise<void> {
    return this.change({ pinned });
  }

  protected toggleFavouriteState(starred: boolean): Promise<void> {
    return this.change({ starred });
  }

  /**
   * holdOverlay has to set replyForm.shown before this returns, since the reply form waits for it
   * right after its event. Hence no await here.
   */
  protected postListChanged(): void {
    this.holdOverlay(this.showChange());
  }

  /** The posts move: who taps on one meanwhile would meet its neighbour. */
  private holdOverlay(shown: Promise<void>): void {
    // Waits at most 5000 milliseconds, and a failure is swallowed: a reply that was sent mustn't
    // look failed because the list was slow.
    this.replyForm.shown = ignoreErrors(timeoutPromise(shown, PATIENCE));
  }

  private async showChange(): Promise<void> {
    // Taken before anything is reloaded. If the list had posts 5 and 6 and now has 5, 6 and 9,
    // then 9 is the new one, provided that this user wrote it.
    const known = new Set(this.allPosts().map(({ id }) => id));
    const findWritten = (): AddonModForumPost | undefined =>
      this.allPosts().find(({ id, author }) => !known.has(id) && author.id === this.userId);
    const started = Date.now();
    this.tellChange(this.forum());
    // A stored reply appears from the device here, so the step below needn't wait for the site.
    await this.showUnsent();
    // Started but not yet awaited: a reply that already stands there is scrolled to while the load
    // goes on. One that was sent directly comes with the load, and then it is awaited.
    const refreshed = this.refreshPosts();
    if (!findWritten()) {
      await refreshed;
    }
    // Looked up again, because the load may have brought it in the meantime.
    const written = findWritten();
    // Later the reader may be somewhere else.
    if (written && Date.now() - started < PATIENCE) {
      // Replies stand behind those of others, often below the screen.
      await this.scrollToPost(written.id);
      const post = document.getElementById(`addon-mod_forum-post-${written.id}`);
      if (post) {
        goOnAt(post);
      }
    }
  }

  /** The list shows how many posts there are, and how many are new. */
  private tellChange(forum?: AddonModForumRecord): void {
    if (forum) {
      const data: AddonModForumEventData = { forumId: forum.id, cmId: forum.cmid, discussionId: this.discussionId() };
      CoreEvents.trigger(AddonModForumProvider.REPLY_DISCUSSION_EVENT, data, this.siteId);
    }
  }

  /**
   * Leaves the discussion signal alone: discussionChanged updates it when the event of the change
   * arrives. While the forum is unknown, nothing happens.
   */
  private async change(change: DiscussionStateChange): Promise<void> {
    const forum = this.forum();
    if (forum) {
      await changeDiscussion(forum, this.discussionId(), change);
    }
  }

  // Loading

  private async getUserSort(): Promise<AddonModForumArrangement> {
    // Without a current site there is no promise to guard; Promise.resolve turns that undefined
    // into one.
    const stored = await ignoreErrors(
      Promise.resolve(CoreSites.instance.getCurrentSite()?.getLocalSiteConfig<string>(SORT_SETTING)),
    );
    if (stored && ARRANGEMENTS.includes(stored)) {
      return stored as AddonModForumArrangement;
    }
    const mode = await ignoreErrors(CoreUser.instance.getUserPreference('forum_displaymode'));
    // A mode of "-1" becomes -1 and finds 'flat-newest'. A missing one becomes NaN, finds nothing
    // and ends in 'flat-oldest', as does any number that isn't in the table.
    return DISPLAY_MODES[Number(mode)] ?? 'flat-oldest';
  }

  /** What the device has of the discussion can be read while the site is asked. */
  private async showKnown(): Promise<void> {
    const [courseId, cmId] = [this.courseId(), this.cmId()];
    const options = { readingStrategy: ReadingStrategy.OnlyCache };
    // A missing number stops the chain before the cache is asked.
    const forum = courseId && cmId && (await ignoreErrors(AddonModForum.instance.getForum(courseId, cmId, options)));
    if (!forum) {
      return;
    }
    const known = await ignoreErrors(AddonModForum.instance.getDiscussionPosts(this.discussionId(), forum, options));
    if (known) {
      // Both are awaited before the first signal is set. The view then gets everything in one go
      // and doesn't show the posts without those that wait.
      const [unsent, discussion] = await Promise.all([this.getUnsent(forum), this.loadDiscussion(forum, options)]);
      this.discussion.set(discussion);
      this.forum.set(forum);
      this.ratingInfo.set(known.ratinginfo);
      // They were on the screen before.
      this.sentPosts.set(known.posts.map((post) => ({ ...post, unread: false })));
      this.unsent.set(unsent);
      // isBusy stays true, since ngOnInit goes on to ask the site.
      this.discussionLoaded.set(true);
    }
  }

  /** Reads everything; what is on the screen stays until the new is there. */
  protected async fetchPosts(sync = false, showErrors = false): Promise<void> {
    // If load 1 is slow and a refresh starts load 2, load 1 finds 2 here when it comes back and
    // leaves the screen alone.
    const load = ++this.loads;
    this.isBusy.set(true);
    try {
      // Without its forum the discussion can still be read.
      const forum = await ignoreErrors(this.fetchForum());
      // A failed lookup doesn't take away a forum that is already known. It is set before the
      // requests below because findOfflineRatings needs its module number.
      this.forum.update((known) => forum ?? known);
      if (sync && forum) {
        // Sends what waits before the posts are read, so that the answer can already contain it.
        await this.syncDiscussion(forum, showErrors);
      }
      // Access, permission, discussion and ratings swallow their own errors. The load fails if the
      // posts or the waiting replies can't be read. findOfflineRatings sets its signal itself, so
      // its result isn't taken.
      const [{ posts, ratinginfo }, unsent, access, canAdd, discussion] = await Promise.all([
        // The site takes all posts for read as soon as they are asked for: an older answer would hide the new ones.
        AddonModForum.instance.getDiscussionPosts(this.discussionId(), forum ?? { cmid: this.cmId() }, {
          readingStrategy: ReadingStrategy.PreferNetwork,
        }),
        forum ? this.getUnsent(forum) : [],
        forum && ignoreErrors(AddonModForum.instance.getAccessInformation(forum)),
        forum && ignoreErrors(AddonModForum.instance.canAddDiscussionToAll(forum.id, { cmId: forum.cmid })),
        forum && this.loadDiscussion(forum),
        this.findOfflineRatings(),
      ]);
      if (load !== this.loads || this.destroyRef.destroyed) {
        return; // A newer load is under way.
      }
      // Without an answer the access information is emptied rather than kept from before.
      this.accessInfo.set(access ?? {});
      this.canPin.set(!!canAdd?.canpindiscussions && AddonModForum.instance.isPinningAvailable());
      this.discussion.update((known) => discussion ?? known);
      this.ratingInfo.set(ratinginfo);
      // Set together with unsent, without an await between them, so a reply that was just sent
      // doesn't show twice or vanish for a moment.
      this.sentPosts.set(posts);
      this.unsent.set(unsent);
      this.failure.set('');
      // Not awaited: the posts are readable however long the report to the site takes.
      void this.tellRead(posts, forum);
    } catch (error) {
      // Somebody may have deleted the discussion: what the user wrote in it is still theirs.
      await ignoreErrors(this.showUnsent());
      // The error of an overtaken load stays silent, because the newer one may still succeed.
      if (load === this.loads && !this.destroyRef.destroyed) {
        this.showFailure(error);
      }
    } finally {
      // The early return above passes here too. An overtaken load must not end the busy state of
      // the newer one.
      if (load === this.loads) {
        this.discussionLoaded.set(true);
        this.isBusy.set(false);
      }
    }
  }

  /**
   * The forum comes from the most exact numbers at hand: course and module, then course and forum.
   * Otherwise the known forum is used before a search is made.
   */
  private async fetchForum(): Promise<AddonModForumRecord | undefined> {
    const [courseId, cmId, forumId] = [this.courseId(), this.cmId(), this.forumId()];
    if (courseId && cmId) {
      return AddonModForum.instance.getForum(courseId, cmId);
    }
    if (courseId && forumId) {
      return AddonModForum.instance.getForumById(courseId, forumId);
    }
    // A link names nothing but the discussion.
    return this.forum() ?? (await findForumOfDiscussion(this.discussionId(), courseId));
  }

  /**
   * Gives undefined instead of an error, so missing details of the discussion don't cost the
   * reader its posts.
   */
  private loadDiscussion(
    forum: AddonModForumRecord,
    options?: CoreReadOptions,
  ): Promise<AddonModForumDiscussion | undefined> {
    return ignoreErrors(AddonModForumHelper.instance.getDiscussionById(forum, this.discussionId(), options));
  }

  /** What waits on the device is there at once, however slow the site is. */
  private async showUnsent(): Promise<void> {
    const forum = this.forum();
    if (forum) {
      this.unsent.set(await this.getUnsent(forum));
    }
  }

  /** Whoever sends a post, or gives it up: it mustn't stand there as one that waits. */
  private async followSending(): Promise<void> {
    const forum = this.forum();
    // Counted before the await, while it still matches what is on the screen. With two shown and
    // one left in storage, the list is loaded again; with as many or more left, it isn't.
    const shown = this.unsent().length;
    if (forum && shown && shown > (await this.getUnsent(forum)).length) {
      await this.refreshPosts();
    }
  }

  private async getUnsent(forum: AddonModForumRecord): Promise<AddonModForumUnsentPost[]> {
    const entries = await AddonModForumOffline.instance.getPosts(forum.id, this.discussionId(), this.siteId);
    // Files are read in parallel, and Promise.all keeps the order of the entries.
    return Promise.all(
      entries.map(async (entry) =>
        AddonModForumHelper.instance.toPost(entry, await FORUM_OUTBOX.getFiles(entry, this.siteId)),
      ),
    );
  }

  /**
   * With sync, cached answers are expired first and waiting replies are sent. Without it, the
   * posts themselves are still asked for with PreferNetwork.
   */
  private async refreshPosts(sync = false, showErrors = false): Promise<void> {
    this.isBusy.set(true);
    if (sync) {
      await expireAnswers();
    }
    await this.fetchPosts(sync, showErrors);
  }

  /** The load goes on, whatever comes of it. */
  private async syncDiscussion(forum: AddonModForumRecord, showErrors: boolean): Promise<void> {
    const sync = AddonModForumSync.instance;
    try {
      // Offline there is nothing to send to, and the load goes on without a message.
      if (!this.isOnline()) {
        return;
      }
      // Set when the errors are wanted on the screen; then replies are first put up for another
      // try, and that has to be finished before the sync begins.
      if (showErrors) {
        await sync.retryReplies(forum.id, this.discussionId());
      }
      const [replies, ratings] = await Promise.all([
        sync.syncDiscussionReplies(forum.id, this.discussionId()),
        sync.syncRatings(forum.cmid, this.discussionId()),
      ]);
      // One message at most: the first about replies, or else the first about ratings.
      const [warning] = [...replies.warnings, ...ratings.warnings];
      if (warning) {
        void CoreDomUtils.instance.showErrorModal(warning);
      }
    } catch (error) {
      // A sync that ran by itself fails silently; what waits is still shown as waiting.
      if (showErrors) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorsync', true);
      }
    }
  }

  private showFailure(error: unknown): void {
    // With posts on the screen the error comes as a dialog and the posts stay. fetchPosts has read
    // the waiting replies just before, so they count here even if the discussion itself is gone.
    if (this.allPosts().length) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errorgetposts', true);
      return;
    }
    this.failure.set(CoreDomUtils.instance.getReason(error, 'addon.mod_forum.errorgetposts'));
  }

  private async findOfflineRatings(): Promise<void> {
    // The same fields that isRatingOfThis compares; the two have to stay in step.
    const place = { component: 'mod_forum', ratingArea: 'post', contextLevel: 'module', instanceId: this.moduleId() };
    const set = { ...place, itemSetId: this.discussionId() };
    // A failed lookup gives undefined and counts as no ratings.
    this.hasOfflineRatings.set(!!(await ignoreErrors(CoreRatingOffline.instance.hasRatings(set, this.siteId))));
  }

  /** The posts in the order of the screen, each with those below it. */
  private getAllPosts(): Row[] {
    return this.posts().flatMap((post) => this.flattenPostHierarchy(post, 0));
  }

  /**
   * Each post comes directly before its own replies. If A has reply B, and B has reply C, the rows
   * are A at depth 0, B at 1 and C at 2.
   */
  private flattenPostHierarchy(post: AddonModForumPost, depth: number): Row[] {
    // The site sends replies without a subject for posts that the reader may not see.
    const children = post.children?.[0]?.subject ? post.children : [];
    return [{ post, depth }, ...children.flatMap((child) => this.flattenPostHierarchy(child, depth + 1))];
  }

  // What others do

  private listen<Data>(name: string, callback: (data: Data) => void): void {
    // Bound to the site of this page, so the same event on another site doesn't reach it.
    this.observers.push(CoreEvents.on<Data>(name, callback, this.siteId));
  }

  private stopListening(): void {
    // splice empties the list while handing out its observers, so the next ionViewDidEnter
    // registers them anew.
    this.observers.splice(0).forEach((observer) => observer.off());
  }

  private isThis({ discussionId }: AddonModForumEventData): boolean {
    return discussionId === this.discussionId();
  }

  /**
   * Ratings of other activities come through the same events, and numbers can repeat between them,
   * so all five fields must match.
   */
  private isRatingOfThis({ component, ratingArea, contextLevel, instanceId, itemSetId }: CoreRatingItemSet): boolean {
    return (
      component === 'mod_forum' &&
      ratingArea === 'post' &&
      contextLevel === 'module' &&
      instanceId === this.moduleId() &&
      itemSetId === this.discussionId()
    );
  }

  private async discussionChanged(data: AddonModForumChangeDiscussionEventData): Promise<void> {
    const { locked, deleted, post } = data;
    // Shown at once, without the site. For a pin or a star this is all that is needed.
    this.discussion.update((discussion) => discussion && withChange(discussion, data));
    // A post with a parent is a reply, so the discussion goes on and is read again. Otherwise the
    // whole discussion is gone, and the page gives way: the pane is emptied in a split view, else
    // the app goes back.
    if (deleted && post?.parentid) {
      await this.refreshPosts();
    } else if (deleted) {
      await (this.panes?.isOn() ? this.panes.emptyDetails() : CoreNavigator.instance.back());
    } else if (locked !== undefined) {
      // Who may answer has changed.
      await this.refreshPosts();
    }
  }

  /** The list marks the open discussion. */
  private tellView(): void {
    // The input serves while the forum is still loading. If neither is known, the list isn't told.
    const forumId = this.forum()?.id ?? this.forumId();
    if (forumId) {
      const data: AddonModForumViewDiscussionEventData = { forumId, discussion: this.discussionId() };
      CoreEvents.trigger(AddonModForumProvider.VIEW_DISCUSSION_EVENT, data, this.siteId);
    }
  }

  /** What was unread stays marked on this screen, until the discussion is opened again. */
  private async tellRead(posts: readonly AddonModForumPost[], forum?: AddonModForumRecord): Promise<void> {
    const hasNew = posts.some(({ unread }) => unread);
    // The first view is reported even if nothing is new; later loads report only when they bring
    // unread posts.
    if (this.hasToldRead && !hasNew) {
      return;
    }
    // Set before the await, so that a load that ends meanwhile doesn't report the same view again.
    this.hasToldRead = true;
    try {
      await AddonModForum.instance.logDiscussionView(this.discussionId(), hasNew, this.siteId);
    } catch {
      this.hasToldRead = false; // Without a network the posts stay new.
      return;
    }
    // After a view without new posts the counts in the list are still right.
    if (hasNew) {
      this.tellChange(forum);
    }
  }

  protected drawMore(count = 1): void {
    // The count may pass the number of rows; slice then simply gives all of them.
    this.drawn.update((drawn) => drawn + count);
  }

  private async drawPost(postId: number): Promise<void> {
    // A post that isn't in the list gives -1, and the loop doesn't start.
    const place = this.rows().findIndex(({ post }) => post.id === postId);
    // For place 25 with 12 drawn, the count goes to 22 and then 32, with a frame after each step
    // so that the screen can keep up. A destroyed page stops the loop.
    while (this.drawn() <= place && !this.destroyRef.destroyed) {
      this.drawMore(DRAWN_AT_ONCE);
      await new Promise((resolve) => requestAnimationFrame(resolve));
    }
  }

  private async scrollToPost(postId: number): Promise<void> {
    // A row that isn't drawn has no element to scroll to.
    await this.drawPost(postId);
    // Once it stands there.
    await new Promise((resolve) => setTimeout(resolve));
    const selector = `#addon-mod_forum-post-${postId}`;
    await CoreDomUtils.instance.scrollToElementBySelector(this.content(), selector);
  }
}

function getOwnAuthor(): AddonModForumAuthor {
  // Without site information the number is 0 and the name is undefined, so waiting posts still get
  // an author.
  const { userid = 0, fullname, userpictureurl } = CoreSites.instance.getCurrentSite()?.getInfo() ?? {};
  return { id: userid, fullname, profileimageurl: userpictureurl, groups: [] };
}
