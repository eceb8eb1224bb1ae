/*
 * Gathers everything that one submission of an assignment shows into a single record, and turns
 * parts of that record into text. The assignment is read first, because its id and settings steer
 * the rest; the submission status follows, then names, plugin checks and unsent input side by
 * side. For somebody else's work the data for grading is read last and added. What is written on
 * the device but not on the site stays beside the site's state, so that both can be compared and a
 * conflict told. The describing functions take finished records and make no requests.
 */
import { CoreGradesActivitySettings, CoreGradesHelper } from '@/features/grades';
import { CoreUser } from '@/features/user';
import { CoreGroups } from '@/services/groups';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonModAssign, AddonModAssignProvider } from './assign';
import { AddonModAssignHelper } from './assign-helper';
import {
  AddonModAssignGradeChange,
  AddonModAssignOffline,
  AddonModAssignPending,
  AddonModAssignSubmissionChange,
} from './assign-offline';
import type {
  AddonModAssignAssign,
  AddonModAssignFeedback,
  AddonModAssignLastAttempt,
  AddonModAssignPlugin,
  AddonModAssignSubmission,
} from './assign-records';
import { versionOfAttempt, versionOfGrade } from './assign-sync';
import { AddonModAssignGradeForm } from './grade-form';

/**
 * Follows whatever findUser resolves to, with null and undefined taken out, so a change there
 * shows up here when types are checked.
 */
type UserRecord = NonNullable<Awaited<ReturnType<typeof CoreUser.instance.findUser>>>;

/** Whose submission is shown. */
export interface AddonModAssignSubmissionPlace {
  courseId: number;
  moduleId: number;
  /** The signed-in user when absent. */
  submitId?: number;
}

/** All that the view of a submission shows, as the site had it when it was read. */
export interface AddonModAssignSubmissionView {
  assign: AddonModAssignAssign;
  /**
   * True only when the id of somebody other than the signed-in user was given; the user's own id
   * counts as their own view.
   */
  isGrading: boolean;
  /**
   * Stays false in the user's own view, even when the assignment hides names from those who grade.
   */
  blindMarking: boolean;
  /**
   * Absent in the user's own view, while names are hidden, and when the person isn't found.
   */
  user?: UserRecord;
  lastAttempt?: AddonModAssignLastAttempt;
  /** The name of the team. */
  groupName?: string;
  userSubmission?: AddonModAssignSubmission;
  plugins: AddonModAssignPlugin[];
  /** What the user wrote and the site doesn't have. */
  pending?: AddonModAssignPending<AddonModAssignSubmissionChange>;
  pendingPlugins: AddonModAssignPlugin[];
  /** Somebody has changed the submission on the site since. */
  isConflict: boolean;
  unsupportedEditPlugins: string[];
  /**
   * Also true when there is no earlier attempt at all.
   */
  isPreviousAttemptEmpty: boolean;
  /**
   * Each entry has one of the two: the person, or the bare number where the name is hidden or
   * unknown.
   */
  membersToSubmit: { blindId?: number; user?: UserRecord }[];
  /** 0 where attempts don't count. */
  currentAttempt: number;

  feedback?: AddonModAssignFeedback;
  feedbackPlugins: AddonModAssignPlugin[];
  grader?: UserRecord;
  /**
   * Set exactly when isGrading is true.
   */
  grading?: AddonModAssignGrading;
}

/** What only those who grade need. */
export interface AddonModAssignGrading {
  form: AddonModAssignGradeForm;
  canSave: boolean;
  /** The key of the reason when it can't. */
  obstacle: string;
  /** The page of the site on which the work can be graded. */
  url: string;
  allowAddAttempt: boolean;
  /** The feedback as it is edited: with all its languages, and with what the site doesn't have yet. */
  editablePlugins: AddonModAssignPlugin[];
  /** A grade that the site doesn't have. */
  pending?: AddonModAssignPending<AddonModAssignGradeChange>;
}

/**
 * @param readingStrategy `OnlyCache` for what the device knows. Otherwise whether something was handed in is true now.
 */
export async function readSubmissionView(
  { courseId, moduleId, submitId }: AddonModAssignSubmissionPlace,
  readingStrategy = ReadingStrategy.PreferNetwork,
): Promise<AddonModAssignSubmissionView> {
  const helper = AddonModAssignHelper.instance;
  const isKnown = readingStrategy === ReadingStrategy.OnlyCache;
  /** For what seldom changes. */
  const rarely = isKnown ? { readingStrategy } : {};
  const assign = await AddonModAssign.instance.getAssignment(courseId, moduleId, rarely);
  const isGrading = !!submitId && submitId !== CoreSites.instance.getCurrentSiteUserId();
  // The user's own work is asked for with 0, not with their id; only somebody else's carries an
  // id.
  const userId = isGrading ? submitId : 0;
  const options = { cmId: moduleId, userId, readingStrategy };
  // Not awaited, and its failure is ignored, so this extra read can neither delay nor break the
  // view. It is left out for reads from the cache and when grading, where readGrading does an
  // unfiltered read itself.
  if (!isGrading && !isKnown) {
    // What the edit page reads: the user may open it in a tunnel.
    void ignoreErrors(AddonModAssign.instance.getSubmissionStatus(assign.id, { ...options, filter: false }));
  }
  const { lastattempt: lastAttempt, ...status } = await AddonModAssign.instance.getSubmissionStatus(assign.id, options);

  const userSubmission = helper.getSubmission(assign, lastAttempt);
  const plugins = helper.getSubmissionPlugins(assign, userSubmission);
  const pending = isGrading ? undefined : await AddonModAssignOffline.instance.getSubmission(assign.id);
  const areNamesHidden = !!assign.blindmarking && !assign.revealidentities;
  const blindMarking = isGrading && areNamesHidden;
  // The latest attempt before the one shown. toSorted works on a copy, so the response keeps its
  // order. With attempts 0, 2, 1 and attempt 2 shown, the sorted list is 0, 1, 2 and the last
  // number below 2 is 1. Without a submission the limit is 0, which attempt 0 doesn't pass.
  const previous = status.previousattempts
    ?.toSorted((a, b) => a.attemptnumber - b.attemptnumber)
    .findLast(({ attemptnumber }) => attemptnumber < (userSubmission?.attemptnumber ?? 0))?.submission;
  const { feedback } = status;
  // Counts from 1 while attemptnumber counts from 0, so attemptnumber 1 gives 2. It is 0 only when
  // attempts are never reopened and no earlier one exists; an earlier attempt makes it count
  // whatever the setting says.
  const currentAttempt =
    assign.attemptreopenmethod === AddonModAssignProvider.ATTEMPT_REOPEN_METHOD_NONE && !previous
      ? 0
      : (userSubmission?.attemptnumber ?? 0) + 1;

  // The names on the left must keep the order of the promises below. One rejection rejects the
  // whole view; findGroupName catches the failure of its own request, so a missing team name
  // doesn't do that. The grader is looked up only for an id above 0.
  const [user, groupName, pendingPlugins, unsupportedEditPlugins, isPreviousAttemptEmpty, membersToSubmit, grader] =
    await Promise.all([
      isGrading && !blindMarking ? CoreUser.instance.findUser(submitId, courseId) : undefined,
      lastAttempt?.submissiongroup ? findGroupName(moduleId, lastAttempt.submissiongroup, userId, rarely) : undefined,
      pending ? helper.applyPending(plugins, pending) : [],
      helper.getUnsupportedEditPlugins(plugins),
      previous ? helper.isEmpty(previous.plugins ?? []) : true,
      findMembers(lastAttempt?.submissiongroupmemberswhoneedtosubmit ?? [], courseId, areNamesHidden, rarely),
      (feedback?.grade?.grader ?? 0) > 0
        ? CoreUser.instance.findUser(feedback!.grade!.grader, courseId, rarely)
        : undefined,
    ]);

  // A conflict needs both a refusal by the site and a version other than the one the input was
  // based on; input that still waits to be sent is none. Feedback plugins are listed for a grader
  // even before there is feedback, for a student only once there is some.
  return {
    assign,
    isGrading,
    blindMarking,
    user: user ?? undefined,
    lastAttempt,
    groupName,
    userSubmission,
    plugins,
    pending,
    pendingPlugins,
    isConflict: pending?.refusal !== undefined && versionOfAttempt(lastAttempt) !== pending.data.basedOn,
    unsupportedEditPlugins,
    isPreviousAttemptEmpty,
    membersToSubmit,
    currentAttempt,
    feedback,
    feedbackPlugins: isGrading || feedback ? helper.getFeedbackPlugins(assign, feedback?.plugins) : [],
    grader: grader ?? undefined,
    grading: isGrading ? await readGrading(assign, submitId, currentAttempt, userSubmission) : undefined,
  };
}

/**
 * Asks for the gradebook and the status with PreferNetwork; the strategy of the view isn't passed
 * in. The status is read again with filter off, because the form and the editable feedback must
 * start from the unfiltered texts.
 */
async function readGrading(
  assign: AddonModAssignAssign,
  userId: number,
  currentAttempt: number,
  submission: AddonModAssignSubmission | undefined,
): Promise<AddonModAssignGrading> {
  const { cmid, course, id } = assign;
  const options = { readingStrategy: ReadingStrategy.PreferNetwork };
  // Settings and gradebook may fail without harm to the view: the first gives undefined or null,
  // the second is ignored. A failure of the status or of the offline store rejects the whole read.
  const [settings, gradebook, editable, pending] = await Promise.all([
    readSettings(cmid),
    ignoreErrors(CoreGradesHelper.instance.getActivityGrades(course, cmid, userId, options)),
    AddonModAssign.instance.getSubmissionStatus(id, {
      cmId: cmid,
      userId,
      filter: false,
      ...options,
    }),
    AddonModAssignOffline.instance.getGrade(id, userId),
  ]);
  // Both undefined and null settings fall back to an empty method, which isn't the 'simple' that
  // canSave looks for.
  const form = new AddonModAssignGradeForm(
    assign,
    settings ?? { maxGrade: 0, method: '', outcomes: [] },
    gradebook ?? [],
    editable.feedback,
  );
  // The unsent grade goes in after the form was built from the site's data, so that the teacher
  // finds their own entries again.
  if (pending) {
    form.restore(pending.data.form, userId);
  }
  const site = CoreSites.instance.getCurrentSite();
  // currentAttempt counts from 1: with a maximum of 3, attempt 2 leaves one more, attempt 3 none.
  const attemptsLeft =
    assign.maxattempts === AddonModAssignProvider.UNLIMITED_ATTEMPTS || currentAttempt < assign.maxattempts;
  // The obstacle is filled in even when canSave is true, so check canSave first. Null settings
  // point to the network, everything else to a grade that the app can't give.
  return {
    form,
    canSave: form.method === 'simple',
    obstacle: settings === null ? 'core.networkerrormsg' : 'addon.mod_assign.cannotgradefromapp',
    url: `${site?.getURL()}/mod/assign/view.php?id=${cmid}&action=grader&userid=${userId}`,
    allowAddAttempt:
      assign.attemptreopenmethod === 'manual' &&
      attemptsLeft &&
      submission?.status === AddonModAssignProvider.SUBMISSION_STATUS_SUBMITTED,
    editablePlugins: AddonModAssignHelper.instance.applyFeedback(
      AddonModAssignHelper.instance.getFeedbackPlugins(assign, editable.feedback?.plugins),
      pending?.data.form,
    ),
    pending,
  };
}

/** Nothing for those who may not grade; null when nobody can tell without a network. */
async function readSettings(cmId: number): Promise<CoreGradesActivitySettings | undefined | null> {
  try {
    return await CoreGradesHelper.instance.getActivitySettings(cmId, { component: AddonModAssignProvider.COMPONENT });
  } catch (error) {
    // An error that the site itself returned is an answer and gives undefined. Any other failure
    // leaves the question open and gives null, which readGrading turns into the network message.
    return isWebServiceError(error) ? undefined : null;
  }
}

/** Whether somebody else has graded since the teacher did. */
export function isGradeConflict({ grading, feedback }: AddonModAssignSubmissionView): boolean {
  // Without grading data, a pending grade or a refusal the result is false, and the versions
  // aren't compared.
  const pending = grading?.pending;
  return pending?.refusal !== undefined && versionOfGrade(feedback) !== pending.data.basedOn;
}

async function findGroupName(
  moduleId: number,
  groupId: number,
  userId: number,
  { readingStrategy }: CoreReadOptions,
): Promise<string | undefined> {
  // A failed request, or a team that isn't among the allowed groups, leaves the name out.
  const allowed = await ignoreErrors(
    CoreGroups.instance.getActivityAllowedGroups(moduleId, { userId, readingStrategy }),
  );
  return allowed?.groups.find(({ id }) => id === groupId)?.name;
}

async function findMembers(
  ids: readonly number[],
  courseId: number,
  isBlind: boolean,
  options: CoreReadOptions,
): Promise<AddonModAssignSubmissionView['membersToSubmit']> {
  // Hidden names are never looked up. The result has one entry for each id, in the same order, in
  // both branches.
  if (isBlind || !ids.length) {
    return ids.map((blindId) => ({ blindId }));
  }
  const people = await CoreUser.instance.findUsers([...ids], courseId, options);
  return ids.map((id) => (people.has(id) ? { user: people.get(id) } : { blindId: id }));
}

/** The attempt that is shown, and how many there can be; nothing where attempts don't count. */
export function describeAttempt({ assign, currentAttempt: current }: AddonModAssignSubmissionView): string {
  // Attempt 2 of at most 3 gives the translated text with 2 and 3, attempt 2 without a limit gives
  // "2", and 0 gives an empty string.
  const isUnlimited = assign.maxattempts === AddonModAssignProvider.UNLIMITED_ATTEMPTS;
  return current && !isUnlimited
    ? Translate.instance.instant('addon.mod_assign.outof', { $a: { current, total: assign.maxattempts } })
    : String(current || '');
}

/** How much time is left, or was. Plain text, and the class of its row. */
export function describeTimeRemaining(
  { duedate }: AddonModAssignAssign,
  lastAttempt: AddonModAssignLastAttempt | undefined,
  submission: AddonModAssignSubmission | undefined,
): { text: string; state: string } {
  // An extension replaces the due date; 0 counts as no extension, and as no due date.
  const due = lastAttempt?.extensionduedate || duedate;
  if (!due) {
    return { text: '', state: '' };
  }
  const isSubmitted = submission?.status === AddonModAssignProvider.SUBMISSION_STATUS_SUBMITTED;
  // Submitted work is measured at the time it was last modified, anything else at the present
  // time. Due at 1000 and submitted at 1300 gives -300: the sign picks the late text, and the
  // absolute value 300 is what gets formatted. Exactly 0 isn't late.
  const left = due - (isSubmitted ? submission.timemodified : CoreTimeUtils.instance.timestamp());
  const duration = CoreTimeUtils.instance.formatTime(Math.abs(left));
  const translate = (key: string): string => Translate.instance.instant(`addon.mod_assign.${key}`, { $a: duration });
  if (isSubmitted) {
    return left < 0
      ? { text: translate('submittedlate'), state: 'latesubmission' }
      : { text: translate('submittedearly'), state: 'earlysubmission' };
  }
  return left < 0 ? { text: translate('overdue'), state: 'overdue' } : { text: duration, state: 'timeremaining' };
}
