/*
 * Loads a submission into a form for title and text, lets the author change it, and hands it in
 * through the save() of the loaded record. load() fills the form first and then takes a snapshot,
 * which hasDataChanged() compares with the input on saving and on leaving. All of them go through
 * getInputData(), so text or files that the workshop doesn't take never count as a change. The
 * title has a draft, put back only after the snapshot so that it shows up as a change. A
 * successful save sets forceLeave, which silences the question about unsaved input before the page
 * goes back.
 */
import { Component, DestroyRef, ElementRef, OnInit, inject, input, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { translatedError } from '@/classes/translated-error';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CoreFileUploader, CoreFileUploaderFile } from '@/services/file-uploader';
import { askBeforeLeaving } from '@/services/leave-checks';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { idParam, numberParam } from '@/singletons/params';
import { AddonModWorkshopOtherVersionComponent } from '../../components/other-version/other-version';
import { AddonModWorkshopEditedSubmission, readEditedSubmission } from '../../services/submission-editor';
import { AddonModWorkshop, AddonModWorkshopProvider } from '../../services/workshop';
import { AddonModWorkshopHelper } from '../../services/workshop-helper';
import { AddonModWorkshopSync } from '../../services/workshop-sync';

/**
 * The input in the form in which it is compared and saved.
 */
interface InputData {
  title: string;
  /** Null where submissions have no text. */
  content: string | null;
  /**
   * Empty where submissions have no files.
   */
  attachmentfiles: CoreFileUploaderFile[];
}

/** Where authors write what they hand in. */
@Component({
  selector: 'page-addon-mod-workshop-edit-submission',
  imports: [
    AddonModWorkshopOtherVersionComponent,
    CoreAttachmentsComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreMarkRequiredComponent,
    CorePageHeaderComponent,
    CoreRichTextEditorComponent,
    IonButton,
    IonContent,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './edit-submission.html',
})
export class AddonModWorkshopEditSubmissionPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /** Missing or 0 for a new one. */
  readonly submissionId = input(undefined, { transform: numberParam });

  protected readonly component = AddonModWorkshopProvider.COMPONENT;
  protected readonly loaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly edited = signal<AddonModWorkshopEditedSubmission | undefined>(undefined);
  protected readonly editForm = new FormGroup({
    title: new FormControl('', { nonNullable: true, validators: Validators.required }),
    content: new FormControl('', { nonNullable: true }),
  });

  /**
   * A control isn't a signal, and valueChanges gives nothing until the first change, so the
   * initial value repeats the one the control starts with.
   */
  private readonly title = toSignal(this.editForm.controls.title.valueChanges, { initialValue: '' });
  private readonly originalTitle = signal('');
  /** The text has a draft of its own. */
  private readonly unsaved = new CoreUnsavedFields(
    () => `AddonModWorkshop:submission:${this.cmId()}`,
    () => {
      // The original goes into the draft beside the title, so that load() can tell whether the
      // draft still belongs to what was loaded.
      const [title, original] = [this.title(), this.originalTitle()];
      return title === original ? undefined : { title, original };
    },
  );
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('form');
  private readonly destroyRef = inject(DestroyRef);
  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /**
   * Undefined until a load has succeeded. Until then nothing counts as changed.
   */
  private originalData?: InputData;
  private isSaving = false;
  private forceLeave = false;

  constructor() {
    askBeforeLeaving({
      // After a save the form still differs from the snapshot, which isn't taken again. Without
      // forceLeave the page would ask about input that has just been handed in.
      hasChanges: () => !this.forceLeave && !this.syncBlock.isKept && this.hasDataChanged(),
      discard: () => {
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
        this.unsaved.end();
        void CoreFileUploader.instance.clearTmpFiles(this.getInputData().attachmentfiles);
      },
    });
  }

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.loaded.set(false);
    try {
      const workshop = await AddonModWorkshop.instance.getWorkshop(this.courseId(), this.cmId());
      // What is being sent must have arrived before it is edited.
      await this.syncBlock.takeSent(AddonModWorkshopSync.instance, workshop.id);
      const edited = await readEditedSubmission(workshop);
      // Has to come before getInputData(), which reads from it whether there is text and which
      // files there are. Otherwise the snapshot would hold null and no files, and an untouched
      // page would seem changed.
      this.edited.set(edited);
      this.editForm.setValue({ title: edited.title, content: edited.content });
      const { title, content, attachmentfiles } = this.getInputData();
      // The list is copied, since a file added to the shared array would otherwise turn up in the
      // snapshot too, and no difference would be found.
      this.originalData = { title, content, attachmentfiles: [...attachmentfiles] };
      this.originalTitle.set(title);
      const unsaved = await this.unsaved.restore();
      // A draft { title: 'B', original: 'A' } comes back only while the loaded title is 'A'. If
      // that is 'C' by now, the draft is passed over, so that it doesn't replace a newer title.
      if (unsaved?.original === title) {
        this.editForm.controls.title.setValue(unsaved.title);
      }
      this.failure.set(undefined);
    } catch (error) {
      this.failure.set(error);
    }
    // Set after a failure too, so that the error takes the place of the loading state.
    this.loaded.set(true);
  }

  protected async save(): Promise<void> {
    // A second tap would hand it in twice.
    if (this.isSaving) {
      return;
    }
    // Set before the first await, so that a tap during the sending finds it.
    this.isSaving = true;
    try {
      // Without a change nothing is sent or checked, and the page just closes.
      if (this.hasDataChanged()) {
        await this.saveSubmission();
      }
      // Reached only if saving didn't throw. After an error the page stays with its input.
      await this.forceLeavePage();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.error', true);
    } finally {
      this.isSaving = false;
    }
  }

  private getInputData(): InputData {
    const { title, content } = this.editForm.getRawValue();
    // Before anything is loaded both flags are undefined, which gives null for the text and an
    // empty list of files.
    const { textAvailable, fileAvailable, attachmentfiles = [] } = this.edited() ?? {};
    return {
      title,
      content: textAvailable ? content : null,
      attachmentfiles: fileAvailable ? attachmentfiles : [],
    };
  }

  private hasDataChanged(): boolean {
    const { title, content, attachmentfiles } = this.getInputData();
    const original = this.originalData;
    return (
      !!original &&
      (title !== original.title ||
        content !== original.content ||
        CoreFileUploader.instance.areFileListDifferent(attachmentfiles, original.attachmentfiles))
    );
  }

  /** Fails, and keeps the page open, when something is missing or the site refuses. */
  private async saveSubmission(): Promise<void> {
    const { title, content, attachmentfiles } = this.getInputData();
    // save() comes here only after hasDataChanged() was true. That needs originalData, which
    // load() sets after edited, so both assertions hold.
    const edited = this.edited()!;
    const isEmpty = !AddonModWorkshopHelper.instance.hasText(content ?? '');
    // The checks stop at the first thing missing, and run before the loading modal opens. A title
    // of spaces alone counts as missing.
    if (!title.trim()) {
      throw translatedError('addon.mod_workshop.submissionrequiredtitle');
    }
    if (edited.textRequired && isEmpty) {
      throw translatedError('addon.mod_workshop.submissionrequiredcontent');
    }
    if (edited.fileRequired && !attachmentfiles.length) {
      throw translatedError('addon.mod_workshop.submissionrequiredfile');
    }
    // Unchanged files go on as undefined, so that removing all of them, which gives an empty list,
    // can be told from leaving them alone.
    const hasOtherFiles = CoreFileUploader.instance.areFileListDifferent(
      attachmentfiles,
      this.originalData!.attachmentfiles,
    );
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const form = this.syncBlock.formIn(this.formElement(), this.unsaved);
      const saving = edited.save(title, content, hasOtherFiles ? attachmentfiles : undefined, form);
      const isSent = await this.syncBlock.hold(saving);
      // These steps wait for hold() to succeed. If it fails, the draft is kept and leaving still
      // asks.
      this.forceLeave = true;
      this.unsaved.end();
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), isSent, this.siteId);
    } finally {
      // Closes the modal after a failure as well, before save() shows the error.
      await loading.dismiss();
    }
  }

  private async forceLeavePage(): Promise<void> {
    this.forceLeave = true;
    // Where the session has ended, the page for signing in has taken its place.
    if (!this.destroyRef.destroyed) {
      await CoreNavigator.instance.back();
    }
  }
}
