import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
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
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFabDirective } from '@/directives/fab';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreDomUtils, CoreSites, CoreTextUtils, CoreTimeUtils, CoreUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { CoreComment, CoreComments } from '../../services/comments';
import { CoreCommentsItem, commentsItemKey } from '../../services/comments-item';
import { CoreCommentsOffline, CoreCommentsUnsentComment, deletionFrom } from '../../services/comments-offline';
import { CoreCommentsSync, CoreCommentsSyncProvider } from '../../services/comments-sync';

type CommentRow = CoreComment & { picture?: string };

/** The comments of an item, the newest first. */
@Component({
  selector: 'page-core-comments-viewer',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreLoadingComponent,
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

  protected readonly comments = signal<CommentRow[]>([]);
  protected readonly canLoadMore = signal(false);
  protected readonly loadMoreError = signal(false);
  protected readonly commentsLoaded = signal(false);
  protected readonly offlineComment = signal<CoreCommentsUnsentComment | undefined>(undefined);
  /** Comments that go once the site can be reached, with the reason where it refused. */
  protected readonly deleted = signal<ReadonlyMap<number, string | undefined>>(new Map());
  protected readonly showDelete = signal(false);
  protected readonly hasOffline = computed(() => !!this.offlineComment() || this.deleted().size > 0);
  protected readonly canAddComments = computed(() => this.addDeleteCommentsAvailable() && this.canPost());
  protected readonly canDeleteComments = computed(
    () => this.addDeleteCommentsAvailable() && (this.hasOffline() || this.comments().some((comment) => comment.delete)),
  );
  /** The author of what isn't sent yet. */
  protected readonly me = CoreSites.instance.getCurrentSite()?.getInfo();

  private readonly addDeleteCommentsAvailable = signal(false);
  private readonly canPost = signal(false);
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly item = computed<CoreCommentsItem>(() => ({
    contextLevel: this.contextLevel(),
    instanceId: this.instanceId(),
    component: this.componentName(),
    itemId: this.itemId(),
    area: this.area(),
  }));
  private page = 0;
  /** Only the latest load may change the screen. */
  private loads = 0;

  constructor() {
    const observer = CoreEvents.on<CoreCommentsItem>(
      CoreCommentsSyncProvider.AUTO_SYNCED,
      (item) => {
        if (commentsItemKey(item) === commentsItemKey(this.item())) {
          void this.fetchComments();
        }
      },
      this.siteId,
    );
    inject(DestroyRef).onDestroy(() => observer.off());
  }

  ngOnInit(): void {
    void CoreComments.instance
      .isAddCommentsAvailable(this.siteId)
      .then((isAvailable) => this.addDeleteCommentsAvailable.set(isAvailable));
    void this.open();
  }

  /** @param showErrors The user asked for a synchronisation, and wants to know how it went. */
  protected async refreshComments(showErrors: boolean, done?: () => void): Promise<void> {
    this.commentsLoaded.set(false);
    await this.synchronise(showErrors);
    await CoreUtils.instance.ignoreErrors(CoreComments.instance.invalidateCommentsData(this.item(), this.siteId));
    await this.fetchComments();
    done?.();
  }

  protected async pulled({ target }: RefresherCustomEvent): Promise<void> {
    await this.refreshComments(false, () => void target.complete());
  }

  protected async loadMore(complete: () => void): Promise<void> {
    await this.fetchComments(this.page + 1);
    complete();
  }

  protected toggleDelete(): void {
    this.showDelete.update((shown) => !shown);
  }

  protected async addComment(): Promise<void> {
    const { CoreCommentsAddPage } = await import('../add/add');
    const title = Translate.instance.instant('core.comments.addcomment');
    const isSent = await openModal<boolean>(CoreCommentsAddPage, { item: this.item() }, title);
    if (isSent !== undefined) {
      await this.fetchComments();
    }
  }

  protected async deleteComment(comment: CommentRow): Promise<void> {
    const time = CoreTimeUtils.instance.userDate(comment.timecreated * 1000, 'core.strftimerecentfull');
    const $a = { user: comment.fullname, time };
    await this.change('core.comments.deletecommentbyon', { $a }, async () => {
      await CoreCommentsSync.instance.save(deletionFrom(this.item(), comment.id), this.siteId);
    });
  }

  protected async discardComment(event: Event): Promise<void> {
    // The card opens the form.
    event.stopPropagation();
    await this.change('core.comments.deleteunsent', {}, async () => {
      await CoreCommentsSync.instance.waitForSync(commentsItemKey(this.item()), this.siteId);
      await CoreCommentsOffline.instance.removeComment(this.item(), this.siteId);
    });
  }

  protected async undoDeleteComment({ id }: CommentRow): Promise<void> {
    await CoreCommentsSync.instance.waitForSync(commentsItemKey(this.item()), this.siteId);
    await CoreCommentsOffline.instance.undoDeleteComment(this.item(), id, this.siteId);
    await this.fetchComments();
  }

  /** Asks, does it, and shows what is there afterwards. */
  private async change(question: string, params: Record<string, unknown>, work: () => Promise<void>): Promise<void> {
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
    await this.fetchComments();
    void loading.dismiss();
  }

  private async open(): Promise<void> {
    await this.synchronise(false);
    await this.fetchComments();
  }

  private async synchronise(showErrors: boolean): Promise<void> {
    const key = commentsItemKey(this.item());
    try {
      const result = await (showErrors
        ? CoreCommentsSync.instance.syncNow(key, this.siteId)
        : CoreCommentsSync.instance.syncIfNeeded(key, this.siteId));
      this.showSyncWarnings(result?.warnings ?? []);
    } catch (error) {
      if (showErrors) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorsync', true);
      }
    }
  }

  private showSyncWarnings(warnings: string[]): void {
    const message = CoreTextUtils.instance.buildMessage(warnings);
    if (message) {
      void CoreDomUtils.instance.showErrorModal(message);
    }
  }

  /** Page 0 takes the place of all that were there. */
  private async fetchComments(page = 0): Promise<void> {
    const load = ++this.loads;
    const [offlineComment, deleted] = await Promise.all([
      CoreCommentsOffline.instance.getComment(this.item(), this.siteId),
      CoreCommentsOffline.instance.getDeletedComments(this.item(), this.siteId),
    ]);
    try {
      const batch = await CoreComments.instance.getComments(this.item(), page, { siteId: this.siteId });
      if (load !== this.loads) {
        return;
      }
      const rows = batch.comments.map((comment) => ({ ...comment, picture: pictureOf(comment) }));
      // A comment that somebody wrote meanwhile has moved the others on.
      const shown = new Set(page ? this.comments().map(({ id }) => id) : []);
      this.comments.update((comments) => [...(page ? comments : []), ...rows.filter(({ id }) => !shown.has(id))]);
      this.canLoadMore.set(batch.canLoadMore);
      this.canPost.set(batch.canPost);
      this.loadMoreError.set(false);
      this.page = page;
    } catch (error) {
      if (load !== this.loads) {
        return;
      }
      this.loadMoreError.set(page > 0);
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.comments.commentsnotworking', true);
    }
    this.offlineComment.set(offlineComment);
    this.deleted.set(deleted);
    this.commentsLoaded.set(true);
  }
}

/** The site sends the picture as HTML. */
function pictureOf({ avatar }: CoreComment): string | undefined {
  return CoreDomUtils.instance.convertToElement(avatar).querySelector('img')?.getAttribute('src') ?? undefined;
}
