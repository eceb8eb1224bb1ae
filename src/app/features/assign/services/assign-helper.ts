import { Injectable, inject } from '@angular/core';
import { CoreFileUploader } from '@/services/file-uploader';
import { markFiles, wordsOf } from '@/services/sync/content-marks';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModAssignProvider } from './assign';
import { AddonModAssignOffline, AddonModAssignPending, AddonModAssignSubmissionChange } from './assign-offline';
import type {
  AddonModAssignAssign,
  AddonModAssignLastAttempt,
  AddonModAssignPlugin,
  AddonModAssignSubmission,
} from './assign-records';
import { AddonModAssignFeedbackData, AddonModAssignFeedbackDelegate } from './feedback-delegate';
import { enabledTypes, filesOf, textOf } from './plugin-records';
import { AddonModAssignPluginInput, AddonModAssignSubmissionDelegate } from './submission-delegate';

const STATUS_COLORS: Record<string, string> = {
  [AddonModAssignProvider.SUBMISSION_STATUS_SUBMITTED]: 'success',
  [AddonModAssignProvider.SUBMISSION_STATUS_DRAFT]: 'warning',
  [AddonModAssignProvider.SUBMISSION_STATUS_REOPENED]: 'warning',
};
const GRADED_STATES = ['graded', 'released'];

/** Routines over submissions and their plugins that several screens share. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignHelperProvider {
  private readonly submissions = inject(AddonModAssignSubmissionDelegate);
  private readonly feedback = inject(AddonModAssignFeedbackDelegate);

  /** The submission that counts: the user's own, or that of the team. */
  getSubmission(
    assign: AddonModAssignAssign,
    lastAttempt: AddonModAssignLastAttempt | undefined,
  ): AddonModAssignSubmission | undefined {
    return assign.teamsubmission ? lastAttempt?.teamsubmission : lastAttempt?.submission;
  }

  /** The parts of a submission; empty ones while there is none. */
  getSubmissionPlugins(assign: AddonModAssignAssign, submission?: AddonModAssignSubmission): AddonModAssignPlugin[] {
    return (
      submission?.plugins ??
      enabledTypes(assign, 'assignsubmission').map((type) => ({
        type,
        name: translated(this.submissions.getHandler(type)?.title, type),
      }))
    );
  }

  /** The parts of the feedback; empty ones while there is none. */
  getFeedbackPlugins(assign: AddonModAssignAssign, plugins?: AddonModAssignPlugin[]): AddonModAssignPlugin[] {
    return (
      plugins ??
      enabledTypes(assign, 'assignfeedback').map((type) => ({
        type,
        name: translated(this.feedback.getHandler(type)?.title, type),
      }))
    );
  }

  /** The parts of the feedback with what a teacher has entered in the grading form. */
  applyFeedback(
    plugins: readonly AddonModAssignPlugin[],
    form: AddonModAssignFeedbackData = {},
  ): AddonModAssignPlugin[] {
    return this.feedback.applyData(plugins, form);
  }

  /** The names of the parts that can't be edited in the app: with one of them the whole submission can't. */
  async getUnsupportedEditPlugins(plugins: readonly AddonModAssignPlugin[]): Promise<string[]> {
    const editable = await Promise.all(plugins.map(({ type }) => this.submissions.canEdit(type)));
    return plugins.filter((_, index) => !editable[index]).map(({ name }) => name);
  }

  /** Whether what is entered differs from what the submission holds. At once: a browser that closes doesn't wait. */
  hasSubmissionDataChanged(
    assign: AddonModAssignAssign,
    submission: AddonModAssignSubmission | undefined,
    inputData: AddonModAssignPluginInput,
  ): boolean {
    const before = this.getSubmissionPlugins(assign, submission);
    return this.submissions
      .applyInput(before, inputData)
      .some(
        (plugin, index) =>
          withoutEmptyMarkup(textOf(plugin)) !== withoutEmptyMarkup(textOf(before[index])) ||
          CoreFileUploader.instance.areFileListDifferent(filesOf(plugin), filesOf(before[index])),
      );
  }

  /** The parts of a submission as they will be when what waits on the device has arrived. */
  async applyPending(
    plugins: readonly AddonModAssignPlugin[],
    pending: AddonModAssignPending<AddonModAssignSubmissionChange>,
    siteId?: string,
  ): Promise<AddonModAssignPlugin[]> {
    const { plugindata, filesPart } = pending.data;
    const files = pending.filesId ? await AddonModAssignOffline.instance.getFiles(pending, siteId) : undefined;
    return this.submissions.applyInput(plugins, { plugindata, files, filesPart });
  }

  /** Whether nothing would be handed in. */
  isInputEmpty(plugins: readonly AddonModAssignPlugin[], input: AddonModAssignPluginInput): boolean {
    return this.isEmpty(this.submissions.applyInput(plugins, input));
  }

  isEmpty(plugins: readonly AddonModAssignPlugin[]): boolean {
    return plugins.every((plugin) => !withoutEmptyMarkup(textOf(plugin)) && !filesOf(plugin).length);
  }

  /** Tells contents apart: two submissions with the same words and the same files have the same mark. */
  async getMark(plugins: readonly AddonModAssignPlugin[]): Promise<string> {
    const parts = plugins.map(async (plugin) => [
      plugin.type,
      wordsOf(textOf(plugin)),
      await markFiles(filesOf(plugin)),
    ]);
    return JSON.stringify(await Promise.all(parts));
  }

  getStatusColor(status: string | undefined): string {
    return STATUS_COLORS[status ?? ''] ?? 'medium';
  }

  getStatusText(status: string | undefined): string {
    const known = status || AddonModAssignProvider.SUBMISSION_STATUS_NEW;
    const key = `addon.mod_assign.submissionstatus_${known}`;
    const text: string = Translate.instance.instant(key);
    return text === key ? known : text;
  }

  /** A status without a name is its own key. */
  getGradingStatusKey(status: string | undefined): string {
    if (!status) {
      return '';
    }
    const isPlain = status === 'graded' || status === 'notgraded';
    const key = `addon.mod_assign.${isPlain ? status : `markingworkflowstate${status}`}`;
    return Translate.instance.instant(key) === key ? status : key;
  }

  getGradingColor(status: string | undefined): string {
    return GRADED_STATES.includes(status ?? '') ? 'success' : 'medium';
  }
}

export class AddonModAssignHelper extends makeSingleton(AddonModAssignHelperProvider) {}

function translated(key: string | undefined, fallback: string): string {
  return key ? Translate.instance.instant(key) : fallback;
}

/** An emptied editor still holds a paragraph. */
function withoutEmptyMarkup(html: string): string {
  return html.replace(/^(?:\s|<\/?p>|<br\s*\/?>|&nbsp;)*$/, '').trim();
}
