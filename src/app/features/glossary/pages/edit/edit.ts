/*
 * Holds one entry in a signal, fills it from the device or from an unsaved draft, and saves it
 * through the outbox. Loading reads the glossary with its categories, then a stored entry if a
 * time was given, and lays the draft over that last. Saving checks the fields and the name, builds
 * a change and sends it; if the site can't be reached the change waits on the device. The stored
 * time decides the path: 0 means a new entry, anything else one that is already in the outbox and
 * is kept from syncing while it is open. A copy of what was last loaded or stored tells whether
 * there is anything to lose on leaving.
 */
import { Component, DestroyRef, ElementRef, OnInit, computed, inject, input, signal, viewChild } from '@angular/core';
import { FormControl } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { CoreFileUploader, CoreFileUploaderFile } from '@/services/file-uploader';
import { askBeforeLeaving } from '@/services/leave-checks';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModGlossary, AddonModGlossaryProvider } from '../../services/glossary';
import { AddonModGlossaryHelper } from '../../services/glossary-helper';
import { AddonModGlossaryOffline, GLOSSARY_OUTBOX, entryChange } from '../../services/glossary-offline';
import type {
  AddonModGlossaryCategory,
  AddonModGlossaryEntryOptions,
  AddonModGlossaryRecord,
} from '../../services/glossary-records';
import { AddonModGlossarySync } from '../../services/glossary-sync';

/** What the form holds. */
interface EntryData {
  /** Plain text. */
  concept: string;
  /**
   * HTML, as the editor gives it.
   */
  definition: string;
  options: AddonModGlossaryEntryOptions;
  /** Changed in place by its field. */
  files: CoreFileUploaderFile[];
}

interface Offer {
  glossary: AddonModGlossaryRecord;
  categories: readonly AddonModGlossaryCategory[];
}

/**
 * Also supplies the options that a stored entry lacks. Its list of files must not get into a form,
 * since the field would change it in place for later forms too.
 */
const EMPTY: Readonly<EntryData> = {
  concept: '',
  definition: '',
  options: { categories: [], aliases: '', usedynalink: false, casesensitive: false, fullmatch: false },
  files: [],
};

/** The form of a new entry, or of one that waits on the device. */
@Component({
  selector: 'page-addon-mod-glossary-edit',
  imports: [
    CoreAttachmentsComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    CoreRichTextEditorComponent,
    IonButton,
    IonCard,
    IonContent,
    IonInput,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonSelect,
    IonSelectOption,
    IonTextarea,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './edit.html',
})
export class AddonModGlossaryEditPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /** Of the stored entry to open. */
  readonly timeCreated = input(undefined, { transform: numberParam });

  protected readonly component = AddonModGlossaryProvider.COMPONENT;
  protected readonly offer = new CoreScreenData((options) => this.readOffer(options), 'core.course.errorgetmodule');
  protected readonly glossary = computed(() => this.offer.data()?.glossary);
  protected readonly categories = computed(() => this.offer.data()?.categories ?? []);

  /** Only with links at all. */
  protected readonly linkOptions = ['casesensitive', 'fullmatch'] as const;

  protected readonly entry = signal<EntryData>({ ...EMPTY, files: [] });
  /** What the form showed first. */
  private originalData = copyOf(this.entry());
  protected readonly definitionControl = new FormControl('', { nonNullable: true });
  /** The time of the stored entry that is open; 0 for a new one. */
  protected readonly storedTime = signal(0);
  /** The draft of a new entry must not get into a stored one. */
  protected readonly editorExtraParams = computed(() =>
    this.storedTime() ? { timecreated: this.storedTime() } : undefined,
  );
  /** Why the stored entry can't be opened. */
  protected readonly failure = signal<unknown>(undefined);
  private readonly entryRead = signal(false);
  /**
   * Waits for the entry as well as for the glossary, so that the form doesn't appear before a
   * stored entry or a draft has been filled in.
   */
  protected readonly loaded = computed(() => this.entryRead() && this.offer.isLoaded());

  private readonly formElement = viewChild<ElementRef<HTMLElement>>('formElement');
  private readonly destroyRef = inject(DestroyRef);
  /**
   * Keeps the sync away from a stored entry while the form has it open.
   */
  private readonly block = new CoreSyncPageBlock();
  /**
   * Taken once, so that a save which ends later still names the site it began with.
   */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  /** The editor keeps the definition, and the list of files its own. */
  private readonly unsaved = new CoreUnsavedFields(
    () => `AddonModGlossaryEditPage:${this.cmId()}:${this.timeCreated() ?? ''}`,
    () => {
      // Undefined means that there is nothing to keep. The options are compared as JSON, where the
      // order of keys counts; changeOptions spreads over the old object, which leaves that order
      // as it was.
      const { concept, options } = this.entry();
      const { concept: former, options: formerOptions } = this.originalData;
      const isSame = concept === former && JSON.stringify(options) === JSON.stringify(formerOptions);
      return isSame ? undefined : { concept, options };
    },
  );

  constructor() {
    askBeforeLeaving({
      isInDrafts: () => true,
      hasChanges: () => AddonModGlossaryHelper.instance.hasEntryChanged(this.entry(), this.originalData),
      // Ends the draft first, so that what the user has just given up is not offered again next
      // time.
      discard: () => {
        this.unsaved.end();
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
        void CoreFileUploader.instance.clearTmpFiles(this.entry().files);
      },
    });
  }

  ngOnInit(): void {
    void this.load();
  }

  /**
   * Can run again after a failure. Errors of a stored entry go into the failure signal and do not
   * stop the rest.
   */
  protected async load(): Promise<void> {
    this.failure.set(undefined);
    await this.offer.open();
    const glossary = this.glossary();
    const time = this.timeCreated();
    // Once a stored entry is open it isn't read again, as that would overwrite what has been typed
    // since.
    if (glossary && time && !this.storedTime()) {
      try {
        await this.readStored(glossary.id, time);
      } catch (error) {
        this.failure.set(error);
      }
    }
    // Comes after the stored entry because the draft is newer. It holds just the name and the
    // options, so definition and files stay as they were read.
    this.change((await this.unsaved.restore()) ?? {});
    this.entryRead.set(true);
  }

  /**
   * Makes a new object, since a signal given the same one would tell nobody. The list of files
   * stays the same array, which its field goes on changing.
   */
  protected change(change: Partial<EntryData>): void {
    this.entry.update((entry) => ({ ...entry, ...change }));
  }

  /**
   * Merges one level deeper: handing change() a part of the options would drop the others.
   */
  protected changeOptions(change: Partial<AddonModGlossaryEntryOptions>): void {
    this.entry.update((entry) => ({ ...entry, options: { ...entry.options, ...change } }));
  }

  protected changeLinking(option: (typeof this.linkOptions)[number], isOn: boolean): void {
    this.changeOptions({ [option]: isOn });
  }

  protected onDefinitionChange(definition: string): void {
    this.change({ definition });
  }

  protected async save(): Promise<void> {
    const { concept, definition } = this.entry();
    const glossary = this.glossary();
    // A name of spaces counts as empty, and so does a definition with markup but no content.
    if (!concept.trim() || CoreTextUtils.instance.htmlIsBlank(definition)) {
      void CoreDomUtils.instance.showErrorModal('addon.mod_glossary.fillfields', true);
    } else if (glossary && (await this.mayUseConcept(glossary, concept.trim()))) {
      await this.store(glossary);
    }
  }

  /** Gives up a stored entry. */
  protected async discard(): Promise<void> {
    try {
      // Saying no rejects, so nothing below is done and the entry stays.
      await CoreDomUtils.instance.showDeleteConfirm('addon.mod_glossary.confirmdiscard');
      const stored = await AddonModGlossaryOffline.instance.getEntry(this.glossary()!.id, this.storedTime());
      // An earlier attempt may have reached the site without an answer. The sync finds that out,
      // and the user is told after the page has closed that giving up came too late.
      const isOnSite = !!stored && (await AddonModGlossarySync.instance.discard(stored, this.siteId));
      CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
      await this.close();
      if (isOnSite) {
        void CoreDomUtils.instance.showErrorModal('addon.mod_glossary.alreadysent', true);
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModal(error);
    }
  }

  /** Without a network nobody can tell whether the site takes the same name twice: many don't. */
  private async mayUseConcept(glossary: AddonModGlossaryRecord, concept: string): Promise<boolean> {
    // With a network the site itself answers, so the question is asked only offline.
    const isTaken =
      !CoreApp.instance.isOnline() &&
      (await AddonModGlossaryHelper.instance.isConceptKnown(glossary, concept, this.storedTime()));
    // The name is plain text and the question may be shown as HTML; escaped, a name with angle
    // brackets reads as it was typed.
    const $a = CoreTextUtils.instance.escapeHTML(concept);
    const question: string = Translate.instance.instant('addon.mod_glossary.conceptknown', { $a });
    // A declined question rejects, which promiseWorks turns into false.
    return !isTaken || promiseWorks(CoreDomUtils.instance.showConfirm(question));
  }

  private async store(glossary: AddonModGlossaryRecord): Promise<void> {
    const { concept, definition, options, files } = this.entry();
    const { usedynalink, casesensitive, fullmatch, ...always } = options;
    // The two finer options mean nothing without linking: with usedynalink off, a casesensitive
    // left on from before is stored as false. If the glossary doesn't link at all, none of the
    // three is included below.
    const linking = { usedynalink, casesensitive: usedynalink && casesensitive, fullmatch: usedynalink && fullmatch };
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      // A stored entry keeps its time, by which the outbox knows it, and so replaces itself. A new
      // one needs a time that no other waiting entry of the glossary has.
      const timecreated =
        this.storedTime() || (await AddonModGlossaryOffline.instance.getFreeTime(glossary.id, this.siteId));
      // The files are left undefined just for a new entry without any. A stored entry passes even
      // an empty list, so that removing its last file is saved too.
      const change = entryChange(
        {
          glossaryId: glossary.id,
          cmId: this.cmId(),
          courseId: this.courseId(),
          timecreated,
          concept: concept.trim(),
          definition,
          options: { ...always, ...(glossary.usedynalink && linking) },
        },
        files.length || this.storedTime() ? files : undefined,
      );
      const isSent = await this.send(change);
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), isSent, this.siteId);
      await this.close();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_glossary.errorsaving', true);
      // Sending needed the block out of the way; now the sync has to be kept off the open entry
      // again.
      if (this.storedTime()) {
        // It is still on the device, and still open.
        await this.block.take(this.component, glossary.id);
      }
    } finally {
      void loading.dismiss();
    }
  }

  /** Gives whether the site has it. Fails when it refuses: an entry that waited on the device stays there all the same. */
  private async send(change: ReturnType<typeof entryChange>): Promise<boolean> {
    const form = this.block.formIn(this.formElement(), this.unsaved);
    // A new entry is handed over together with its form, so that the sync service can decide when
    // the draft goes and whether it comes back.
    if (!this.storedTime()) {
      return AddonModGlossarySync.instance.save(change, this.siteId, form);
    }
    // The change has to be on the device before the form lets go of its draft. The other way
    // round, a failed write would leave the text in neither place.
    await this.block.hold(GLOSSARY_OUTBOX.put(change, this.siteId));
    form.release();
    // Gives the entry if it still waits, and nothing once the site has it. Waiting without a
    // refusal is no failure: the result is then false, and the page closes.
    const waiting = await AddonModGlossarySync.instance.sendNow(change, this.siteId);
    if (waiting?.refusal !== undefined) {
      // The refused text is what the device now holds, so from here on only later edits count as
      // unsaved. The draft compares with this copy, which is why it is set before the form
      // resumes.
      this.originalData = copyOf(this.entry());
      await form.resume();
      // Caught in store(), which shows the reason and leaves the page open for another try.
      throw new CoreError(waiting.refusal);
    }
    return !waiting;
  }

  /** The list shows what became of the entry. */
  private async close(): Promise<void> {
    this.unsaved.end();
    void CoreFileUploader.instance.clearTmpFiles(this.entry().files);
    // Makes the form count as unchanged, so that going back below doesn't ask about leaving.
    this.originalData = copyOf(this.entry());
    CoreEvents.trigger(AddonModGlossaryProvider.UNSENT_CHANGED, { cmId: this.cmId() }, this.siteId);
    // The user may have left while the entry was being sent; going back then would close some
    // other page.
    if (!this.destroyRef.destroyed) {
      await CoreNavigator.instance.back();
    }
  }

  private async readOffer(options: CoreReadOptions): Promise<Offer> {
    const cmId = this.cmId();
    const glossary = await AddonModGlossary.instance.getGlossary(this.courseId(), cmId, options);
    const categories = AddonModGlossary.instance.getAllCategories(glossary.id, { cmId, ...options });
    // Categories are optional: if they can't be read, the form opens without a choice of them.
    return { glossary, categories: (await ignoreErrors(categories)) ?? [] };
  }

  private async readStored(glossaryId: number, time: number): Promise<void> {
    // Taken before reading, so that the sync can't send the entry between the reading and the
    // editing.
    await this.block.take(this.component, glossaryId);
    const stored = await AddonModGlossaryOffline.instance.getEntry(glossaryId, time, this.siteId);
    // It was there when the user chose it, but may have been sent or given up since. The error
    // ends up in the failure signal.
    if (!stored) {
      throw translatedError('addon.mod_glossary.alreadysent');
    }
    const { concept, definition, options } = stored.data;
    const files = (await ignoreErrors(AddonModGlossaryHelper.instance.getStoredFiles(stored, this.siteId))) ?? [];
    this.entry.set({ concept, definition, options: { ...EMPTY.options, ...options }, files });
    this.originalData = copyOf(this.entry());
    // The editor has its own control, which doesn't follow the signal and must be filled
    // separately.
    this.definitionControl.setValue(definition);
    // Comes last: from here on saving replaces the stored entry, and load() won't read it again.
    this.storedTime.set(time);
  }
}

/** The list of files is changed in place. */
function copyOf(entry: EntryData): EntryData {
  // Without a list of its own the copy would change along with the form, and added files would
  // never count as a change. The options can be shared, as they are replaced and not altered.
  return { ...entry, files: [...entry.files] };
}
