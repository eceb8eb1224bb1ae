/*
 * Shows the comments of an item page by page, together with what the user added or deleted on this
 * device and the site doesn't have yet. Opening and refreshing both go through synchronise(), and
 * readPage() joins the outbox's content with the site's answer into one page of data. The signals
 * for the buttons, the unsent comment and the deleted ones derive from that data. So actions
 * change the outbox through CoreCommentsSync or CoreCommentsOffline and then reload the list,
 * instead of editing what is shown.
 */
import { Component, OnInit, computed, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreDeleteButtonComponent } from '@/components/delete-button/delete-button';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFabDirective } from '@/directives/fab';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { nounInSentence } from '@/services/lang/nouns';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreListPage, CoreScreenList } from '@/services/sites/screen-list';
import { CoreDomUtils, CoreSites, CoreTextUtils, CoreTimeUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { CoreComment, CoreComments, CoreCommentsProvider } from '../../services/comments';
import { CoreCommentsItem, commentsItemKey } from '../../services/comments-item';
import { CoreCommentsOffline, CoreCommentsUnsentComment, deletionFrom } from '../../services/comments-offline';
import { CoreCommentsSync, CoreCommentsSyncProvider } from '../../services/comments-sync';

type CommentRow = CoreComment & { picture?: string };

/**
 * What readPage() gives the list. `deleted` holds pairs, from which the signal of the same name
 * builds its Map; a pair without a refusal is a deletion the site hasn't turned down.
 */
interface CommentsPage extends CoreListPage<CommentRow> {
  canPost: boolean;
  offlineComment?: CoreCommentsUnsentComment;
  deleted: readonly [id: number, refusal: string | undefined][];
}

/** The comments of an item, the newest first. */
@Component({
  selector: 'page-core-comments-viewer',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreDeleteButtonComponent,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNoticeComponent,
    CoreNotSentComponent,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonButton,
    IonCard,
    IonCardContent,
    IonContent,
    IonFab,
    IonFabButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: 'viewer.html',
  styleUrl: 'viewer.css',
})
export class CoreCommentsViewerPage implements OnInit {
  readonly contextLevel = input.required<string>();
  readonly instanceId = input.required({ transform: idParam });
  readonly componentName = input.required<string>();
  readonly itemId = input.required({ transform: idParam });
  readonly area = input<string>();
  readonly title = input<string>();
  readonly courseId = input(undefined, { transform: numberParam });

  protected readonly list = new CoreScreenList(
    (page, options) => this.readPage(page, options),
    'core.comments.commentsnotworking',
    ({ id }) => id,
  );
  protected readonly comments = this.list.items;
  /**
   * A refresh counts as not loaded, from before the synchronisation until the list has been read
   * again.
   */
  protected readonly commentsLoaded = computed(() => this.list.isLoaded() && !this.isRefreshing());
  protected readonly offlineComment = computed(() => this.list.data()?.offlineComment);
  /** Comments that go once the site can be reached, with the reason where it refused. */
  protected readonly deleted = computed(() => new Map(this.list.data()?.deleted));
  protected readonly showDelete = signal(false);
  protected readonly nounInSentence = nounInSentence;
  protected readonly hasOffline = computed(() => !!this.offlineComment() || this.deleted().size > 0);
  protected readonly canAddComments = computed(() => this.addDeleteCommentsAvailable() && !!this.list.data()?.canPost);
  /**
   * Something unsent is enough, even where the site lets the user delete none of the comments: an
   * unsent comment can still be discarded and a waiting deletion undone.
   */
  protected readonly canDeleteComments = computed(
    () => this.addDeleteCommentsAvailable() && (this.hasOffline() || this.comments().some((comment) => comment.delete)),
  );
  /** The author of what isn't sent yet. */
  protected readonly me = CoreSites.instance.getCurrentSite()?.getInfo();

  /**
   * Stays false until ngOnInit() has the site's answer, so adding and deleting aren't offered
   * before that.
   */
  private readonly addDeleteCommentsAvailable = signal(false);
  private readonly isRefreshing = signal(false);
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly item = computed<CoreCommentsItem>(() => ({
    contextLevel: this.contextLevel(),
    instanceId: this.instanceId(),
    component: this.componentName(),
    itemId: this.itemId(),
    area: this.area(),
  }));

  constructor() {
    listenToSite<CoreCommentsItem>(CoreCommentsSyncProvider.AUTO_SYNCED, (item) => {
      // Items are compared by key, because the event carries a new object read back from a key. An
      // item without an area has a key such as "module/12/mod_glossary/7/", which reads back with
      // an empty area and gives the same key again.
      if (commentsItemKey(item) === commentsItemKey(this.item())) {
        void this.list.reload();
      }
    });
  }

  ngOnInit(): void {
    // Not awaited, so the list opens without waiting for this answer.
    void CoreComments.instance
      .isAddCommentsAvailable(this.siteId)
      .then((isAvailable) => this.addDeleteCommentsAvailable.set(isAvailable));
    void this.list.open(() => this.synchronise(false));
  }

  /** @param showErrors The user asked for a synchronisation, and wants to know how it went. */
  protected async refreshComments(showErrors: boolean, done?: () => void): Promise<void> {
    this.isRefreshing.set(true);
    // What waits is sent before the list is read again, so that the new list can already contain
    // it. synchronise() handles its own failures, so the refresh goes on when sending fails.
    await this.synchronise(showErrors);
    await this.list.refresh();
    // Sent after each refresh, whether or not anything differs, for whoever listens to changes of
    // this item.
    CoreEvents.trigger(CoreCommentsProvider.COMMENTS_CHANGED, this.item(), this.siteId);
    this.isRefreshing.set(false);
    done?.();
  }

  protected async pulled({ target }: RefresherCustomEvent): Promise<void> {
    // The pull gesture ends through the callback, after the synchronisation and the new read. Sync
    // errors aren't shown here, but warnings are.
    await this.refreshComments(false, () => void target.complete());
  }

  protected toggleDelete(): void {
    this.showDelete.update((shown) => !shown);
  }

  protected async addComment(): Promise<void> {
    const { CoreCommentsAddPage } = await import('../add/add');
    const title = Translate.instance.instant('core.comments.addcomment');
    // Undefined means the form was closed without saving. False is a result too: the comment was
    // kept but not sent, and the list has to be read again to show it as waiting.
    const isSent = await openModal<boolean>(CoreCommentsAddPage, { item: this.item() }, title);
    // What the site refused there no longer waits, though nothing was sent.
    if (isSent !== undefined || this.offlineComment()) {
      await this.list.reload();
    }
  }

  protected async deleteComment(comment: CommentRow): Promise<void> {
    // The site counts in seconds and dates here in milliseconds: 1700000000 becomes 1700000000000.
    const time = CoreTimeUtils.instance.userDate(comment.timecreated * 1000, 'core.strftimerecentfull');
    // The name is chosen by a user and goes into the text of a question, so its markup is escaped
    // first.
    const $a = { user: CoreTextUtils.instance.escapeHTML(comment.fullname), time };
    await this.change('core.comments.deletecommentbyon', { $a }, async () => {
      // When the deletion can't be sent at once and stays in the outbox, the reload in change()
      // finds it through getDeletedComments() and the comment shows as one that will go.
      await CoreCommentsSync.instance.save(deletionFrom(this.item(), comment.id), this.siteId);
    });
  }

  protected async discardComment(): Promise<void> {
    await this.change('core.comments.deleteunsent', {}, () =>
      CoreCommentsSync.instance.discardComment(this.item(), this.siteId),
    );
  }

  protected async undoDeleteComment({ id }: CommentRow): Promise<void> {
    // Waits for a running synchronisation of this item, which might be sending this deletion just
    // now. Removing the entry meanwhile would suggest the comment was kept although the site is
    // deleting it.
    await CoreCommentsSync.instance.waitForSync(commentsItemKey(this.item()), this.siteId);
    // Whether an entry was still there doesn't matter here: the reload shows the comment or its
    // absence either way.
    await CoreCommentsOffline.instance.undoDeleteComment(this.item(), id, this.siteId);
    await this.list.reload();
  }

  /** Asks, does it, and shows what is there afterwards. */
  private async change(question: string, params: Record<string, unknown>, work: () => Promise<void>): Promise<void> {
    // A rejected question means the user said no, which ends the method without a message. It has
    // its own try block so that a refusal isn't taken for a failure of the work.
    try {
      await CoreDomUtils.instance.showDeleteConfirm(question, params);
    } catch {
      return;
    }
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      await work();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    // Runs after a failure too, since the work may have changed the outbox before it failed. The
    // loading indicator stays until the list is up to date.
    await this.list.reload();
    void loading.dismiss();
  }

  private async synchronise(showErrors: boolean): Promise<void> {
    const key = commentsItemKey(this.item());
    try {
      // A request by the user synchronises now; otherwise it is left to syncIfNeeded() whether it
      // is time. There may be no result, which counts as no warnings.
      const result = await (showErrors
        ? CoreCommentsSync.instance.syncNow(key, this.siteId)
        : CoreCommentsSync.instance.syncIfNeeded(key, this.siteId));
      this.showSyncWarnings(result?.warnings ?? []);
    } catch (error) {
      // Without a request the error is dropped: what couldn't be sent is still read from the
      // outbox and shown by readPage().
      if (showErrors) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorsync', true);
      }
    }
  }

  private showSyncWarnings(warnings: string[]): void {
    const message = CoreTextUtils.instance.buildMessage(warnings);
    // No warnings, no message: nothing opens then.
    if (message) {
      void CoreDomUtils.instance.showErrorModal(message);
    }
  }

  private async readPage(page: number, options: CoreReadOptions): Promise<CommentsPage> {
    // Read anew with each page, so the data that comes with a page tells the state of the outbox
    // at that time.
    const [offlineComment, deleted] = await Promise.all([
      CoreCommentsOffline.instance.getComment(this.item(), this.siteId),
      CoreCommentsOffline.instance.getDeletedComments(this.item(), this.siteId),
    ]);
    // The order of the spread matters: a reading strategy given by the list replaces the default
    // above it, while the site is set last and can't be replaced.
    const read = CoreComments.instance.getComments(this.item(), page, {
      // Others write too: what the device knows shows first, and is old.
      readingStrategy: ReadingStrategy.PreferNetwork,
      ...options,
      siteId: this.siteId,
    });
    // The rest, `canLoadMore` and `canPost`, goes into the page unchanged.
    const { comments, ...batch } = await read;
    const items = comments.map((comment) => ({ ...comment, picture: pictureOf(comment) }));
    return { ...batch, items, offlineComment, deleted: [...deleted] };
  }
}

/** The site sends the picture as HTML. */
function pictureOf({ avatar }: CoreComment): string | undefined {
  // Takes the attribute as written; the `src` property of an image would be resolved against the
  // app's own address. Without an image or a source the result is undefined.
  return CoreDomUtils.instance.convertToElement(avatar).querySelector('img')?.getAttribute('src') ?? undefined;
}
