import { Injectable } from '@angular/core';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import { CoreGradesHelper } from '@/features/grades';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import { wordsOf } from '@/services/sync/content-marks';
import { CoreOutboxChange, CoreOutboxEntry, CoreUnsendableError } from '@/services/sync/outbox';
import type { CoreOutboxPlace } from '@/services/sync/outbox-sync';
import type { CoreSavedForm } from '@/services/sync/page-block';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModAssign, AddonModAssignProvider } from './assign';
import { AddonModAssignHelper } from './assign-helper';
import {
  ASSIGN_OUTBOX,
  AddonModAssignChange,
  AddonModAssignGradeChange,
  AddonModAssignOffline,
  AddonModAssignPending,
  AddonModAssignSubmissionChange,
} from './assign-offline';
import type {
  AddonModAssignFeedback,
  AddonModAssignPlugin,
  AddonModAssignSubmission,
  AddonModAssignSubmissionStatus,
  AddonModAssignLastAttempt,
} from './assign-records';
import { outcomeField } from './grade-form';
import { textOf } from './plugin-records';

export interface AddonModAssignSyncResult extends CoreSyncResult {
  /** The people whose grades the site didn't take. */
  gradesBlocked: number[];
}

type Entry = CoreOutboxEntry<AddonModAssignChange>;

interface Place extends CoreOutboxPlace {
  site: AddonModAssignSubmissionStatus;
  /** The one that was graded, when it isn't the last one any more. */
  attempt?: number;
}

/** Sends submissions and grades, each once, and only over what the user has seen. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignSyncProvider extends CoreActivityOutboxSync<AddonModAssignChange, Place> {
  static readonly AUTO_SYNCED = 'addon_mod_assign_auto_synced';

  constructor() {
    super(ASSIGN_OUTBOX, AddonModAssignProvider.COMPONENT, AddonModAssignSyncProvider.AUTO_SYNCED);
  }

  syncAssign(assignId: number, siteId?: string): Promise<AddonModAssignSyncResult> {
    return this.sync(assignId, siteId) as Promise<AddonModAssignSyncResult>;
  }

  /**
   * Stores what the user has handed in, and sends it at once where that is possible. Gives what still waits; nothing
   * when the site has it.
   *
   * @param stored Called when the device has it: before that, nothing older may be sent.
   */
  async saveSubmission(
    assignId: number,
    data: Omit<AddonModAssignSubmissionChange, 'kind'>,
    files?: CoreFileUploaderFile[],
    stored?: () => void,
  ): Promise<Entry | undefined> {
    const change: AddonModAssignSubmissionChange = { ...data, kind: 'submission' };
    return this.store(AddonModAssignOffline.instance.toChange(assignId, change, files), stored);
  }

  /**
   * Stores a grade, and sends it at once where that is possible. Gives whether the site has it now. Fails when the site
   * refuses: the teacher is still there to decide. Otherwise it is kept, marked.
   */
  async saveGrade(
    assignId: number,
    data: Omit<AddonModAssignGradeChange, 'kind'>,
    saved?: CoreSavedForm,
  ): Promise<boolean> {
    const siteId = CoreSites.instance.getCurrentSiteId();
    const former = await AddonModAssignOffline.instance.getGrade(assignId, data.userId, siteId);
    const change: AddonModAssignGradeChange = { ...data, kind: 'grade', teamMarks: former?.data.teamMarks };
    return this.save(AddonModAssignOffline.instance.toChange(assignId, change), siteId, saved);
  }

  /** The user has seen what the site has now, and wants the own version in its place. */
  async sendAnyway(assignId: number, pending: Entry, basedOn: number): Promise<Entry | undefined> {
    return this.store(AddonModAssignOffline.instance.toChange(assignId, { ...pending.data, basedOn }));
  }

  private async store(change: CoreOutboxChange<AddonModAssignChange>, stored?: () => void): Promise<Entry | undefined> {
    const siteId = CoreSites.instance.getCurrentSiteId();
    await this.outbox.put(change, siteId);
    stored?.();
    return this.sendNow(change, siteId);
  }

  protected placeOf({ data }: Entry): { courseId: number; cmId: number } | undefined {
    return data.kind === 'submission' ? data : undefined;
  }

  protected getEventData(item: string): object {
    return { assignId: Number(item) };
  }

  protected override async synchronise(item: string, siteId: string): Promise<AddonModAssignSyncResult> {
    const result = await super.synchronise(item, siteId);
    const refused = (await this.outbox.list(item, siteId)).filter(({ refusal }) => refusal !== undefined);
    return { ...result, gradesBlocked: refused.flatMap(({ data }) => (data.kind === 'grade' ? data.userId : [])) };
  }

  protected override async readPlace(entry: Entry, siteId: string): Promise<Place> {
    const { data } = entry;
    const site = await this.readSite(entry, siteId);
    if (data.kind === 'grade' && isForAttemptBefore(data, site)) {
      return this.readAttemptBefore(entry, data, site, siteId);
    }
    const mark = await markOnSite(data, site);
    const isOfTeam = data.kind === 'grade' && !!data.teamMarks?.includes(mark);
    return { site, mark, isUntouched: isOfTeam || versionOnSite(data, site) === data.basedOn };
  }

  protected override async markOf(entry: Entry, siteId: string): Promise<string> {
    const { data } = entry;
    if (data.kind === 'grade') {
      return markOfForm(data.form);
    }
    // What was read just before.
    const site = await this.readSite(entry, siteId, ReadingStrategy.PreferCache);
    return markOfPending(submissionOf(site)?.plugins ?? [], { ...entry, data }, siteId);
  }

  protected override getConflict({ data }: Entry, { attempt }: Place): string {
    const key = data.kind === 'grade' && attempt === undefined ? 'gradechangedonsite' : 'submissionchangedonsite';
    return Translate.instance.instant(`addon.mod_assign.${key}`);
  }

  protected async send(entry: Entry, siteId: string, place: Place): Promise<void> {
    const { data } = entry;
    if (data.kind === 'grade') {
      return this.sendGrade(entry, data, place, siteId);
    }
    const draftId = await this.outbox.uploadFiles(entry, siteId);
    const files = draftId !== undefined && data.filesPart ? { [data.filesPart]: draftId } : {};
    await AddonModAssign.instance.saveSubmission(Number(entry.item), { ...data.plugindata, ...files }, siteId);
  }

  private async sendGrade(
    entry: Entry,
    data: AddonModAssignGradeChange,
    { site, attempt, isUntouched }: Place,
    siteId: string,
  ): Promise<void> {
    const { userId, gradedWork } = data;
    const work = versionOfSubmission(submissionOf(site));
    const isOther = attempt === undefined ? work !== (gradedWork ?? work) : isUntouched;
    if (isOther) {
      // Once graded, the newer work would look as if the teacher had read it.
      throw new CoreUnsendableError(Translate.instance.instant('addon.mod_assign.submissionchangedonsite'));
    }
    const form = await this.completeForm(data, site, siteId);
    if (attempt !== undefined) {
      // What the teacher has changed since has opened the next one.
      form['addattempt'] = '0';
    }
    await AddonModAssign.instance.submitGradingForm(Number(entry.item), userId, form, siteId);
    if (form['applytoall'] === '1') {
      await this.countAsOwn(entry, siteId);
    }
  }

  /** There is another attempt since, and the site tells little of the one that was graded: the grade, but no comments. */
  private async readAttemptBefore(
    { item, earlier }: Entry,
    data: AddonModAssignGradeChange,
    site: AddonModAssignSubmissionStatus,
    siteId: string,
  ): Promise<Place> {
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    const grades = await AddonModAssign.instance.getGrades(Number(item), options);
    const found = grades.find(({ userid }) => userid === data.userId);
    const attempt = Number(data.form['attemptnumber']);
    const isOnIt = found?.attemptnumber === attempt;
    const own = [data, ...earlier.map((version) => version.data)]
      .filter((one) => one.kind === 'grade')
      .find(({ form }) =>
        isOnIt ? markOfGrade(form['grade']) === markOfGrade(found.grade) : form['addattempt'] === '1',
      );
    return {
      site,
      attempt,
      mark: own ? markOfForm(own.form) : markOfGrade(found?.grade ?? ''),
      isUntouched: isOnIt && found.timemodified === data.basedOn,
    };
  }

  /** What the teacher didn't decide stays as the site has it at this moment: somebody else may have, meanwhile. */
  private async completeForm(
    { form, outcomes, courseId, cmId, userId }: AddonModAssignGradeChange,
    { lastattempt }: AddonModAssignSubmissionStatus,
    siteId: string,
  ): Promise<Record<string, string>> {
    const workflowstate = form['workflowstate'] && (lastattempt?.gradingstatus ?? form['workflowstate']);
    if (!outcomes || !cmId) {
      return { ...form, workflowstate };
    }
    const options = { siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    const gradebook = await CoreGradesHelper.instance.getActivityGrades(courseId, cmId, userId, options);
    const present = gradebook.flatMap(({ itemnumber, graderaw }) =>
      itemnumber && !outcomes.includes(itemnumber) && outcomeField(itemnumber, userId) in form
        ? [[outcomeField(itemnumber, userId), String(Number(graderaw ?? 0))]]
        : [],
    );
    return { ...form, workflowstate, ...Object.fromEntries(present) };
  }

  /** The whole team has this grade now. What the teacher decided about another of its people isn't over somebody else's. */
  private async countAsOwn({ id, item, data }: Entry, siteId: string): Promise<void> {
    const mark = data.kind === 'grade' ? markOfForm(data.form) : '';
    for (const other of await this.outbox.list(item, siteId)) {
      if (other.id !== id && other.data.kind === 'grade' && other.refusal === undefined) {
        const teamMarks = [...(other.data.teamMarks ?? []), mark];
        await this.outbox.put({ ...other, data: { ...other.data, teamMarks }, files: undefined }, siteId);
      }
    }
  }

  /** As the site has it at this moment. */
  private readSite(
    { item, data }: Entry,
    siteId: string,
    readingStrategy = ReadingStrategy.OnlyNetwork,
  ): Promise<AddonModAssignSubmissionStatus> {
    return AddonModAssign.instance.getSubmissionStatus(Number(item), {
      userId: data.kind === 'grade' ? data.userId : 0,
      filter: false,
      readingStrategy,
      siteId,
    });
  }
}

export class AddonModAssignSync extends makeSingleton(AddonModAssignSyncProvider) {}

/** Tells the states of a submission apart. A record that the site made by itself is none. */
export function versionOfSubmission(submission: AddonModAssignSubmission | undefined): number {
  return submission && submission.status !== AddonModAssignProvider.SUBMISSION_STATUS_NEW ? submission.timemodified : 0;
}

/**
 * What the work of a student begins from. While there is nothing yet, that is the team: who joins another one doesn't hand
 * in there what was written for the first.
 */
export function versionOfAttempt(attempt: AddonModAssignLastAttempt | undefined): number {
  return versionOfSubmission(attempt?.teamsubmission ?? attempt?.submission) || -(attempt?.submissiongroup ?? 0);
}

export function versionOfGrade(feedback: AddonModAssignFeedback | undefined): number {
  return feedback?.grade?.timemodified ?? 0;
}

function submissionOf({ lastattempt }: AddonModAssignSubmissionStatus): AddonModAssignSubmission | undefined {
  return lastattempt?.teamsubmission ?? lastattempt?.submission;
}

/** Whether there is another attempt since: grades open one, by the teacher's wish or when they are too low. */
function isForAttemptBefore({ form }: AddonModAssignGradeChange, site: AddonModAssignSubmissionStatus): boolean {
  const attempt = Number(form['attemptnumber']);
  return attempt >= 0 && (submissionOf(site)?.attemptnumber ?? 0) > attempt;
}

function versionOnSite({ kind }: AddonModAssignChange, site: AddonModAssignSubmissionStatus): number {
  return kind === 'grade' ? versionOfGrade(site.feedback) : versionOfAttempt(site.lastattempt);
}

async function markOnSite({ kind }: AddonModAssignChange, site: AddonModAssignSubmissionStatus): Promise<string> {
  if (kind === 'submission') {
    return AddonModAssignHelper.instance.getMark(submissionOf(site)?.plugins ?? []);
  }
  const comment = site.feedback?.plugins?.find(({ type }) => type === 'comments');
  return markOfGrade(site.feedback?.grade?.grade ?? '', comment ? textOf(comment) : '');
}

async function markOfPending(
  plugins: readonly AddonModAssignPlugin[],
  pending: AddonModAssignPending<AddonModAssignSubmissionChange>,
  siteId = CoreSites.instance.getCurrentSiteId(),
): Promise<string> {
  const helper = AddonModAssignHelper.instance;
  return helper.getMark(await helper.applyPending(plugins, pending, siteId));
}

function markOfForm(form: Record<string, string>): string {
  return markOfGrade(form['grade'], form['assignfeedbackcomments_editor[text]']);
}

function markOfGrade(grade: string, comment = ''): string {
  return JSON.stringify([grade === '' ? -1 : Number(grade), wordsOf(comment)]);
}
