/*
 * Reads everything about an assignment that its screens will ask for, and collects the files to
 * download along with it. The user's own status comes first, because a grading summary in it
 * decides whether other people's work is read too. For those who grade, participants are listed by
 * group, merged, reduced to those who have submitted and read in batches. Many results are dropped
 * here, since the calls are made for the sake of the screens. Errors are ignored only where that
 * is said explicitly; any other failed read fails the whole download.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import type { CoreCourseModuleRecord } from '@/core/courses/services/records';
import { CoreGradesHelper } from '@/features/grades';
import { CoreUser } from '@/features/user';
import { CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { isFileEntry } from '@/services/utils/utils/files';
import { ignoreErrors } from '@/services/utils/utils/promises';

import { AddonModAssign } from './assign';
import type {
  AddonModAssignAssign,
  AddonModAssignParticipant,
  AddonModAssignPlugin,
  AddonModAssignSubmissionStatus,
} from './assign-records';
import { embeddedFilesOf } from './plugin-records';

/** People whose work is read at the same time: a site must not take a download for an attack. */
const AT_ONCE = 20;

/** Fetches what the screens of an assignment need, of students and of who grades. Gives the files that belong to it. */
export async function downloadAssignment(
  { id: cmId }: CoreCourseModuleRecord,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const assign = await AddonModAssign.instance.getAssignment(courseId, cmId, options);
  const own = await readStatus(assign, 0, options);
  const groupInfo = await CoreGroups.instance.getActivityGroupInfo(cmId, options);
  if (assign.teamsubmission) {
    await CoreGroups.instance.getActivityAllowedGroups(cmId, options);
  }
  const others = own.gradingsummary
    ? await downloadForGrading(
        assign,
        groupInfo.groups.map(({ id }) => id),
        options,
      )
    : [];
  return [...introFilesOf(assign), ...(assign.introattachments ?? []), ...[own, ...others].flatMap(filesOfStatus)];
}

/** Reads a status as it is shown, and as it is edited. */
async function readStatus(
  { id, cmid, course }: AddonModAssignAssign,
  userId: number,
  options: Required<CoreReadOptions>,
): Promise<AddonModAssignSubmissionStatus> {
  // Both variants are requested, but only the filtered one, first in the list, is returned and
  // searched for files.
  const [shown] = await Promise.all(
    [true, false].map((filter) =>
      AddonModAssign.instance.getSubmissionStatus(id, { ...options, cmId: cmid, userId, filter }),
    ),
  );
  // Zero or a negative number is no person, so no profile is looked up.
  const grader = shown.feedback?.grade?.grader ?? 0;
  if (grader > 0) {
    await CoreUser.instance.findUser(grader, course, options);
  }
  return shown;
}

async function downloadForGrading(
  assign: AddonModAssignAssign,
  groupIds: readonly number[],
  options: Required<CoreReadOptions>,
): Promise<AddonModAssignSubmissionStatus[]> {
  const { id, cmid, course } = assign;
  const own = { ...options, cmId: cmid };
  // Group 0 is added to the groups of the activity, and the set keeps it from being read twice if
  // it is already among them.
  const lists = await Promise.all(
    [...new Set([0, ...groupIds])].map(async (groupId) => {
      await AddonModAssign.instance.getSubmissionStatus(id, { ...own, groupId });
      // A list that can't be read counts as empty, so one group doesn't stop the others.
      return (await ignoreErrors(AddonModAssign.instance.listParticipants(id, groupId, own))) ?? [];
    }),
  );
  await Promise.all([
    AddonModAssign.instance.getSubmissions(id, own),
    AddonModAssign.instance.getGrades(id, own),
    AddonModAssign.instance.getUserMappings(id, own),
    ignoreErrors(CoreGradesHelper.instance.getActivitySettings(cmid, { ...options, component: 'mod_assign' })),
  ]);
  // Only what can be graded: a large course has many who haven't begun.
  const people = new Map(lists.flat().map((person) => [person.id, person]));
  // The map has left one record for each person, though someone in two groups appears in several
  // lists. Without it their work would be read repeatedly and its files returned more than once.
  const submitted = [...people.values()].filter((person) => person.submitted);
  const read = async ({ id: userId }: AddonModAssignParticipant): Promise<AddonModAssignSubmissionStatus> => {
    await Promise.all([
      CoreUser.instance.findUser(userId, course, options),
      ignoreErrors(CoreGradesHelper.instance.getActivityGrades(course, cmid, userId, options)),
    ]);
    return readStatus(assign, userId, options);
  };
  const statuses: AddonModAssignSubmissionStatus[] = [];
  // `splice` takes people out of the list, which is what ends the loop. With 45 people the batches
  // are 20, 20 and 5, and each starts when the one before it is complete.
  while (submitted.length) {
    statuses.push(...(await Promise.all(submitted.splice(0, AT_ONCE).map(read))));
  }
  return statuses;
}

function filesOfStatus({
  lastattempt,
  feedback,
  previousattempts,
}: AddonModAssignSubmissionStatus): CoreWSFileRecord[] {
  const submissions = [
    lastattempt?.submission,
    lastattempt?.teamsubmission,
    ...(previousattempts ?? []).map(({ submission }) => submission),
  ];
  const plugins: AddonModAssignPlugin[] = [...submissions, feedback].flatMap((one) => one?.plugins ?? []);
  // Entries that are local files are left out, as only records of files on the site can be
  // downloaded.
  return plugins.flatMap(embeddedFilesOf).filter((file): file is CoreWSFileRecord => !isFileEntry(file));
}
