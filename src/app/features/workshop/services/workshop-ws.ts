/*
 * Calls the site's workshop functions and types what they answer, without converting it. Reads go
 * through `readWorkshop`, which adds the prefix of the function and the cache settings; the small
 * readers around it name the parameters and mostly unwrap the one property that holds the result.
 * Writes take another way: `writeWorkshop` sends them straight to the site and turns a negative
 * status into an `AddonModWorkshopRefusedError`. The interfaces describe raw answers, so a change
 * in their keys isn't noticed at run time.
 */
import { CoreWSError, CoreWSErrorSource } from '@/classes/errors';
import type { CoreSiteRequestPreSets } from '@/classes/site';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreActivityAnswers, CoreActivityReadOptions } from '@/core/courses/services/activity-answers';
import type { CoreStatusAnswer } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';

// The site's functions for workshops, and what they answer. Grades are in percent, except in the report.

/** Of files, answers and blocked synchronisations. */
export const WORKSHOP_COMPONENT = 'mod_workshop';

export interface AddonModWorkshopReadOptions extends CoreActivityReadOptions {
  /** False for texts that are going to be edited: saving a filtered one would lose its other languages. */
  filter?: boolean;
}

export interface WSPair {
  name: string;
  value: string;
}

/**
 * Grades and feedback can be null or left out altogether, so check for both.
 */
export interface WSSubmission {
  id: number;
  workshopid: number;
  authorid: number;
  title: string;
  content: string;
  contentfiles?: CoreWSFileRecord[];
  attachmentfiles?: CoreWSFileRecord[];
  timemodified: number;
  /**
   * Can come as a number, so test whether it is truthy and don't compare it with `true`.
   */
  published: boolean | number;
  grade?: number | null;
  gradeover?: number | null;
  gradeoverby?: number | null;
  feedbackauthor?: string | null;
}

/**
 * Unlike in a submission, the grades here are there but null as long as nobody has given them.
 */
export interface WSAssessment {
  id: number;
  submissionid: number;
  reviewerid: number;
  weight: number;
  grade: number | null;
  gradinggrade: number | null;
  gradinggradeover: number | null;
  gradinggradeoverby: number | null;
  feedbackreviewer: string | null;
  feedbackauthor: string | null;
  feedbackcontentfiles?: CoreWSFileRecord[];
  feedbackattachmentfiles?: CoreWSFileRecord[];
}

export interface WSReview {
  userid: number;
  assessmentid: number;
  submissionid: number;
  grade: number | null;
  gradinggrade: number | null;
  gradinggradeover: number | null;
  weight: number;
}

/**
 * One row is one person: what they handed in, who assessed it (`reviewedby`) and whom they
 * assessed (`reviewerof`).
 */
export interface WSReportRow {
  userid: number;
  submissionid: number;
  submissiontitle: string;
  submissionmodified: number;
  submissiongrade?: number | null;
  submissiongradeover?: number | null;
  gradinggrade?: number | null;
  reviewedby?: WSReview[];
  reviewerof?: WSReview[];
}

export interface WSPhase {
  /**
   * The number by which `getUserPlan` sorts the phases, on the same scale as the `PHASE_`
   * constants.
   */
  code: number;
  title: string;
  tasks?: { code: string; title: string; details?: string; link?: string | null; completed?: string | null }[];
  actions?: { type?: string; url?: string }[];
}

export interface WSForm {
  /**
   * Keep the spelling: it is the key in the site's answer, and another one would read undefined.
   */
  dimenssionscount: number;
  fields: WSPair[];
  /** What was answered before. */
  current: WSPair[];
  dimensionsinfo?: { id: number; scale?: string }[];
}

/**
 * Shared by all reads of this module, so that they are filed under the same component.
 */
const answers = new CoreActivityAnswers(WORKSHOP_COMPONENT);

/**
 * `filter` is split off because it belongs to the settings of the request; the other options go to
 * `answers.read`. It is passed on only when it was set, so false gets through while undefined
 * leaves the default alone.
 */
export function readWorkshop<Reply>(
  name: string,
  data: Record<string, unknown>,
  { filter, ...options }: AddonModWorkshopReadOptions,
): Promise<Reply> {
  // What was deleted must not look as if it were still there.
  const preSets: CoreSiteRequestPreSets = { cacheErrors: ['invalidrecord'], ...(filter !== undefined && { filter }) };
  // Callers give the short name: `get_submission` becomes `mod_workshop_get_submission`.
  return answers.read<Reply>(`mod_workshop_${name}`, data, options, preSets);
}

/**
 * A refusal isn't handled here. The submission view catches it and then looks for the user's own
 * assessment instead.
 */
export async function readSubmissionAssessments(
  submissionId: number,
  options: AddonModWorkshopReadOptions,
): Promise<WSAssessment[]> {
  const data = { submissionid: submissionId };
  return (await readWorkshop<{ assessments: WSAssessment[] }>('get_submission_assessments', data, options)).assessments;
}

/** @param userId 0 for the user. */
export async function readReviewerAssessments(
  workshopId: number,
  userId: number,
  options: AddonModWorkshopReadOptions,
): Promise<WSAssessment[]> {
  const data = { workshopid: workshopId, userid: userId };
  return (await readWorkshop<{ assessments: WSAssessment[] }>('get_reviewer_assessments', data, options)).assessments;
}

export async function readSubmissions(
  workshopId: number,
  options: AddonModWorkshopReadOptions,
): Promise<WSSubmission[]> {
  // No page is sent: the answer is taken as the complete list.
  const data = { workshopid: workshopId };
  return (await readWorkshop<{ submissions: WSSubmission[] }>('get_submissions', data, options)).submissions;
}

export async function readSubmission(
  submissionId: number,
  options: AddonModWorkshopReadOptions,
): Promise<WSSubmission> {
  const data = { submissionid: submissionId };
  return (await readWorkshop<{ submission: WSSubmission }>('get_submission', data, options)).submission;
}

export async function readAssessment(
  assessmentId: number,
  options: AddonModWorkshopReadOptions,
): Promise<WSAssessment> {
  const data = { assessmentid: assessmentId };
  return (await readWorkshop<{ assessment: WSAssessment }>('get_assessment', data, options)).assessment;
}

/**
 * Gives the whole answer, without unwrapping, because `getAssessmentForm` takes both the questions
 * and the earlier answers from it.
 */
export function readForm(assessmentId: number, options: AddonModWorkshopReadOptions): Promise<WSForm> {
  return readWorkshop('get_assessment_form_definition', { assessmentid: assessmentId }, options);
}

type WSWarning = CoreWSErrorSource & { item?: string };

/** The site hasn't done it. */
export class AddonModWorkshopRefusedError extends CoreWSError {
  /** Why, by the names of the fields that it is about. */
  readonly fields: Readonly<Record<string, string>>;

  constructor(warnings: readonly WSWarning[]) {
    // The first warning speaks for the whole error, and its own code replaces `notdone`. With an
    // empty list, `notdone` is what remains.
    super({ warningcode: 'notdone', ...warnings[0] });
    // A title warning "A" and one without an item "B" give `title` with "A" and an empty name with
    // "B". When two are about the same field, the later message stays.
    this.fields = Object.fromEntries(warnings.map(({ item, message }) => [item ?? '', message ?? '']));
  }
}

/** Tells the site, and fails with its reason when it refuses. */
export async function writeWorkshop(name: string, data: Record<string, unknown>, siteId?: string): Promise<void> {
  const site = await CoreSites.instance.getSite(siteId);
  // `warnings` may be left out, and the error needs a list to read from.
  const { status, warnings = [] } = await site.write<CoreStatusAnswer>(`mod_workshop_${name}`, data);
  // Only the status decides. Warnings that come with a positive one are dropped.
  if (!status) {
    throw new AddonModWorkshopRefusedError(warnings);
  }
}
