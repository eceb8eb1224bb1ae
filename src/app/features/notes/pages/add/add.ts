/*
 * Takes the text and kind of a new note, hands them to AddonNotes, which sends or stores them, and
 * closes with the kind. What was typed but not saved is offered to the unsaved fields and put back
 * when the page opens again for the same person and course. The text, processing and isSaved
 * together decide whether something would be lost on leaving.
 */
import { Component, ElementRef, OnInit, inject, input, signal, viewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { askBeforeLeaving } from '@/services/leave-checks';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { closeOwnModal } from '@/singletons/modal';
import { ModalController } from '@/singletons/platform';
import { AddonNotes, AddonNotesPublishState } from '../../services/notes';

/** Writes a note about somebody. Closes with whom it is for, once it is sent or stored. */
@Component({
  selector: 'page-addon-notes-add',
  imports: [
    CoreModalHeaderComponent,
    FormsModule,
    IonButton,
    IonCard,
    IonContent,
    IonItem,
    IonSelect,
    IonSelectOption,
    IonTextarea,
    TranslatePipe,
  ],
  templateUrl: './add.html',
})
export class AddonNotesAddPage implements OnInit {
  readonly userId = input.required<number>();
  readonly courseId = input.required<number>();

  protected readonly type = signal<AddonNotesPublishState>('personal');
  protected readonly text = signal('');
  protected readonly processing = signal(false);

  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('form');
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /**
   * Kept from the start, so that the note and its form events go to the site where the page was
   * opened.
   */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly block = new CoreSyncPageBlock();
  private isSaved = false;
  /**
   * The key names course and person, so that drafts about different people stay apart. Nothing is
   * given to keep when the text is empty or already saved.
   */
  private readonly unsaved = new CoreUnsavedFields(
    () => `AddonNotesAdd:${this.courseId()}:${this.userId()}`,
    () => (this.isUnsaved() ? { text: this.text(), type: this.type() } : undefined),
  );

  constructor() {
    askBeforeLeaving({
      hasChanges: () => this.hasChanges(),
      // Giving up the text also ends its draft, or it would come back the next time.
      discard: () => {
        this.unsaved.end();
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
      },
    });
  }

  async ngOnInit(): Promise<void> {
    const unsaved = await this.unsaved.restore();
    // Restoring takes a moment; what the user typed meanwhile wins over the old draft.
    if (unsaved && !this.text()) {
      this.text.set(unsaved.text);
      this.type.set(unsaved.type);
    }
  }

  protected async addNote(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    // Stops a second press while the first is under way. Spaces around don't count: a single
    // letter between spaces is too short, two letters pass. The text itself is handed on
    // untrimmed.
    if (this.processing() || this.text().trim().length < 2) {
      return;
    }
    this.processing.set(true);
    try {
      // Read before the wait, so that the page closes with the kind that was really saved, even if
      // another is picked meanwhile.
      const [user, course, type] = [this.userId(), this.courseId(), this.type()];
      const form = this.block.formIn(this.formElement(), this.unsaved);
      const isSent = await AddonNotes.instance.addNote(user, course, type, this.text(), this.siteId, form);
      // Set before closing, so that the saved text no longer counts as unsaved.
      this.isSaved = true;
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), isSent, this.siteId);
      // The user may have closed this page and opened another while the site was slow. The element
      // tells which modal is its own, so the newer one stays.
      await closeOwnModal(this.element, type);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    } finally {
      this.processing.set(false);
    }
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  private hasChanges(): boolean {
    // No question while the note is on its way. If sending fails, processing ends and the text
    // counts as a change again.
    return !this.processing() && this.isUnsaved();
  }

  private isUnsaved(): boolean {
    return !!this.text() && !this.isSaved;
  }
}
