/*
 * Reads in three rounds, each needing the one before: the record gives the id, then rights and
 * groups decide which analyses and answers are fetched last. A single failed read rejects the
 * whole download, so no file list comes back.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { AddonModFeedback } from './feedback';

/** Reads what the screens of a feedback need without a network. Gives its files. */
export async function downloadFeedback(
  cmId: number,
  courseId: number,
  readOptions: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const { instance } = AddonModFeedback;
  const { siteId, readingStrategy } = readOptions;
  const options = { ...readOptions, cmId };
  const feedback = await instance.getFeedbackByModule(courseId, cmId, readOptions);
  const [access, { items }, groupInfo] = await Promise.all([
    instance.getAccessRights(feedback.id, options),
    instance.getItems(feedback.id, options),
    CoreGroups.instance.getActivityGroupInfo(cmId, { siteId, readingStrategy }),
  ]);
  // The results are dropped; these calls are made only for the reading itself. Someone who can't
  // answer now skips the three reads about an unfinished response.
  await Promise.all([
    ...(access.canviewanalysis
      ? groupsOf(groupInfo).map((groupId) => instance.getGroupAnalysis(feedback.id, { ...options, groupId }))
      : []),
    ...(access.cancomplete && access.cansubmit && access.isopen && !access.isempty
      ? [
          instance.getPageToResume(feedback.id, options),
          instance.getAnswers(feedback.id, options),
          instance.getTimeOfUnfinished(feedback.id, options),
        ]
      : []),
  ]);
  return [...introFilesOf(feedback), ...items.flatMap(({ itemfiles }) => itemfiles)];
}

/** Those that the screen offers. */
function groupsOf({ groups, separateGroups, visibleGroups }: CoreActivityGroupsInfo): number[] {
  // Groups 4 and 7 give [4, 7], without 0 for everybody. With group mode on but no groups listed,
  // no analysis is read.
  return separateGroups || visibleGroups ? groups.map(({ id }) => id) : [0];
}
