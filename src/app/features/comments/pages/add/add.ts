/*
 * Lets the user write a new comment on an item, or go on with the one that already waits in the
 * outbox. Opening takes the sync block, reads the waiting text and then lays a restored draft over
 * it. Saving hands the trimmed text to CoreCommentsSync and closes the modal with the result. The
 * difference between `content` and `original` decides whether there is something to lose, and both
 * the leave check and the draft rely on it.
 */
import { Component, ElementRef, OnInit, computed, inject, input, signal, viewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { askBeforeLeaving } from '@/services/leave-checks';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { closeOwnModal } from '@/singletons/modal';
import { ModalController } from '@/singletons/platform';
import { CoreCommentsItem, commentsItemKey } from '../../services/comments-item';
import { CoreCommentsOffline, additionTo } from '../../services/comments-offline';
import { CoreCommentsSync, CoreCommentsSyncProvider } from '../../services/comments-sync';

/** Writes a comment. While one waits to be sent, it goes on with that. Closes with whether the site has it. */
@Component({
  selector: 'page-core-comments-add',
  imports: [
    CoreLoadingComponent,
    CoreModalHeaderComponent,
    FormsModule,
    IonButton,
    IonCard,
    IonContent,
    IonItem,
    IonTextarea,
    TranslatePipe,
  ],
  templateUrl: 'add.html',
})
export class CoreCommentsAddPage implements OnInit {
  readonly item = input.required<CoreCommentsItem>();

  protected readonly content = signal('');
  protected readonly processing = signal(false);
  protected readonly loaded = signal(false);
  /**
   * Text of nothing but spaces or line breaks counts as empty, and a running save holds back a
   * second one. addComment() asks this again, since a form can be submitted without its button.
   */
  protected readonly canSave = computed(() => !this.processing() && !!this.content().trim());

  private readonly form = viewChild<ElementRef<HTMLFormElement>>('form');
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /** What is being edited must not be sent meanwhile: its new version would come as a second comment. */
  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly original = signal('');
  private isSaved = false;
  /**
   * Gives undefined while the text is as it was loaded, so an untouched comment makes no draft.
   */
  private readonly unsaved = new CoreUnsavedFields(
    () => `CoreCommentsAdd:${commentsItemKey(this.item())}`,
    () => (this.isUnsaved() ? { content: this.content() } : undefined),
  );

  constructor() {
    askBeforeLeaving({
      hasChanges: () => this.hasChanges(),
      discard: () => {
        this.unsaved.end();
        CoreDomUtils.instance.triggerFormCancelledEvent(this.form(), this.siteId);
      },
    });
  }

  ngOnInit(): void {
    void this.load();
  }

  protected async addComment(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    if (!this.canSave()) {
      return;
    }
    this.processing.set(true);
    try {
      const isSent = await CoreCommentsSync.instance.save(
        additionTo(this.item(), this.content().trim()),
        this.siteId,
        this.syncBlock.formIn(this.form(), this.unsaved),
      );
      // Must come before the modal closes: from here isUnsaved() is false, and the leave check
      // doesn't ask about text that is already saved.
      this.isSaved = true;
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.form(), isSent, this.siteId);
      await closeOwnModal(this.element, isSent);
    } catch (error) {
      // From now on the text is only here, also that of a comment that waited.
      this.original.set('');
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    } finally {
      this.processing.set(false);
    }
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  private hasChanges(): boolean {
    // While a save runs, leaving raises no question, even though the text still differs.
    return !this.processing() && this.isUnsaved();
  }

  private isUnsaved(): boolean {
    return this.content() !== this.original() && !this.isSaved;
  }

  private async load(): Promise<void> {
    // The block comes before the read. Otherwise a synchronisation in between could send the very
    // comment whose text is loaded here.
    await this.syncBlock.take(CoreCommentsSyncProvider.COMPONENT, commentsItemKey(this.item()));
    this.original.set((await CoreCommentsOffline.instance.getComment(this.item(), this.siteId))?.content ?? '');
    // Both signals are equal while the draft is looked up, so nothing counts as changed yet. With
    // "Hello" waiting and a draft "Hello all", the form ends with "Hello all" against the original
    // "Hello", and leaving asks.
    this.content.set(this.original());
    const unsaved = await this.unsaved.restore();
    this.content.set(unsaved?.content ?? this.original());
    this.loaded.set(true);
    // Waits a turn, so that the change of `loaded` can reach the template before the text field is
    // looked for. Without a field, nothing gets the focus.
    setTimeout(() => void this.element.querySelector('ion-textarea')?.setFocus());
  }
}
