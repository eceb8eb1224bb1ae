/*
 * Prepares an activity for use without a network. It reads the records that the screens will ask
 * for, so that their answers are there later, and returns the files that belong to the download.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreContentHost } from '@/services/content-host';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreFileSizeSum } from '@/services/utils/dom';
import { CoreSites } from '@/singletons/companions';
import { getActivityPackage } from './activity-package';
import { CoreH5P } from './h5p';
import { AddonModH5PActivity } from './h5pactivity';

/** Without a host for packages, a copy could not be played. */
export function canDownload(): boolean {
  return CoreH5P.instance.canDownload() && CoreContentHost.instance.isAvailable();
}

export async function getDownloadSize(cmId: number, courseId: number): Promise<CoreFileSizeSum> {
  const { file } = await getActivityPackage(await AddonModH5PActivity.instance.getH5PActivity(courseId, cmId));
  // Without a file the size is 0 and final. With a file of unknown size it is also 0, but total is
  // false, which marks the sum as incomplete.
  return { size: file?.filesize ?? 0, total: !file || file.filesize !== undefined };
}

/** All that the screens of an activity need without a network. */
export async function downloadActivity(
  cmId: number,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const activities = AddonModH5PActivity.instance;
  const activity = await activities.getH5PActivity(courseId, cmId, options);
  const own = { cmId, ...options };
  // The attempts are those of the user of the given site, which needn't be the current one.
  const userId = (await CoreSites.instance.getSite(options.siteId)).getUserId();
  // The last two calls give nothing that is used here. They are awaited so that a failure makes
  // the download fail, too.
  const [{ file }, { attempts = [] }] = await Promise.all([
    getActivityPackage(activity, options),
    activities.getUserAttempts(activity.id, { ...own, userId }),
    activities.getAccessInformation(activity.id, own),
    CoreContentHost.instance.install(),
  ]);
  // Needs the ids of the attempts, so it can't join the calls above.
  await Promise.all(attempts.map(({ id }) => activities.getAttemptResults(activity.id, id, own)));
  return [...introFilesOf(activity), ...(file ? [file] : [])];
}
