/*
 * Picks the file that stands for the package of an activity, preferring the deployed one and
 * asking the site about an uploaded one.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreH5P } from './h5p';
import { AddonModH5PActivity } from './h5pactivity';
import type { AddonModH5PActivityRecord } from './records';

/** The package of an activity, and whether the site hands it out: if not, it only plays there. */
export async function getActivityPackage(
  { deployedfile, package: uploaded = [], displayoptions, coursemodule }: AddonModH5PActivityRecord,
  options: CoreReadOptions = {},
): Promise<{ file?: CoreWSFileRecord; canDownload: boolean }> {
  const file = deployedfile ?? uploaded[0];
  // Without an address or with downloads switched off, the file is still returned, so that a
  // caller can know of it.
  if (!file?.fileurl || !CoreH5P.instance.canDownload()) {
    return { file, canDownload: false };
  }
  // A deployed file is taken as it is, without a further request. Only an uploaded one is looked
  // up with its display options.
  const downloadable =
    deployedfile ??
    (await CoreH5P.instance.getPackageFile(file.fileurl, CoreH5P.instance.readDisplayOptions(displayoptions), {
      component: AddonModH5PActivity.instance.COMPONENT,
      componentId: coursemodule,
      ...options,
    }));
  return { file: downloadable ?? file, canDownload: !!downloadable };
}
