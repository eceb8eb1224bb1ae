import { Injectable } from '@angular/core';
import { CoreWSError } from '@/classes/errors';
import type { CoreSiteRequestPreSets } from '@/classes/site';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { makeSure } from '@/services/sync/lost-answer';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type {
  AddonModAssignAssign,
  AddonModAssignGrade,
  AddonModAssignLastAttempt,
  AddonModAssignParticipant,
  AddonModAssignSubmission,
  AddonModAssignSubmissionStatus,
} from './assign-records';

/** A reader that says to which module its answer belongs. */
export interface AddonModAssignReadOptions extends CoreReadOptions {
  cmId?: number;
}

export interface AddonModAssignStatusOptions extends AddonModAssignReadOptions {
  /** The signed-in user when absent or 0. */
  userId?: number;
  /** Whose submissions the summary counts; 0 for all. */
  groupId?: number;
  /** False for texts that are going to be edited: saving a filtered one would lose its other languages. */
  filter?: boolean;
}

export interface AddonModAssignSubmissions {
  canviewsubmissions: boolean;
  submissions: AddonModAssignSubmission[];
}

interface SiteWarning {
  item?: string;
  warningcode: string;
  message: string;
}

const PREFIX = 'AddonModAssign:';

/** Assignments, what was handed in, and grades: what the site says, and what it is told. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignProvider {
  /** Of files, answers and blocked synchronisations. */
  static readonly COMPONENT = 'mod_assign';
  /** A grade was saved, here or on the site. */
  static readonly GRADED_EVENT = 'addon_mod_assign_graded';
  /** The user's submission has changed, on the device or on the site. */
  static readonly SUBMISSION_SAVED_EVENT = 'addon_mod_assign_submission_saved';

  static readonly SUBMISSION_STATUS_NEW = 'new';
  static readonly SUBMISSION_STATUS_REOPENED = 'reopened';
  static readonly SUBMISSION_STATUS_DRAFT = 'draft';
  static readonly SUBMISSION_STATUS_SUBMITTED = 'submitted';
  /** In place of a status: the submissions that wait for a grade. */
  static readonly NEED_GRADING = 'needgrading';

  static readonly UNLIMITED_ATTEMPTS = -1;
  static readonly ATTEMPT_REOPEN_METHOD_NONE = 'none';

  private readonly assignments = new CoreActivityRecords<AddonModAssignAssign>(
    'mod_assign_get_assignments',
    ({ courses }: { courses: { assignments: AddonModAssignAssign[] }[] }) =>
      courses.flatMap(({ assignments }) => assignments),
  );

  // Reading

  getAssignment(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModAssignAssign> {
    return this.assignments.get(courseId, cmId, options);
  }

  /** What one person has handed in, and for those who grade the counts of a group. */
  getSubmissionStatus(
    assignId: number,
    { userId = 0, groupId = 0, filter = true, ...options }: AddonModAssignStatusOptions,
  ): Promise<AddonModAssignSubmissionStatus> {
    return this.read(
      'mod_assign_get_submission_status',
      { assignid: assignId, userid: userId, groupid: groupId },
      `${assignId}:status:${userId}:${groupId}:${filter}`,
      options,
      { filter },
    );
  }

  /** The newest attempt of everybody. */
  async getSubmissions(assignId: number, options: AddonModAssignReadOptions): Promise<AddonModAssignSubmissions> {
    const { assignments, warnings } = await this.read<{
      assignments: { assignmentid: number; submissions: AddonModAssignSubmission[] }[];
      warnings?: SiteWarning[];
    }>('mod_assign_get_submissions', { assignmentids: [assignId] }, `${assignId}:submissions`, options);
    return {
      canviewsubmissions: !warnings?.some(({ warningcode }) => warningcode === '1'),
      submissions: assignments.find(({ assignmentid }) => assignmentid === assignId)?.submissions ?? [],
    };
  }

  listParticipants(
    assignId: number,
    groupId: number,
    options: AddonModAssignReadOptions,
  ): Promise<AddonModAssignParticipant[]> {
    return this.read(
      'mod_assign_list_participants',
      { assignid: assignId, groupid: groupId, filter: '' },
      `${assignId}:participants:${groupId}`,
      options,
    );
  }

  /** Ids of people by the numbers that hide their names. Empty for those who may not look behind these. */
  async getUserMappings(assignId: number, options: AddonModAssignReadOptions): Promise<Map<number, number>> {
    const { assignments } = await this.read<{
      assignments: { assignmentid: number; mappings: { id: number; userid: number }[] }[];
    }>('mod_assign_get_user_mappings', { assignmentids: [assignId] }, `${assignId}:mappings`, options);
    const mappings = assignments.find(({ assignmentid }) => assignmentid === assignId)?.mappings ?? [];
    return new Map(mappings.map(({ id, userid }) => [id, userid]));
  }

  async getGrades(assignId: number, options: AddonModAssignReadOptions): Promise<AddonModAssignGrade[]> {
    const { assignments } = await this.read<{
      assignments: { assignmentid: number; grades: AddonModAssignGrade[] }[];
    }>('mod_assign_get_grades', { assignmentids: [assignId] }, `${assignId}:grades`, options);
    return assignments.find(({ assignmentid }) => assignmentid === assignId)?.grades ?? [];
  }

  // Telling the site. Each of these fails with its reason when it refuses.

  saveSubmission(assignId: number, plugindata: object, siteId?: string): Promise<void> {
    return this.write('mod_assign_save_submission', { assignmentid: assignId, plugindata }, siteId);
  }

  /** The user says that the submission is finished. It isn't kept for later: only the site can take it in time. */
  async submitForGrading(assignId: number, acceptsStatement: boolean, siteId?: string): Promise<void> {
    const userId = (await CoreSites.instance.getSite(siteId)).getUserId();
    await this.writeOnce(
      'mod_assign_submit_for_grading',
      { assignmentid: assignId, acceptsubmissionstatement: acceptsStatement ? 1 : 0 },
      ({ submission, teamsubmission, submissiongroupmemberswhoneedtosubmit: others = [] }) =>
        (teamsubmission ?? submission)?.status === AddonModAssignProvider.SUBMISSION_STATUS_SUBMITTED ||
        // The rest of the team has yet to agree.
        (!!teamsubmission && others.length > 0 && !others.includes(userId)),
      siteId,
    );
  }

  /** Fills the new attempt with what the one before it held. */
  async copyPreviousAttempt(assignId: number): Promise<void> {
    await this.writeOnce(
      'mod_assign_copy_previous_attempt',
      { assignmentid: assignId },
      ({ submission, teamsubmission }) =>
        (teamsubmission ?? submission)?.status !== AddonModAssignProvider.SUBMISSION_STATUS_REOPENED,
    );
  }

  /** @param form As the site's own form would send it. */
  submitGradingForm(assignId: number, userId: number, form: Record<string, string>, siteId?: string): Promise<void> {
    return this.write(
      'mod_assign_submit_grading_form',
      { assignmentid: assignId, userid: userId, jsonformdata: JSON.stringify(String(new URLSearchParams(form))) },
      siteId,
    );
  }

  private async read<Answer>(
    method: string,
    data: Record<string, unknown>,
    key: string,
    { cmId, readingStrategy, siteId }: AddonModAssignReadOptions,
    more: CoreSiteRequestPreSets = {},
  ): Promise<Answer> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.read<Answer>(method, data, {
      cacheKey: PREFIX + key,
      ...(cmId && { component: AddonModAssignProvider.COMPONENT, componentId: cmId }),
      ...getReadingStrategyPreSets(readingStrategy),
      ...more,
    });
  }

  private async write(method: string, data: Record<string, unknown>, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const [warning] = await site.write<SiteWarning[]>(method, data);
    if (warning) {
      // Its message says that something failed, its item why.
      throw new CoreWSError({ warningcode: warning.warningcode, message: warning.item || warning.message });
    }
  }

  /** For a step that can be made only once. */
  private async writeOnce(
    method: string,
    data: { assignmentid: number; acceptsubmissionstatement?: number },
    isDone: (attempt: AddonModAssignLastAttempt) => boolean,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    try {
      await makeSure(this.write(method, data, siteId), async () => {
        const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
        const { lastattempt } = await this.getSubmissionStatus(data.assignmentid, options);
        return !!lastattempt && isDone(lastattempt);
      });
    } finally {
      // Also when nobody can tell what became of it.
      (await CoreSites.instance.getSite(siteId)).noteChange();
    }
  }
}

export class AddonModAssign extends makeSingleton(AddonModAssignProvider) {}
