/*
 * Reads all that a workshop screen shows and gives it as one object: for the index, for a
 * submission and for an assessment. Each reader gets the workshop first, because its phase decides
 * what else is asked, and then runs the requests that don't depend on each other side by side.
 * Changes that still wait on the device are laid over the site's answers before people are added
 * to them. Nothing is kept between calls: the workshop, the pending changes and the reading
 * options are handed from function to function. `prepareToWrite` starts from a finished index view
 * and only fills the cache.
 */
import { CoreWSError } from '@/classes/errors';
import type { CoreCourseModuleRecord } from '@/core/courses/services/records';
import type { CoreUserProfile } from '@/features/user';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonModWorkshop, AddonModWorkshopProvider, AddonModWorkshopReport } from './workshop';
import { AddonModWorkshopHelper } from './workshop-helper';
import { AddonModWorkshopOffline, AddonModWorkshopPending } from './workshop-offline';
import type {
  AddonModWorkshopAccess,
  AddonModWorkshopAssessment,
  AddonModWorkshopPhase,
  AddonModWorkshopSubmission,
  AddonModWorkshopUserGrades,
  AddonModWorkshopWorkshop,
} from './workshop-records';

// What each screen shows, read as a whole.

const { PHASE_SUBMISSION, PHASE_ASSESSMENT, PHASE_CLOSED } = AddonModWorkshopProvider;

/** A page of the report of a group. */
export interface AddonModWorkshopReportPlace {
  group: number;
  /**
   * Counted from 0, and only meaningful together with its group. With 10 rows a page, page 1 holds
   * rows 11 to 20.
   */
  page: number;
}

export interface AddonModWorkshopIndexView {
  activity: AddonModWorkshopWorkshop;
  /**
   * True for a waiting change of whatever kind in this workshop, not only for one of the
   * submission.
   */
  hasOffline: boolean;
  access: AddonModWorkshopAccess;
  phases: AddonModWorkshopPhase[];
  /**
   * The bare permission, whatever the phase; `showSubmit` narrows it to the submission phase and
   * to what `canWrite` allows.
   */
  canSubmit: boolean;
  /** The submission can be written now. */
  showSubmit: boolean;
  /**
   * The user's own, with waiting changes applied. Undefined when neither leaves anything to show.
   */
  submission?: AddonModWorkshopSubmission;
  /**
   * True when there is something in `assessments`. With an empty list it takes `canpeerassess`: at
   * phase 30 the examples must also be done, from 40 on they no longer matter.
   */
  canAssess: boolean;
  assessments: AddonModWorkshopAssessment[];
  /**
   * Empty until the workshop is closed, even if some are marked as published before.
   */
  publishedSubmissions: AddonModWorkshopSubmission[];
  userGrades?: AddonModWorkshopUserGrades;
  groupInfo?: CoreActivityGroupsInfo;
  /**
   * Its group and page are those that were really read, which can differ from those asked for.
   */
  report?: AddonModWorkshopReport & AddonModWorkshopReportPlace;
}

export async function readIndexView(
  { id: cmId, url }: Pick<CoreCourseModuleRecord, 'id' | 'url'>,
  courseId: number,
  place: AddonModWorkshopReportPlace,
  given: CoreReadOptions,
): Promise<AddonModWorkshopIndexView> {
  // From here on use these options and not `given`: after a change of phase they ask the site
  // first, so that no list from the old phase is mixed with the new one.
  const { workshop, options } = await readCurrentPhase(courseId, cmId, given);
  const [access, phases, pending] = await Promise.all([
    AddonModWorkshop.instance.getWorkshopAccessInformation(workshop, ofThisMoment(options)),
    AddonModWorkshop.instance.getUserPlan(workshop, url, ofThisMoment(options)),
    AddonModWorkshopOffline.instance.getAll(workshop.id),
  ]);
  const { phase } = workshop;
  const isClosed = phase >= PHASE_CLOSED;
  // Once closed, the list is needed also by those who can't submit, because the published
  // submissions are picked from it.
  const needsSubmissions = phase >= PHASE_SUBMISSION && (access.cansubmit || isClosed);
  // What the phase or the permissions rule out costs no request. At phase 20 a student who can
  // submit causes one, for the submissions; a teacher who sees all of them also gets the report.
  // An error in one of these reads fails the whole view.
  const [submissions, assessments, userGrades, report] = await Promise.all([
    needsSubmissions ? AddonModWorkshop.instance.getSubmissions(workshop, options) : [],
    phase >= PHASE_ASSESSMENT ? readToAssess(workshop, pending, options) : [],
    isClosed ? AddonModWorkshop.instance.getGrades(workshop, options) : undefined,
    phase >= PHASE_SUBMISSION && access.canviewallsubmissions
      ? readReport(workshop, place, pending, options)
      : undefined,
  ]);

  const helper = AddonModWorkshopHelper.instance;
  const userId = CoreSites.instance.getCurrentSiteUserId();
  // The list can hold other people's submissions too, so the own one is found by its author.
  const onSite = submissions.find(({ authorid }) => authorid === userId);
  const own = await helper.applyOwnChanges(workshop, onSite, pending);
  // `addPeople` works on lists, hence the list of one. Without an own submission it isn't called
  // and `submission` stays undefined.
  const [submission] = own ? await helper.addPeople([own], workshop.course, options) : [];
  const published = isClosed ? submissions.filter((one) => one.published) : [];
  // Spreading `report` adds both `groupInfo` and `report`. When it is undefined, neither key is
  // there.
  return {
    activity: workshop,
    hasOffline: pending.length > 0,
    access,
    phases,
    canSubmit: access.cansubmit,
    showSubmit: phase === PHASE_SUBMISSION && access.cansubmit && helper.canWrite(access, submission),
    submission,
    canAssess:
      assessments.length > 0 ||
      (access.canpeerassess && (access.examplesassessedbeforeassessment || phase > PHASE_ASSESSMENT)),
    assessments,
    publishedSubmissions: await helper.addPeople(published, workshop.course, options),
    userGrades,
    ...report,
  };
}

/** What keeps the user from doing something now may be over, also by what was done in a browser: it is always asked for. */
function ofThisMoment(options: CoreReadOptions): CoreReadOptions {
  // The default stands first, so a strategy that the caller has chosen replaces it.
  return { readingStrategy: ReadingStrategy.PreferNetwork, ...options };
}

/** When a phase ends, everybody's turn is another one: so the site is always asked, and then no older answer counts. */
async function readCurrentPhase(
  courseId: number,
  cmId: number,
  options: CoreReadOptions,
): Promise<{ workshop: AddonModWorkshopWorkshop; options: CoreReadOptions }> {
  const read = (readingStrategy: ReadingStrategy | undefined): Promise<AddonModWorkshopWorkshop> =>
    AddonModWorkshop.instance.getWorkshop(courseId, cmId, { ...options, readingStrategy });
  // A caller with a strategy of its own gets exactly that: one read, no comparison of phases.
  if (options.readingStrategy !== undefined) {
    return { workshop: await read(options.readingStrategy), options };
  }
  // This must come before the read from the network, which may replace the cached answer;
  // afterwards there would be no old phase left to compare with.
  const known = await ignoreErrors(read(ReadingStrategy.OnlyCache));
  const workshop = await read(ReadingStrategy.PreferNetwork);
  // Cached 20 and now 30 makes the following reads prefer the network; 30 and 30 leaves the
  // options as they came. With nothing cached, `known` is undefined and counts as a change.
  const isSame = known?.phase === workshop.phase;
  return { workshop, options: isSame ? options : { ...options, readingStrategy: ReadingStrategy.PreferNetwork } };
}

/** What the user has to assess, with the submissions. */
async function readToAssess(
  workshop: AddonModWorkshopWorkshop,
  pending: readonly AddonModWorkshopPending[],
  options: CoreReadOptions,
): Promise<AddonModWorkshopAssessment[]> {
  const assessments = await AddonModWorkshop.instance.getReviewerAssessments(workshop, 0, options);
  // Waiting changes go in first; `addSubmissions` then copies each result, so they are kept.
  const applied = assessments.map((one) => AddonModWorkshopHelper.instance.applyToAssessment(workshop, one, pending));
  return addSubmissions(workshop, applied, options);
}

/** To each assessment what it is about. */
async function addSubmissions(
  workshop: AddonModWorkshopWorkshop,
  assessments: readonly AddonModWorkshopAssessment[],
  options: CoreReadOptions,
): Promise<AddonModWorkshopAssessment[]> {
  // One that can't be read any more doesn't keep the user from the others.
  const found = await Promise.all(
    assessments.map(({ submissionid }) =>
      unlessRefused(AddonModWorkshop.instance.getSubmission(workshop, submissionid, options)),
    ),
  );
  // Refused ones are taken out first, so this list can be shorter than the assessments.
  const submissions = await AddonModWorkshopHelper.instance.addPeople(
    found.filter((one) => one !== undefined),
    workshop.course,
    options,
  );
  // Matched by id and not by position, because of those gaps. For submissions 4, 5 and 6 with 5
  // refused, the second assessment stays in the list with an undefined `submission`.
  return assessments.map((assessment) => ({
    ...assessment,
    submission: submissions.find(({ id }) => id === assessment.submissionid),
  }));
}

/**
 * Goes in a fixed order: the groups, then the group that is allowed, then the page in it, then the
 * rows with waiting evaluations and people.
 */
async function readReport(
  workshop: AddonModWorkshopWorkshop,
  place: AddonModWorkshopReportPlace,
  pending: readonly AddonModWorkshopPending[],
  options: CoreReadOptions,
): Promise<Pick<AddonModWorkshopIndexView, 'groupInfo' | 'report'>> {
  const { coursemodule, course } = workshop;
  const { siteId, readingStrategy } = options;
  const groupInfo = await CoreGroups.instance.getActivityGroupInfo(coursemodule, { siteId, readingStrategy });
  // Not every teacher may see all groups.
  const group = CoreGroups.instance.validateGroupId(place.group, groupInfo);
  // A page number is of no use in another group. If page 3 of group 7 was asked for and group 2 is
  // what comes back, page 0 of group 2 is read.
  const page = group === place.group ? place.page : 0;
  const { grades, hasNextPage } = await AddonModWorkshop.instance.getGradesReport(workshop, group, page, options);
  const helper = AddonModWorkshopHelper.instance;
  const rows = grades.map((submission) => helper.applyEvaluation(workshop, submission, pending));
  return { groupInfo, report: { group, page, hasNextPage, grades: await helper.addPeople(rows, course, options) } };
}

/**
 * Comes in two forms. Opened for one assessment, `assessment` is set, both lists are empty and the
 * three permissions are false; otherwise `assessment` is undefined and the lists are filled as far
 * as the user may see them.
 */
export interface AddonModWorkshopSubmissionView {
  workshop: AddonModWorkshopWorkshop;
  access: AddonModWorkshopAccess;
  submission: AddonModWorkshopSubmission;
  /** That the page is about. */
  assessment?: AddonModWorkshopAssessment;
  /**
   * The entry of `reviewedby` that the user wrote, as the same object.
   */
  ownAssessment?: AddonModWorkshopAssessment;
  reviewedby: AddonModWorkshopAssessment[];
  reviewerof: AddonModWorkshopAssessment[];
  canEdit: boolean;
  /**
   * Who has `candeletesubmissions` can do it in whatever phase. Others can only delete their own,
   * while the site doesn't have it yet or still allows changes.
   */
  canDelete: boolean;
  canAddFeedback: boolean;
}

export interface AddonModWorkshopSubmissionIds {
  courseId: number;
  cmId: number;
  /** 0 for the user's own, as long as the site doesn't have it. */
  submissionId: number;
  assessmentId?: number;
  /** Where its row stands in the report, if it was opened there. */
  report?: AddonModWorkshopReportPlace;
}

export async function readSubmissionView(
  { courseId, cmId, submissionId, assessmentId, report }: AddonModWorkshopSubmissionIds,
  options: CoreReadOptions,
): Promise<AddonModWorkshopSubmissionView> {
  // Has to be there before the rest, since its phase decides how fresh the submission must be.
  const workshop = await AddonModWorkshop.instance.getWorkshop(courseId, cmId, options);
  const [access, pending, onSite] = await Promise.all([
    AddonModWorkshop.instance.getWorkshopAccessInformation(workshop, ofThisMoment(options)),
    AddonModWorkshopOffline.instance.getAll(workshop.id),
    readOneSubmission(workshop, submissionId, newestWhileEvaluated(workshop, options)),
  ]);
  const isInReport = access.canviewallsubmissions && workshop.phase >= PHASE_ASSESSMENT && !assessmentId;
  // Read only for its `gradinggrade`. A failure here costs that grade and not the page. Without a
  // place, the report is searched page by page.
  const row = isInReport
    ? await ignoreErrors(AddonModWorkshop.instance.findInReport(workshop, submissionId, report, options))
    : undefined;
  const helper = AddonModWorkshopHelper.instance;
  const userId = CoreSites.instance.getCurrentSiteUserId();
  // Id 0 means the own one even when the site has nothing, as for a submission that was only
  // written on the device.
  const isOwn = !submissionId || onSite?.authorid === userId;
  const current = isOwn ? await helper.applyOwnChanges(workshop, onSite, pending) : onSite;
  // Reached for instance with id 0 when neither the site nor the device has a submission.
  if (!current) {
    throw new CoreWSError({ errorcode: 'invalidrecord', message: Translate.instance.instant('core.gone') });
  }
  const [submission] = await helper.addPeople(
    [helper.applyEvaluation(workshop, { ...current, gradinggrade: row?.gradinggrade }, pending)],
    courseId,
    options,
  );

  const lists = assessmentId ? undefined : await readAssessments(workshop, access, submission, options);
  // Both lists go through `addReviewers` as one, the received assessments first; the slices below
  // depend on that order.
  const found = assessmentId
    ? [await readOneAssessment(workshop, assessmentId, options)]
    : [...(lists?.reviewedby ?? []), ...(lists?.reviewerof ?? [])];
  const all = (await helper.addReviewers(found, courseId, options)).map((one) => ({
    ...helper.applyToAssessment(workshop, one, pending),
    ownAssessment: one.reviewerid === userId,
  }));
  // Cuts the joined list apart again: with 3 received and 2 given, indexes 0 to 2 belong here and
  // 3 to 4 to `reviewerof`. So the steps between must keep length and order.
  const reviewedby = lists ? all.slice(0, lists.reviewedby.length) : [];
  const { phase } = workshop;
  return {
    workshop,
    access,
    submission,
    assessment: assessmentId ? all[0] : undefined,
    ownAssessment: reviewedby.find(({ ownAssessment }) => ownAssessment),
    reviewedby,
    reviewerof: lists ? all.slice(lists.reviewedby.length) : [],
    canEdit: isOwn && !assessmentId && phase === PHASE_SUBMISSION && helper.canWrite(access, submission),
    canDelete:
      !assessmentId &&
      (access.candeletesubmissions || (isOwn && (!submission.id || access.modifyingsubmissionallowed))),
    canAddFeedback: !assessmentId && access.canoverridegrades && isEvaluated(workshop),
  };
}

async function readOneSubmission(
  workshop: AddonModWorkshopWorkshop,
  submissionId: number,
  options: CoreReadOptions,
): Promise<AddonModWorkshopSubmission | undefined> {
  if (submissionId) {
    return AddonModWorkshop.instance.getSubmission(workshop, submissionId, options);
  }
  // It may have been sent since the page was opened.
  const userId = CoreSites.instance.getCurrentSiteUserId();
  // Errors are swallowed, so that a submission that exists only on the device can be shown without
  // a network.
  const known = await ignoreErrors(AddonModWorkshop.instance.getSubmissions(workshop, options));
  return known?.find(({ authorid }) => authorid === userId);
}

/** The user's own stand in the list of those to do, which is there also without a network. */
async function readOneAssessment(
  workshop: AddonModWorkshopWorkshop,
  assessmentId: number,
  options: CoreReadOptions,
): Promise<AddonModWorkshopAssessment> {
  // If the list can't be read or doesn't hold the id, the single assessment is asked for, and an
  // error of that one does reach the caller.
  const own = await ignoreErrors(AddonModWorkshop.instance.getReviewerAssessments(workshop, 0, options));
  return (
    own?.find(({ id }) => id === assessmentId) ??
    AddonModWorkshop.instance.getAssessment(workshop, assessmentId, options)
  );
}

/** What others think of a submission, and what its author thinks of theirs, as far as the user may know. */
async function readAssessments(
  workshop: AddonModWorkshopWorkshop,
  access: AddonModWorkshopAccess,
  { id, authorid }: AddonModWorkshopSubmission,
  options: CoreReadOptions,
): Promise<Pick<AddonModWorkshopSubmissionView, 'reviewedby' | 'reviewerof'>> {
  // Without an id the site has nothing to be asked about, and before phase 30 both lists stay
  // empty without a request.
  if (!id || workshop.phase < PHASE_ASSESSMENT) {
    return { reviewedby: [], reviewerof: [] };
  }
  const userId = CoreSites.instance.getCurrentSiteUserId();
  const isOwn = authorid === userId;
  // For the own submission the reviewer is passed as 0. Someone else's `authorid` must not be 0,
  // because that would ask for the user's own assessments instead.
  const [received, given] = await Promise.all([
    unlessRefused(AddonModWorkshop.instance.getSubmissionAssessments(workshop, id, options)),
    isOwn || (access.canviewallassessments && authorid)
      ? unlessRefused(AddonModWorkshop.instance.getReviewerAssessments(workshop, isOwn ? 0 : authorid, options))
      : undefined,
  ]);
  // Reviewers don't see what others found, only their own.
  const own = received
    ? undefined
    : await unlessRefused(AddonModWorkshop.instance.getReviewerAssessments(workshop, 0, options));
  // An empty `received` is an answer and stays empty; only undefined, a refusal, falls back to
  // what the user wrote about this submission.
  return {
    reviewedby:
      received ?? own?.filter(({ submissionid, reviewerid }) => submissionid === id && reviewerid === userId) ?? [],
    reviewerof: await addSubmissions(workshop, given ?? [], options),
  };
}

/** Nothing where the user may not know it. */
async function unlessRefused<T>(answer: Promise<T>): Promise<T | undefined> {
  try {
    // The `await` is needed: returning the bare promise would let its rejection pass by the
    // `catch`.
    return await answer;
  } catch (error) {
    // Only what `isWebServiceError` recognises becomes undefined. Other errors go on, so that they
    // don't look like a missing permission.
    if (isWebServiceError(error)) {
      return undefined;
    }
    throw error;
  }
}

export interface AddonModWorkshopAssessmentView {
  workshop: AddonModWorkshopWorkshop;
  access: AddonModWorkshopAccess;
  assessment: AddonModWorkshopAssessment;
  /**
   * The same as `assessment.reviewer`.
   */
  profile?: CoreUserProfile;
  /** The user can decide about it. */
  evaluating: boolean;
}

export async function readAssessmentView(
  courseId: number,
  cmId: number,
  assessmentId: number,
  options: CoreReadOptions,
): Promise<AddonModWorkshopAssessmentView> {
  const workshop = await AddonModWorkshop.instance.getWorkshop(courseId, cmId, options);
  const [access, pending, onSite] = await Promise.all([
    AddonModWorkshop.instance.getWorkshopAccessInformation(workshop, options),
    AddonModWorkshopOffline.instance.getAll(workshop.id),
    AddonModWorkshop.instance.getAssessment(workshop, assessmentId, newestWhileEvaluated(workshop, options)),
  ]);
  const helper = AddonModWorkshopHelper.instance;
  // Waiting changes are applied before the reviewer is added, as in the other views.
  const [assessment] = await helper.addReviewers(
    [helper.applyToAssessment(workshop, onSite, pending)],
    courseId,
    options,
  );
  return {
    workshop,
    access,
    assessment,
    profile: assessment.reviewer,
    evaluating: (access.canallocate || access.canoverridegrades) && isEvaluated(workshop),
  };
}

/** Between the assessments and the end the teachers decide. */
export function isEvaluated({ phase }: AddonModWorkshopWorkshop): boolean {
  // Both ends are excluded: 40 gives true, 30 and 50 give false.
  return phase > PHASE_ASSESSMENT && phase < PHASE_CLOSED;
}

/** Several teachers may decide at the same time: nobody should start from what another one has just changed. */
function newestWhileEvaluated(workshop: AddonModWorkshopWorkshop, options: CoreReadOptions): CoreReadOptions {
  // As in `ofThisMoment`, a strategy given by the caller wins. In other phases the options pass
  // unchanged.
  return isEvaluated(workshop) ? { readingStrategy: ReadingStrategy.PreferNetwork, ...options } : options;
}

/**
 * Reads what is needed to write here, as it is edited: without a network it is of use only if it is there already. Nobody
 * waits for it.
 */
export async function prepareToWrite(
  { activity: workshop, access, showSubmit, assessments }: AddonModWorkshopIndexView,
  given: CoreReadOptions = {},
): Promise<void> {
  // `filter` comes last so that `given` can't switch it on again.
  const options = { ...given, filter: false };
  // One failed read neither stops the others nor rejects. Each assessment takes two reads, so
  // three of them make six requests.
  await Promise.allSettled([
    ...(showSubmit ? [AddonModWorkshop.instance.getSubmissions(workshop, options)] : []),
    ...(access.assessingallowed && workshop.phase === PHASE_ASSESSMENT
      ? assessments.flatMap(({ id }) => [
          AddonModWorkshop.instance.getAssessment(workshop, id, options),
          AddonModWorkshop.instance.getAssessmentForm(workshop, id, options),
        ])
      : []),
  ]);
}
