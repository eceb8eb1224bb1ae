import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreSavedForm } from '@/services/sync/page-block';
import { getErrorMessageFromError } from '@/services/utils/text/errors';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { readAnswers, readAssessmentForm } from './assessment-form';
import { describeEvaluation, describePlace } from './descriptions';
import type { AddonModWorkshopVersion } from './version';
import { NOTHING, markOfChange, markSubmissionOnSite, readPlace } from './workshop-marks';
import {
  AddonModWorkshopAssessmentEvaluation,
  AddonModWorkshopChange,
  AddonModWorkshopOffline,
  AddonModWorkshopPending,
  AddonModWorkshopSubmissionEvaluation,
  keyOfChange,
} from './workshop-offline';
import type {
  AddonModWorkshopAccess,
  AddonModWorkshopAnswer,
  AddonModWorkshopAssessment,
  AddonModWorkshopForm,
  AddonModWorkshopPhase,
  AddonModWorkshopSubmission,
  AddonModWorkshopUserGrades,
  AddonModWorkshopWorkshop,
} from './workshop-records';
import { shapeAssessment, shapePhase, shapeReportRow, shapeSubmission } from './workshop-shapes';
import { AddonModWorkshopSync } from './workshop-sync';
import {
  AddonModWorkshopReadOptions,
  WORKSHOP_COMPONENT,
  WSForm,
  WSPhase,
  WSReportRow,
  readAssessment,
  readForm,
  readReviewerAssessments,
  readSubmission,
  readSubmissionAssessments,
  readSubmissions,
  readWorkshop,
} from './workshop-ws';

/** `filter`: see `AddonModWorkshopReadOptions`. */
export type AddonModWorkshopOptions = CoreReadOptions & Pick<AddonModWorkshopReadOptions, 'filter'>;

/** The form around what is saved. */
export interface AddonModWorkshopSaving {
  files?: CoreFileUploaderFile[];
  /** It ends when the device has the change. */
  block?: CoreSavedForm;
  /** What was written, as HTML, to read and copy it should the site refuse. */
  written: readonly string[];
}

export interface AddonModWorkshopReport {
  grades: AddonModWorkshopSubmission[];
  hasNextPage: boolean;
}

/** Workshops, what people hand in there and what others think of it. */
@Injectable({ providedIn: 'root' })
export class AddonModWorkshopProvider {
  static readonly COMPONENT = WORKSHOP_COMPONENT;

  static readonly PHASE_SETUP = 10;
  static readonly PHASE_SUBMISSION = 20;
  static readonly PHASE_ASSESSMENT = 30;
  static readonly PHASE_CLOSED = 50;

  /** A submission was written, deleted or evaluated, here or on the site. Carries the `workshopId`. */
  static readonly SUBMISSION_CHANGED = 'addon_mod_workshop_submission_changed';
  /** The same for an assessment; also with `assessmentId` and the `userId` of who did it. */
  static readonly ASSESSMENT_SAVED = 'addon_mod_workshop_assessment_saved';

  /** People on a page of the report. */
  static readonly PER_PAGE = 10;
  /** The same where nobody reads them. */
  static readonly PER_SEARCH = 100;

  private readonly workshops = new CoreActivityRecords<AddonModWorkshopWorkshop>(
    'mod_workshop_get_workshops_by_courses',
    'workshops',
  );

  // Reading

  async getWorkshop(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModWorkshopWorkshop> {
    const workshop = await this.workshops.get(courseId, cmId, options);
    return { ...workshop, phase: Number(workshop.phase) };
  }

  getWorkshopAccessInformation(
    workshop: AddonModWorkshopWorkshop,
    options?: AddonModWorkshopOptions,
  ): Promise<AddonModWorkshopAccess> {
    return readWorkshop('get_workshop_access_information', { workshopid: workshop.id }, about(workshop, options));
  }

  /** The phases in their order, with what the user has to do in each. */
  async getUserPlan(
    workshop: AddonModWorkshopWorkshop,
    externalUrl = '',
    options?: AddonModWorkshopOptions,
  ): Promise<AddonModWorkshopPhase[]> {
    const { userplan } = await readWorkshop<{ userplan: { phases: WSPhase[] } }>(
      'get_user_plan',
      { workshopid: workshop.id },
      about(workshop, options),
    );
    return userplan.phases.map((phase) => shapePhase(phase, externalUrl)).sort((a, b) => a.code - b.code);
  }

  /** All that the user may see: the own one, those published, and for teachers everybody's. */
  async getSubmissions(
    workshop: AddonModWorkshopWorkshop,
    options?: AddonModWorkshopOptions,
  ): Promise<AddonModWorkshopSubmission[]> {
    const submissions = await readSubmissions(workshop.id, about(workshop, options));
    return submissions.map((submission) => shapeSubmission(workshop, submission));
  }

  async getSubmission(
    workshop: AddonModWorkshopWorkshop,
    submissionId: number,
    options?: AddonModWorkshopOptions,
  ): Promise<AddonModWorkshopSubmission> {
    return shapeSubmission(workshop, await readSubmission(submissionId, about(workshop, options)));
  }

  /** What others think of a submission. Fails for those who may not know it. */
  async getSubmissionAssessments(
    workshop: AddonModWorkshopWorkshop,
    submissionId: number,
    options?: AddonModWorkshopOptions,
  ): Promise<AddonModWorkshopAssessment[]> {
    const assessments = await readSubmissionAssessments(submissionId, about(workshop, options));
    return assessments.map((assessment) => shapeAssessment(workshop, assessment));
  }

  /** What somebody has to assess, or has assessed; the user when there is no id. */
  async getReviewerAssessments(
    workshop: AddonModWorkshopWorkshop,
    userId = 0,
    options?: AddonModWorkshopOptions,
  ): Promise<AddonModWorkshopAssessment[]> {
    const assessments = await readReviewerAssessments(workshop.id, userId, about(workshop, options));
    return assessments.map((assessment) => shapeAssessment(workshop, assessment));
  }

  async getAssessment(
    workshop: AddonModWorkshopWorkshop,
    assessmentId: number,
    options?: AddonModWorkshopOptions,
  ): Promise<AddonModWorkshopAssessment> {
    return shapeAssessment(workshop, await readAssessment(assessmentId, about(workshop, options)));
  }

  /** The questions of an assessment, and what was answered. */
  async getAssessmentForm(
    workshop: AddonModWorkshopWorkshop,
    assessmentId: number,
    options?: AddonModWorkshopOptions,
  ): Promise<{ form: AddonModWorkshopForm; answers: AddonModWorkshopAnswer[]; site: WSForm }> {
    const site = await readForm(assessmentId, about(workshop, options));
    return { form: readAssessmentForm(workshop.strategy, site), answers: readAnswers(site), site };
  }

  /** The user's own, once the workshop is closed. */
  getGrades(workshop: AddonModWorkshopWorkshop, options?: CoreReadOptions): Promise<AddonModWorkshopUserGrades> {
    return readWorkshop('get_grades', { workshopid: workshop.id }, about(workshop, options));
  }

  /** One page of what everybody has handed in and got for it. */
  async getGradesReport(
    workshop: AddonModWorkshopWorkshop,
    groupId: number,
    page: number,
    options?: AddonModWorkshopOptions,
    perpage = AddonModWorkshopProvider.PER_PAGE,
  ): Promise<AddonModWorkshopReport> {
    const { report } = await readWorkshop<{ report: { grades: WSReportRow[]; totalcount: number } }>(
      'get_grades_report',
      { workshopid: workshop.id, groupid: groupId, page, perpage },
      about(workshop, options),
    );
    return {
      grades: report.grades.map((row) => shapeReportRow(workshop, row)),
      hasNextPage: (page + 1) * perpage < report.totalcount,
    };
  }

  /**
   * The row of a submission: only there is what its author got for assessing.
   *
   * @param place Where it stands, if that is known.
   */
  async findInReport(
    workshop: AddonModWorkshopWorkshop,
    submissionId: number,
    place: { group: number; page: number } | undefined,
    options?: AddonModWorkshopOptions,
  ): Promise<AddonModWorkshopSubmission | undefined> {
    const isIt = ({ id }: AddonModWorkshopSubmission): boolean => id === submissionId;
    if (place) {
      return (await this.getGradesReport(workshop, place.group, place.page, options)).grades.find(isIt);
    }
    for (let page = 0, hasNextPage = true; hasNextPage; page++) {
      const report = await this.getGradesReport(workshop, 0, page, options, AddonModWorkshopProvider.PER_SEARCH);
      const found = report.grades.find(isIt);
      if (found) {
        return found;
      }
      ({ hasNextPage } = report);
    }
    return undefined;
  }

  // Saving. What can't be sent now waits on the device; each gives whether the site has it, and fails when it refuses.

  /** For everything that people do in a workshop. Fails with `AddonModWorkshopChangedError` when others were quicker. */
  async save(
    workshopId: number,
    data: AddonModWorkshopChange,
    saving: AddonModWorkshopSaving,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<boolean> {
    const { courseId, cmId } = data;
    const about = { courseId, cmId, written: saving.written.filter(Boolean) };
    const change = { item: workshopId, key: keyOfChange(data), data, about, files: saving.files };
    try {
      return await AddonModWorkshopSync.instance.save(change, siteId, saving.block);
    } catch (error) {
      const other = await ignoreErrors(this.findOtherVersion({ item: String(workshopId), data }, siteId));
      throw other ? new AddonModWorkshopChangedError(getErrorMessageFromError(error) ?? '', other) : error;
    } finally {
      // Also after a refusal: the workshop may be in another phase by now.
      this.tellOf(workshopId, data, siteId);
    }
  }

  /** Gives whether it is gone. Until the site can be reached, the user can change their mind. */
  async deleteSubmission(workshop: AddonModWorkshopWorkshop, submission: AddonModWorkshopSubmission): Promise<boolean> {
    const { id: workshopId, course: courseId, coursemodule: cmId } = workshop;
    const { id: submissionId, title } = submission;
    // On a slow site another account may be open by the time it can be deleted.
    const siteId = CoreSites.instance.getCurrentSiteId();
    const isOwn = submission.authorid === CoreSites.instance.getCurrentSiteUserId();
    const written = isOwn ? await AddonModWorkshopOffline.instance.find(workshopId, 'submission') : undefined;
    if (!submissionId && written && (await AddonModWorkshopSync.instance.takeBack(workshopId, 'submission'))) {
      this.tellOf(workshopId, written.data, siteId);
      return true;
    }
    const raw = submissionId
      ? await ignoreErrors(readSubmission(submissionId, about(workshop, { filter: false, siteId })))
      : undefined;
    return this.save(
      workshopId,
      {
        kind: 'deletion',
        courseId,
        cmId,
        submissionId,
        isOwn,
        basedOn: submissionId ? await markSubmissionOnSite(raw ?? submission) : NOTHING,
        // What waits is sent first.
        sentBefore: written ? [await markOfChange(written)] : [],
      },
      { written: [`<p>${Translate.instance.instant('addon.mod_workshop.deletesubmission')}</p>`, `<p>${title}</p>`] },
      siteId,
    );
  }

  /** The user wants to keep it after all. */
  async undoDeleteSubmission(workshop: AddonModWorkshopWorkshop, submissionId: number): Promise<void> {
    const deletion = await AddonModWorkshopOffline.instance.find(workshop.id, 'deletion', submissionId);
    if (deletion) {
      await AddonModWorkshopOffline.instance.discard(deletion);
      this.tellOf(workshop.id, deletion.data, CoreSites.instance.getCurrentSiteId());
    }
  }

  /** What a teacher decides about an assessment. */
  evaluateAssessment(
    workshopId: number,
    assessmentId: number,
    courseId: number,
    feedback: string,
    weight: number,
    grade: string,
    { version, block, ...place }: AddonModWorkshopEvaluated,
  ): Promise<boolean> {
    const evaluation = { feedback, weight, grade };
    return version.save<AddonModWorkshopAssessmentEvaluation>(
      workshopId,
      { kind: 'assessment-evaluation', assessmentId, courseId, ...place, ...evaluation },
      { written: describeEvaluation(evaluation), block },
    );
  }

  /** What a teacher decides about a submission. */
  evaluateSubmission(
    workshopId: number,
    submissionId: number,
    courseId: number,
    feedback: string,
    published: boolean,
    grade: string,
    { version, block, ...place }: AddonModWorkshopEvaluated,
  ): Promise<boolean> {
    const evaluation = { feedback, published, grade };
    return version.save<AddonModWorkshopSubmissionEvaluation>(
      workshopId,
      { kind: 'submission-evaluation', submissionId, courseId, ...place, ...evaluation },
      { written: describeEvaluation(evaluation), block },
    );
  }

  /** What the site has in the place of a change, unless that is what its author has seen. */
  async findOtherVersion(
    { item, data }: Pick<AddonModWorkshopPending, 'item' | 'data'>,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<AddonModWorkshopOtherVersion | undefined> {
    const place = await readPlace({ item, data }, siteId);
    if (place.isUntouched) {
      return undefined;
    }
    const workshop = await this.getWorkshop(data.courseId, data.cmId, { siteId });
    return { mark: place.mark, texts: describePlace(workshop, data.kind.endsWith('evaluation'), place) };
  }

  private tellOf(workshopId: number, data: AddonModWorkshopChange, siteId: string): void {
    if ('assessmentId' in data) {
      const { assessmentId } = data;
      const userId = CoreSites.instance.getCurrentSiteUserId();
      CoreEvents.trigger(AddonModWorkshopProvider.ASSESSMENT_SAVED, { workshopId, assessmentId, userId }, siteId);
    } else {
      CoreEvents.trigger(AddonModWorkshopProvider.SUBMISSION_CHANGED, { workshopId }, siteId);
    }
  }
}

/** What a teacher decides about. */
export interface AddonModWorkshopEvaluated {
  cmId: number;
  /** The most points of the grade. */
  maxGrade: number;
  version: AddonModWorkshopVersion;
  block?: AddonModWorkshopSaving['block'];
}

export interface AddonModWorkshopOtherVersion {
  mark: string;
  /** HTML */
  texts: readonly string[];
}

/** Nothing was saved: its user must see first what is there by now. */
export class AddonModWorkshopChangedError extends CoreError {
  protected static override readonly kind: string = 'AddonModWorkshopChangedError';

  constructor(
    message: string,
    readonly other: AddonModWorkshopOtherVersion,
  ) {
    super(message);
  }
}

export class AddonModWorkshop extends makeSingleton(AddonModWorkshopProvider) {}

function about(
  { coursemodule }: AddonModWorkshopWorkshop,
  options: AddonModWorkshopOptions = {},
): AddonModWorkshopReadOptions {
  return { ...options, cmId: coursemodule };
}
