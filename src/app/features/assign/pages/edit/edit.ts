import {
  Component,
  DestroyRef,
  ElementRef,
  OnInit,
  inject,
  input,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFileUploader } from '@/services/file-uploader';
import { askBeforeLeaving } from '@/services/leave-checks';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { TimeoutReason, ignoreErrors, timeoutPromise } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { idParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModAssignSubmissionPluginComponent } from '../../components/submission-plugin/submission-plugin';
import { AddonModAssign, AddonModAssignProvider } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import { AddonModAssignOffline } from '../../services/assign-offline';
import type {
  AddonModAssignAssign,
  AddonModAssignPlugin,
  AddonModAssignSubmission,
  AddonModAssignSubmissionStatus,
} from '../../services/assign-records';
import { AddonModAssignSync, versionOfAttempt } from '../../services/assign-sync';
import { filesOf } from '../../services/plugin-records';
import type { AddonModAssignPluginInput } from '../../services/submission-delegate';

/** Milliseconds. With a silent site the student begins with what the device knows; saving compares the versions. */
const PATIENCE = 5000;

/** Where a student writes what is handed in. */
@Component({
  selector: 'page-addon-mod-assign-edit',
  imports: [
    AddonModAssignSubmissionPluginComponent,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    FormsModule,
    IonButton,
    IonCheckbox,
    IonContent,
    IonItem,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './edit.html',
})
export class AddonModAssignEditPage implements OnInit {
  readonly moduleId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });

  protected readonly title: string = Translate.instance.instant('addon.mod_assign.editsubmission');
  protected readonly loaded = signal(false);
  protected readonly failure = signal('');
  protected readonly assign = signal<AddonModAssignAssign | undefined>(undefined);
  protected readonly userSubmission = signal<AddonModAssignSubmission | undefined>(undefined);
  /** What is edited: the submission, or what waits on the device. */
  protected readonly plugins = signal<readonly AddonModAssignPlugin[]>([]);
  protected readonly submissionStatement = signal('');
  protected readonly submissionStatementAccepted = signal(false);

  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('form');
  private readonly editors = viewChildren(AddonModAssignSubmissionPluginComponent);
  private readonly destroyRef = inject(DestroyRef);
  private readonly syncBlock = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /** The submission on the site that the user has seen. */
  private basedOn = 0;
  /** What is edited waits on the device already. */
  private isWaiting = false;
  /** Nothing is asked any more: everything is stored. */
  private forceLeave = false;
  private isSaving = false;

  constructor() {
    askBeforeLeaving({
      hasChanges: () => !this.forceLeave && this.hasDataChanged(),
      discard: () => {
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
        void CoreFileUploader.instance.clearTmpFiles(this.getInputData().files ?? []);
      },
    });
  }

  ngOnInit(): void {
    void this.fetchAssignment();
  }

  protected async fetchAssignment(): Promise<void> {
    this.loaded.set(false);
    try {
      const assign = await AddonModAssign.instance.getAssignment(this.courseId(), this.moduleId());
      await this.syncBlock.takeSent(AddonModAssignSync.instance, assign.id);

      const { lastattempt } = await readToEdit(assign);
      const helper = AddonModAssignHelper.instance;
      const submission = helper.getSubmission(assign, lastattempt);
      const plugins = helper.getSubmissionPlugins(assign, submission);
      const pending = await AddonModAssignOffline.instance.getSubmission(assign.id);
      // Until the user was told of a change on the site, the own text stands on what was there before.
      this.basedOn = pending && pending.refusal === undefined ? pending.data.basedOn : versionOfAttempt(lastattempt);
      this.isWaiting = !!pending;
      this.userSubmission.set(submission);
      this.plugins.set(pending ? await helper.applyPending(plugins, pending) : plugins);
      // Where drafts exist, the statement comes with the step after this one.
      const isFinal = !!assign.requiresubmissionstatement && !assign.submissiondrafts;
      this.submissionStatement.set(isFinal ? (assign.submissionstatement ?? '') : '');
      this.assign.set(assign);
    } catch (error) {
      this.failure.set(CoreDomUtils.instance.getReason(error, 'core.error'));
    }
    this.loaded.set(true);
  }

  protected async save(): Promise<void> {
    const assign = this.assign();
    if (!assign || this.isSaving) {
      return;
    }
    this.isSaving = true;
    try {
      const input = this.getInputData();
      if (!this.needsSaving(assign, input)) {
        await this.leaveWithoutCheck();
        return;
      }
      this.check(input);
      const refusal = await this.send(assign, input);
      await this.leaveWithoutCheck();
      if (refusal !== undefined) {
        // It is on the device, and the page below offers what can be done about it.
        void CoreDomUtils.instance.showErrorModal(refusal);
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.error', true);
    } finally {
      this.isSaving = false;
    }
  }

  /** What the user has entered, of all plugins. */
  protected getInputData(): AddonModAssignPluginInput {
    const inputs = this.editors().map((editor) => editor.getInput());
    const withFiles = inputs.find(({ files }) => files);
    return {
      plugindata: Object.assign({}, ...inputs.map(({ plugindata }) => plugindata)),
      files: withFiles?.files,
      filesPart: withFiles?.filesPart,
      problem: inputs.find(({ problem }) => problem)?.problem,
    };
  }

  protected hasDataChanged(): boolean {
    const assign = this.assign();
    return !!assign && this.differs(assign, this.getInputData());
  }

  private differs(assign: AddonModAssignAssign, input: AddonModAssignPluginInput): boolean {
    const shown = { ...this.userSubmission(), plugins: [...this.plugins()] } as AddonModAssignSubmission;
    return AddonModAssignHelper.instance.hasSubmissionDataChanged(assign, shown, input);
  }

  /**
   * A copy of the last attempt isn't handed in before it is saved, even when nothing in it was changed. Nor is what waits
   * on the device: the site may take now what it refused before.
   */
  private needsSaving(assign: AddonModAssignAssign, input: AddonModAssignPluginInput): boolean {
    const status = this.userSubmission()?.status;
    const isHandedIn =
      status === AddonModAssignProvider.SUBMISSION_STATUS_SUBMITTED ||
      (status === AddonModAssignProvider.SUBMISSION_STATUS_DRAFT && !!assign.submissiondrafts);
    return !isHandedIn || this.isWaiting || this.differs(assign, input);
  }

  /** What would be refused, or can't be true yet. */
  private check(input: AddonModAssignPluginInput): void {
    if (AddonModAssignHelper.instance.isInputEmpty(this.plugins(), input)) {
      throw translatedError('addon.mod_assign.submissionempty');
    }
    if (input.problem) {
      throw new CoreError(input.problem);
    }
    if (this.submissionStatement() && !this.submissionStatementAccepted()) {
      throw translatedError('addon.mod_assign.acceptsubmissionstatement');
    }
  }

  /** Gives the site's reason when it doesn't take it. */
  private async send(assign: AddonModAssignAssign, input: AddonModAssignPluginInput): Promise<string | undefined> {
    const { plugindata = {}, files, filesPart } = input;
    const before = this.plugins().flatMap(filesOf);
    const hasOtherFiles = !!files && CoreFileUploader.instance.areFileListDifferent(files, before);
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const saving = AddonModAssignSync.instance.saveSubmission(
        assign.id,
        { courseId: this.courseId(), cmId: assign.cmid, plugindata, filesPart, basedOn: this.basedOn },
        hasOtherFiles ? files : undefined,
        () => {
          this.syncBlock.release();
          // Leaving costs nothing any more, should the session end now for example.
          this.forceLeave = true;
          // Nor is it a draft: after the app was closed it would be offered as one that was never sent.
          CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), false, this.siteId);
        },
      );
      const waiting = await this.syncBlock.hold(saving);
      CoreEvents.trigger(AddonModAssignProvider.SUBMISSION_SAVED_EVENT, { assignmentId: assign.id }, this.siteId);
      return waiting?.refusal;
    } finally {
      await loading.dismiss();
    }
  }

  private async leaveWithoutCheck(): Promise<void> {
    this.forceLeave = true;
    // Where the session has ended, the page for signing in has taken its place.
    if (!this.destroyRef.destroyed) {
      await CoreNavigator.instance.back();
    }
  }
}

async function readToEdit(assign: AddonModAssignAssign): Promise<AddonModAssignSubmissionStatus> {
  const read = (readingStrategy: ReadingStrategy, filter = false): Promise<AddonModAssignSubmissionStatus> =>
    AddonModAssign.instance.getSubmissionStatus(assign.id, { cmId: assign.cmid, filter, readingStrategy });
  const newest = read(ReadingStrategy.PreferNetwork);
  try {
    return await timeoutPromise(newest, PATIENCE);
  } catch (error) {
    if (!(error as Partial<TimeoutReason>).timeout) {
      throw error;
    }
    const known = [read(ReadingStrategy.OnlyCache), read(ReadingStrategy.OnlyCache, true)];
    const [toEdit, shown] = (await ignoreErrors(Promise.all(known))) ?? [];
    // Never less than what the student has just seen.
    return toEdit && versionOfAttempt(toEdit.lastattempt) === versionOfAttempt(shown?.lastattempt) ? toEdit : newest;
  }
}
