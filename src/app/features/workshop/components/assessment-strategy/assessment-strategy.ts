/*
 * Loads an assessment together with the component that its grading strategy brings, and shows both
 * to fill in or to read. The editor holds the answers, their errors and the files; data passes
 * them on to the strategy's component. Whatever contains this form works with it through
 * hasChanges, save and discard. While the form is written, a draft keeps the answers on the device
 * until they are saved or discarded. A change of edit throws the editor away and loads again.
 */
import {
  Component,
  DestroyRef,
  ElementRef,
  Type,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreFilesComponent } from '@/components/files/files';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFileUploader } from '@/services/file-uploader';
import type { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreTextDraft } from '@/services/unsaved/drafts';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { AddonModWorkshopAssessmentEditor } from '../../services/assessment-editor';
import { AddonWorkshopAssessmentStrategyDelegate } from '../../services/strategy-delegate';
import { AddonModWorkshopProvider } from '../../services/workshop';
import { WEIGHTS } from '../../services/workshop-helper';
import type { AddonModWorkshopAccess, AddonModWorkshopWorkshop } from '../../services/workshop-records';
import { AddonModWorkshopSyncProvider } from '../../services/workshop-sync';
import type { AddonModWorkshopOpenForm } from '../form';
import { AddonModWorkshopOtherVersionComponent } from '../other-version/other-version';

/** The form with which a submission is assessed, to fill in or to read. */
@Component({
  selector: 'addon-mod-workshop-assessment-strategy',
  imports: [
    AddonModWorkshopOtherVersionComponent,
    CoreAttachmentsComponent,
    CoreDynamicComponent,
    CoreFilesComponent,
    CoreFormatTextDirective,
    CoreInputErrorsComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreMarkRequiredComponent,
    CoreNoticeComponent,
    CoreRichTextEditorComponent,
    FormsModule,
    IonCard,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonSelect,
    IonSelectOption,
    TranslatePipe,
  ],
  templateUrl: './assessment-strategy.html',
  styleUrl: '../../strategies/answers.css',
  host: {
    // The device may end the app without a word.
    '(document:visibilitychange)': 'draft.saveNow()',
    '(window:pagehide)': 'draft.saveNow()',
  },
})
export class AddonModWorkshopAssessmentStrategyComponent implements AddonModWorkshopOpenForm {
  readonly workshop = input.required<AddonModWorkshopWorkshop>();
  readonly access = input.required<AddonModWorkshopAccess>();
  readonly assessmentId = input.required<number>();
  /** The reviewer. */
  readonly userId = input<number>();
  readonly strategy = input.required<string>();
  readonly edit = input(false);

  /** Nothing can be saved of a form that can't be shown. */
  readonly notSupported = signal(false);
  /** There is something to save. */
  readonly isOpen = computed(() => !!this.editor());

  protected readonly component = AddonModWorkshopProvider.COMPONENT;
  protected readonly weights = WEIGHTS;
  protected readonly assessmentStrategyLoaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  /**
   * Undefined until a load has succeeded, and again when edit changes. The other methods therefore
   * have to cope without it.
   */
  protected readonly editor = signal<AddonModWorkshopAssessmentEditor | undefined>(undefined);
  protected readonly componentClass = signal<Type<unknown> | undefined>(undefined);
  /**
   * False also while writing is wanted but the strategy has no component, so such a form never
   * reports changes.
   */
  protected readonly isWritten = computed(() => this.edit() && !this.notSupported());
  /** For the form of the strategy, which has inputs of these names. */
  protected readonly data = computed(() => ({
    assessment: this.editor()?.assessment,
    selectedValues: this.editor()?.answers,
    fieldErrors: this.editor()?.errors(),
    edit: this.edit(),
    moduleId: this.workshop().coursemodule,
    courseId: this.workshop().course,
    strategy: this.strategy(),
    userId: this.userId(),
  }));

  private readonly delegate = inject(AddonWorkshopAssessmentStrategyDelegate);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly assessmentForm = viewChild<ElementRef<HTMLFormElement>>('assessmentForm');
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /**
   * The number of the latest load. An earlier one that ends later recognises by it that its result
   * is out of date.
   */
  private loads = 0;
  /** The answers aren't lost when the app ends before they are saved. The feedback has a draft of its own. */
  protected readonly draft = new CoreTextDraft(this.siteId, {
    text: () => this.editor()?.answersAsText() ?? '',
    write: (text) => this.editor()?.writeAnswers(text),
  });

  constructor() {
    // New data on the site or a finished synchronisation refreshes a form that is only read. One
    // that is being written stays as it is.
    listenToSite([CoreEvents.WS_CACHE_INVALIDATED, AddonModWorkshopSyncProvider.AUTO_SYNCED], () => {
      // Nobody's words may vanish from the screen.
      if (!this.edit()) {
        void this.load();
      }
    });
    inject(DestroyRef).onDestroy(() => this.draft.saveNow());
    // What is written is read in another form than what is only shown: the turn of the user may begin on the open page.
    effect(() => {
      // Read only so that the effect runs again when it changes.
      this.edit();
      // The methods called in here read other signals, such as the strategy and the editor. If the
      // effect followed those too, setting the editor would start it again, and a new workshop
      // object would reload a form in which somebody is writing.
      untracked(() => {
        // Has to come before the editor is removed: the draft takes its text from the editor and
        // would find an empty one afterwards.
        this.draft.saveNow();
        this.editor.set(undefined);
        this.assessmentStrategyLoaded.set(false);
        void this.load();
      });
    });
  }

  hasChanges(): boolean {
    return this.isWritten() && !!this.editor()?.hasChanges();
  }

  discard(): void {
    CoreDomUtils.instance.triggerFormCancelledEvent(this.assessmentForm(), this.siteId);
    // The draft ends here as well, or the discarded answers would come back the next time the form
    // opens.
    this.draft.end();
    void CoreFileUploader.instance.clearTmpFiles(this.editor()?.files ?? []);
  }

  async save(block: CoreSyncPageBlock): Promise<boolean> {
    const editor = this.editor();
    // Without an editor there is nothing to check, and the answer is false as well: nothing was
    // saved, and the form has to stay open.
    if (!editor?.check()) {
      this.showFirstError();
      return false;
    }
    // An assessment that was made before and hasn't changed counts as saved without asking the
    // site. One that is still to be made is sent even when nothing differs from how it was opened.
    if (editor.isAssessed && !editor.hasChanges()) {
      return true;
    }
    try {
      const form = block.formIn(this.assessmentForm(), this.draft);
      const isSent = await editor.save(!!this.access().canallocate, form);
      // Comes only after the save has succeeded. When it fails, the draft still holds the answers.
      this.draft.end();
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.assessmentForm(), isSent, this.siteId);
      return true;
    } catch (error) {
      this.showFirstError();
      // Passed on, so that the caller knows that the form wasn't saved and can tell the user why.
      throw error;
    }
  }

  protected async load(): Promise<void> {
    // If load 1 is still waiting when load 2 begins, loads is 2. When load 1 ends, 1 is not 2, and
    // it leaves without touching the screen, whether it succeeded or failed.
    const load = ++this.loads;
    try {
      const handler = await this.delegate.findHandler(this.strategy());
      // Both are fetched at the same time. A strategy without a handler gives no component, which
      // marks the form as not supported further down.
      const [editor, component] = await Promise.all([
        AddonModWorkshopAssessmentEditor.open(this.workshop(), this.assessmentId(), handler, this.edit()),
        handler?.getComponent(),
      ]);
      if (load !== this.loads) {
        return;
      }
      this.failure.set(undefined);
      // Set before the draft is opened below, since the draft reads and writes the answers through
      // this signal.
      this.editor.set(editor);
      this.componentClass.set(component);
      this.notSupported.set(!component);
      if (this.edit()) {
        // The answers as loaded are what the draft starts from, so this comes before the stored
        // one is opened under the number of the assessment.
        this.draft.begin(editor.answersAsText());
        this.draft.open(`mod_workshop assessment ${this.assessmentId()}`);
      }
    } catch (error) {
      if (load !== this.loads) {
        return;
      }
      // A form that is already on the screen stays when a refresh fails. The failure only shows
      // where there is nothing else to show.
      if (!this.editor()) {
        this.failure.set(error);
      }
    }
    // Reached after success and after failure, but not by a load that a newer one has replaced:
    // that one ends the waiting itself.
    this.assessmentStrategyLoaded.set(true);
  }

  protected changed(): void {
    this.draft.changed();
    // The errors belong to the answers as they were at the last check, so they go as soon as
    // something changes.
    this.editor()?.forgetErrors();
  }

  private showFirstError(): void {
    // It is drawn first.
    setTimeout(() => this.element.querySelector('core-input-errors')?.scrollIntoView({ block: 'center' }));
  }
}
