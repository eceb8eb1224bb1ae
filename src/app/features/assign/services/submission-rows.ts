import { CoreUser } from '@/features/user';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { AddonModAssign, AddonModAssignProvider } from './assign';
import { AddonModAssignHelper } from './assign-helper';
import { AddonModAssignOffline } from './assign-offline';
import type {
  AddonModAssignAssign,
  AddonModAssignGrade,
  AddonModAssignParticipant,
  AddonModAssignSubmission,
} from './assign-records';

/** One person in the list of those who grade. It also serves as the record of the avatar. */
export interface AddonModAssignSubmissionRow {
  /** Always the id of the person, also while names are hidden. */
  submitid: number;
  id: number;
  /** Shown in place of a hidden name. */
  blindid?: number;
  userfullname?: string;
  profileimageurl?: string;
  /** The team. */
  groupname?: string;
  noGroups: boolean;
  manyGroups: boolean;
  statusTranslated: string;
  statusColor: string;
  gradingStatusTranslationId: string;
  gradingColor: string;
}

export interface AddonModAssignSubmissionRows {
  rows: AddonModAssignSubmissionRow[];
  /** Sites without a list of participants show only who has handed in something. */
  haveAllParticipants: boolean;
}

/**
 * The people whose work is graded, with the state of each.
 *
 * @param groupId Only those of a group; 0 for all.
 * @param status Only submissions in this state, or those that need grading.
 */
export async function readSubmissionRows(
  assign: AddonModAssignAssign,
  submissions: readonly AddonModAssignSubmission[],
  groupId: number,
  status?: string,
  given: CoreReadOptions = {},
): Promise<AddonModAssignSubmissionRows> {
  const options = { ...given, cmId: assign.cmid };
  const isBlind = !!assign.blindmarking && !assign.revealidentities;
  const [listed, grades, mappings, gradedHere] = await Promise.all([
    ignoreErrors(AddonModAssign.instance.listParticipants(assign.id, groupId, options)),
    ignoreErrors(AddonModAssign.instance.getGrades(assign.id, options)),
    isBlind ? ignoreErrors(AddonModAssign.instance.getUserMappings(assign.id, options)) : undefined,
    AddonModAssignOffline.instance.getGradedUsers(assign.id),
  ]);
  const blindIds = new Map(Array.from(mappings ?? [], ([blindId, userId]) => [userId, blindId]));
  const participants = listed ?? (await findAuthors(assign, submissions, isBlind));

  const rows = participants.flatMap((person) => {
    const submission = submissions.find(({ userid, groupid }) =>
      assign.teamsubmission ? !userid && groupid === (person.groupid ?? 0) : userid === person.id,
    );
    const state = person.submissionstatus ?? submission?.status ?? AddonModAssignProvider.SUBMISSION_STATUS_NEW;
    const needsGrading = listed ? person.requiregrading : isUngraded(person.id, submission, grades);
    // A grade that the site refused, since somebody else was faster perhaps, still needs a decision.
    const isToDo = needsGrading || gradedHere.has(person.id);
    if (status && (status === AddonModAssignProvider.NEED_GRADING ? !isToDo : state !== status)) {
      return [];
    }
    const helper = AddonModAssignHelper.instance;
    const recordId = person.recordid && person.recordid > 0 ? person.recordid : undefined;
    return {
      submitid: person.id,
      id: person.id,
      blindid: isBlind ? (recordId ?? blindIds.get(person.id)) : undefined,
      userfullname: isBlind ? undefined : person.fullname,
      profileimageurl: isBlind ? undefined : person.profileimageurl,
      groupname: person.groupname,
      noGroups: !person.groups?.length,
      manyGroups: (person.groups?.length ?? 0) > 1,
      statusTranslated: helper.getStatusText(state),
      statusColor: helper.getStatusColor(state),
      ...describeGrading(submission?.gradingstatus, needsGrading, gradedHere.has(person.id)),
    };
  });
  return { rows, haveAllParticipants: !!listed };
}

function describeGrading(
  gradingStatus: string | undefined,
  needsGrading: boolean,
  isGradedHere: boolean,
): Pick<AddonModAssignSubmissionRow, 'gradingStatusTranslationId' | 'gradingColor'> {
  if (isGradedHere) {
    return { gradingStatusTranslationId: 'addon.mod_assign.gradenotsynced', gradingColor: 'warning' };
  }
  if (gradingStatus === 'graded' && needsGrading) {
    // The student went on after the grade.
    return { gradingStatusTranslationId: 'addon.mod_assign.gradedfollowupsubmit', gradingColor: 'warning' };
  }
  const helper = AddonModAssignHelper.instance;
  return {
    gradingStatusTranslationId: helper.getGradingStatusKey(gradingStatus),
    gradingColor: helper.getGradingColor(gradingStatus),
  };
}

function isUngraded(
  userId: number,
  submission: AddonModAssignSubmission | undefined,
  grades: readonly AddonModAssignGrade[] = [],
): boolean {
  if (submission?.status !== AddonModAssignProvider.SUBMISSION_STATUS_SUBMITTED) {
    return false;
  }
  const grade = grades.find(({ userid }) => userid === userId);
  return !grade || Number(grade.grade) < 0 || grade.timemodified < submission.timemodified;
}

/** Where the site has no list of participants. */
async function findAuthors(
  { course }: AddonModAssignAssign,
  submissions: readonly AddonModAssignSubmission[],
  isBlind: boolean,
): Promise<AddonModAssignParticipant[]> {
  const ids = submissions.flatMap(({ userid }) => userid || []);
  const people = isBlind ? undefined : await CoreUser.instance.findUsers(ids, course);
  return ids.map((id) => ({
    id,
    fullname: people?.get(id)?.fullname ?? '',
    profileimageurl: people?.get(id)?.profileimageurl,
    submitted: true,
    requiregrading: false,
  }));
}
