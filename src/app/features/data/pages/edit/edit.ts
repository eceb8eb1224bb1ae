import { Component, DestroyRef, ElementRef, OnInit, computed, inject, input, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreGroupSelectorComponent } from '@/components/group-selector/group-selector';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFileUploader } from '@/services/file-uploader';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';
import { askBeforeLeaving } from '@/services/leave-checks';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { ignoreErrors, timeoutPromise } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModDataTemplateComponent } from '../../components/template/template';
import { OUTDATED, controlName, filesOf, isSameContent, markContent, readContent, rulesOf } from '../../fields/rules';
import { AddonModDataFieldsError, saveEntry } from '../../services/change-entry';
import { AddonModData, AddonModDataProvider } from '../../services/data';
import { AddonModDataHelper } from '../../services/data-helper';
import { AddonModDataOffline } from '../../services/data-offline';
import type {
  AddonModDataContent,
  AddonModDataEntry,
  AddonModDataField,
  AddonModDataRecord,
} from '../../services/data-records';
import { AddonModDataSync } from '../../services/data-sync';

/** Milliseconds for a slow site to say how an entry is now. */
const PATIENCE = 5000;

/** What isn't saved, beside the texts of editors and the files. */
interface Unsaved {
  /** The short fields that the user has filled in, each with the mark of what the site had there. */
  contents: (Omit<AddonModDataContent, 'files'> & { before: string })[];
  group: number;
}

interface Shown {
  data: AddonModDataRecord;
  fieldsArray: AddonModDataField[];
  groupInfo: CoreActivityGroupsInfo;
  /** As it was before: what the form holds is compared with it. */
  original: AddonModDataEntry;
  /** With lists of files that the user changes. */
  entry: AddonModDataEntry;
}

/** Adds an entry, or changes one: of the site, or one that waits on the device. */
@Component({
  selector: 'page-addon-mod-data-edit',
  imports: [
    AddonModDataTemplateComponent,
    CoreGroupSelectorComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonButton,
    IonContent,
    IonList,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './edit.html',
})
export class AddonModDataEditPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /** Missing for a new entry; below 0 for one that the site doesn't have. */
  readonly entryId = input(undefined, { transform: numberParam });
  /** That of a new entry. */
  readonly group = input(0, { transform: idParam });

  protected readonly loaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly shown = signal<Shown | undefined>(undefined);
  protected readonly selectedGroup = signal(0);
  /** By the numbers of the fields. */
  protected readonly errors = signal<Readonly<Record<number, string>>>({});
  protected readonly editForm = new FormGroup({});
  /** The site has it already: its group stays. */
  protected readonly isEditing = computed(() => (this.entryId() ?? 0) > 0);

  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
  private readonly content = viewChild.required(IonContent);
  private readonly destroyRef = inject(DestroyRef);
  private readonly block = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /** What was wrong, to see when it is changed. */
  private refused: Readonly<Record<number, AddonModDataContent>> = {};
  /** Nothing is asked any more: everything is stored. */
  private forceLeave = false;
  /** The device doesn't have any more what it had when the form was opened. */
  private isOnlyHere = false;
  private isSaving = false;

  /** What was in the short fields when the app was closed. Editors keep their texts, and lists their files. */
  private readonly unsaved = new CoreUnsavedFields(
    () => `AddonModDataEditPage:${this.cmId()}:${this.entryId() ?? ''}`,
    () => {
      this.changes();
      const [shown, group] = [this.shown(), this.selectedGroup()];
      return shown && this.hasChanged() ? { contents: this.getUnsaved(shown), group } : undefined;
    },
  );
  private readonly changes = toSignal(this.editForm.valueChanges);
  /** The fields of which somebody has changed the value since the user filled them in. */
  private outdated: readonly number[] = [];

  constructor() {
    askBeforeLeaving({
      hasChanges: () => !this.forceLeave && (this.isOnlyHere || this.hasChanged()),
      discard: () => {
        this.unsaved.end();
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
        const contents = Object.values(this.shown()?.entry.contents ?? {});
        void CoreFileUploader.instance.clearTmpFiles(contents.flatMap(({ files = [] }) => files));
      },
    });
  }

  ngOnInit(): void {
    void this.fetchEntryData();
    this.editForm.valueChanges.pipe(takeUntilDestroyed(this.destroyRef)).subscribe(() => this.forgetErrors());
  }

  protected async fetchEntryData(): Promise<void> {
    this.loaded.set(false);
    this.failure.set(undefined);
    try {
      // What the list has just shown is good enough to begin with: a slow site keeps nobody from writing.
      const known = { readingStrategy: ReadingStrategy.PreferCache, siteId: this.siteId };
      const cmId = this.cmId();
      const data = await AddonModData.instance.getDatabase(this.courseId(), cmId, known);
      const [fieldsArray, groupInfo] = await Promise.all([
        AddonModData.instance.getFields(data.id, { cmId, ...known }),
        CoreGroups.instance.getActivityGroupInfo(cmId, { siteId: this.siteId, readingStrategy: known.readingStrategy }),
        this.holdBack(data),
      ]);
      const original = await this.fetchEntry(data);
      // All new entries have one draft: who comes back after a crash goes on with it.
      const draftId = AddonModDataSync.instance.getFirstId(this.entryId() ?? 0, this.siteId);
      const entry = { ...toForm(original, fieldsArray), id: draftId };
      const { contents: unsaved = [], group } = (await this.unsaved.restore()) ?? {};
      // What was meant for one group must not be for all when it comes back.
      const wanted = group ?? (this.entryId() ? original.groupid : this.group());
      // The selector shows no other one.
      const offered = Number(CoreGroups.instance.validateGroupId(wanted, groupInfo));
      this.selectedGroup.set(this.isEditing() ? original.groupid : offered);
      const contents = { ...entry.contents };
      for (const { before: _before, ...content } of unsaved) {
        contents[content.fieldid] = { ...contents[content.fieldid], ...content };
      }
      this.outdated = unsaved
        .filter(({ fieldid, before }) => before !== markOnSite(original, fieldid))
        .map(({ fieldid }) => fieldid);
      this.shown.set({ data, fieldsArray, groupInfo, original, entry: { ...entry, contents } });
    } catch (error) {
      this.failure.set(error);
    }
    this.loaded.set(true);
  }

  protected setGroup(groupId: number): void {
    this.selectedGroup.set(groupId);
  }

  protected async save(event: Event): Promise<void> {
    event.preventDefault();
    const shown = this.shown();
    if (!shown || this.isSaving) {
      return;
    }
    const contents = this.readForm(shown);
    this.refused = contents;
    if (!this.check(shown, contents)) {
      await this.scrollToFirstError();
      return;
    }
    this.isSaving = true;
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const { data, fieldsArray, original: entry } = shown;
      const saving = saveEntry(
        data,
        fieldsArray,
        { entry, groupId: this.selectedGroup(), contents, outdated: this.getOutdated(fieldsArray) },
        this.block.formIn(this.formElement(), this.unsaved),
      );
      const waiting = await this.block.hold(saving);
      this.unsaved.end();
      this.forceLeave = true;
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), !waiting, this.siteId);
      // Where the session has ended, the page for signing in has taken its place.
      if (!this.destroyRef.destroyed) {
        await CoreNavigator.instance.back();
      }
      if (waiting?.refusal !== undefined) {
        // It stays in the list, marked.
        void CoreDomUtils.instance.showErrorModal(waiting.refusal);
      }
    } catch (error) {
      this.isOnlyHere = true;
      await this.holdBack(shown.data);
      if (error instanceof AddonModDataFieldsError) {
        await this.showRefusal(error.fields);
      }
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_data.errorsaving', true);
      await this.scrollToFirstError();
    } finally {
      this.isSaving = false;
      void loading.dismiss();
    }
  }

  /** Nothing older is sent of an entry that is being changed. What others wait for has nothing to do with it. */
  private async holdBack({ id }: AddonModDataRecord): Promise<void> {
    const entryId = this.entryId();
    if (entryId) {
      const isWaiting = async () => !!(await AddonModDataOffline.instance.getChange(id, entryId, this.siteId));
      const hasBeenSent =
        entryId > 0 && (await isWaiting())
          ? this.block.takeSent(AddonModDataSync.instance, id)
          : this.block.take(AddonModDataProvider.COMPONENT, id);
      if (await isWaiting()) {
        await hasBeenSent;
      }
    }
  }

  private async showRefusal(reasons: ReadonlyMap<string, string>): Promise<void> {
    const isKnown = (name: string): boolean => !!this.shown()?.fieldsArray.some((field) => field.name === name);
    if (![...reasons.keys()].every(isKnown)) {
      // The teacher asks for more by now than the form does.
      await ignoreErrors(this.renewFields());
    }
    const fields = this.shown()?.fieldsArray ?? [];
    this.errors.set(Object.fromEntries(fields.map(({ id, name }) => [id, reasons.get(name) ?? ''])));
  }

  /** The controls stay, with what is in them, and so do the lists of files. */
  private async renewFields(): Promise<void> {
    const newest = { cmId: this.cmId(), siteId: this.siteId, readingStrategy: ReadingStrategy.PreferNetwork };
    const data = await AddonModData.instance.getDatabase(this.courseId(), this.cmId(), newest);
    const fieldsArray = await AddonModData.instance.getFields(data.id, newest);
    this.shown.update((shown) => shown && { ...shown, data, fieldsArray, entry: withAll(shown.entry, fieldsArray) });
  }

  private async fetchEntry(data: AddonModDataRecord): Promise<AddonModDataEntry> {
    const entryId = this.entryId();
    if (entryId) {
      const read = (readingStrategy: ReadingStrategy) =>
        AddonModDataHelper.instance.fetchEntry(data, entryId, { readingStrategy, siteId: this.siteId });
      // Over a version that others have changed since, nothing could be saved.
      const newest = read(ReadingStrategy.PreferNetwork);
      const { entry, own } = await timeoutPromise(newest, PATIENCE)
        .catch(() => read(ReadingStrategy.OnlyCache))
        .catch(() => newest);
      return own ?? entry;
    }
    return {
      id: AddonModDataOffline.instance.getFreeId(),
      userid: CoreSites.instance.getCurrentSiteUserId(),
      fullname: '',
      groupid: 0,
      timecreated: 0,
      timemodified: 0,
      approved: true,
      canmanageentry: true,
      contents: {},
    };
  }

  private readForm({ fieldsArray, entry }: Shown): Record<number, AddonModDataContent> {
    const values = this.editForm.getRawValue() as Record<string, unknown>;
    return Object.fromEntries(
      fieldsArray.map((field) => [field.id, readContent(field, entry.contents[field.id], values)]),
    );
  }

  private getUnsaved(shown: Shown): Unsaved['contents'] {
    const { fieldsArray, original } = shown;
    const contents = this.readForm(shown);
    return fieldsArray
      .filter((field) => field.type !== 'textarea' && !rulesOf(field).filesPart)
      .filter((field) => !isSameContent(field, contents[field.id], original.contents[field.id]))
      .map(({ id: fieldid }) => {
        const { content, content1 } = contents[fieldid];
        return { fieldid, content, content1, before: markOnSite(original, fieldid) };
      });
  }

  private getOutdated(fields: readonly AddonModDataField[]): Set<number> {
    const drafts = fields.filter((field) => this.editForm.get(controlName(field, OUTDATED))?.value);
    return new Set([...this.outdated, ...drafts.map(({ id }) => id)]);
  }

  private hasChanged(): boolean {
    const shown = this.shown();
    if (!shown) {
      return false;
    }
    const contents = this.readForm(shown);
    const { fieldsArray, original } = shown;
    return fieldsArray.some((field) => !isSameContent(field, contents[field.id], original.contents[field.id]));
  }

  /** What the user has changed since may be right now. */
  private forgetErrors(): void {
    const shown = this.shown();
    if (shown && Object.keys(this.errors()).length) {
      const contents = this.readForm(shown);
      const isSame = (field: AddonModDataField): boolean =>
        isSameContent(field, contents[field.id], this.refused[field.id]);
      this.errors.update((errors) =>
        Object.fromEntries(shown.fieldsArray.filter(isSame).map(({ id }) => [id, errors[id]])),
      );
    }
  }

  /** What the site would refuse can be told without it. */
  private check({ fieldsArray }: Shown, contents: Readonly<Record<number, AddonModDataContent>>): boolean {
    const errors: Record<number, string> = {};
    for (const field of fieldsArray) {
      const problem = this.findProblem(field, contents[field.id]);
      if (problem) {
        errors[field.id] = Translate.instance.instant(problem);
      }
    }
    this.errors.set(errors);
    if (Object.keys(errors).length) {
      return false;
    }
    const isEmpty = fieldsArray.every((field) => rulesOf(field).isEmpty(contents[field.id]));
    if (isEmpty) {
      void CoreDomUtils.instance.showErrorModal('addon.mod_data.emptyaddform', true);
    }
    return !isEmpty;
  }

  private findProblem(field: AddonModDataField, content: AddonModDataContent): string | undefined {
    const control = this.editForm.get(controlName(field));
    control?.updateValueAndValidity({ emitEvent: false });
    if (control?.hasError('unreadable')) {
      return field.type === 'date' ? 'core.login.invaliddate' : 'core.login.invalidnumber';
    }
    const { isEmpty, findProblem } = rulesOf(field);
    return field.required && isEmpty(content) ? 'core.required' : findProblem?.(content);
  }

  private async scrollToFirstError(): Promise<void> {
    // The marks come with the next turn.
    await new Promise((resolve) => setTimeout(resolve));
    if (!(await CoreDomUtils.instance.scrollToElementBySelector(this.content(), '.addon-data-error'))) {
      await this.content().scrollToTop();
    }
  }
}

function markOnSite({ contents, contentsOnSite = contents }: AddonModDataEntry, fieldid: number): string {
  return markContent(contentsOnSite[fieldid] ?? { fieldid, content: null });
}

/** A copy in which the user can change the files. */
function toForm(entry: AddonModDataEntry, fields: readonly AddonModDataField[]): AddonModDataEntry {
  const contents = fields.flatMap((field) => {
    const content = entry.contents[field.id];
    const files = content && (rulesOf(field).filesPart ? filesOf(content) : content.files);
    return content ? [[field.id, { ...content, files: [...(files ?? [])] }]] : [];
  });
  return withAll({ ...entry, contents: Object.fromEntries(contents) }, fields);
}

/** With something for each field. */
function withAll(entry: AddonModDataEntry, fields: readonly AddonModDataField[]): AddonModDataEntry {
  const empty = fields.map(({ id: fieldid }) => [fieldid, { fieldid, content: null, files: [] }] as const);
  return { ...entry, contents: { ...Object.fromEntries(empty), ...entry.contents } };
}
