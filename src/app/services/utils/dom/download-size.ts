import { CoreError } from '@/classes/errors';
import { CoreApp, CoreFile, CoreTextUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { Translate } from '@/singletons/platform';

/** The size of a list of files. */
export interface CoreFileSizeSum {
  /** In bytes; negative if it could not be computed. */
  size: number;
  /** False if the size of some file is unknown: then `size` is the least it can be. */
  total: boolean;
}

/** The texts and limits of a question before a download. The texts are translation keys, the limits bytes. */
export interface CoreDownloadQuestionOptions {
  message?: string;
  unknownMessage?: string;
  wifiThreshold?: number;
  limitedThreshold?: number;
  alwaysConfirm?: boolean;
}

/**
 * The question to ask before a download; nothing if it is small enough.
 *
 * @throws CoreError if the device has no room for it.
 */
export async function downloadQuestion(
  size: CoreFileSizeSum,
  options: CoreDownloadQuestionOptions,
): Promise<string | undefined> {
  const readableSize = CoreTextUtils.instance.bytesToSize(size.size, 2);
  const availableSpace = await availableSpaceText(size.size, readableSize);
  const { wifiThreshold = CoreConstants.WIFI_DOWNLOAD_THRESHOLD, limitedThreshold = CoreConstants.DOWNLOAD_THRESHOLD } =
    options;
  const limited = CoreApp.instance.isNetworkAccessLimited();
  const { instance: translate } = Translate;
  const question = (key: string): string =>
    (limited ? translate.instant('core.course.confirmlimiteddownload') : '') +
    translate.instant(key, { size: readableSize, availableSpace });

  if (size.size < 0 || (size.size === 0 && !size.total)) {
    return question(options.unknownMessage || 'core.course.confirmdownloadunknownsize');
  }
  if (!size.total) {
    return question('core.course.confirmpartialdownloadsize');
  }
  if (options.alwaysConfirm || size.size >= wifiThreshold || (limited && size.size >= limitedThreshold)) {
    return question(
      options.message || (size.size === 0 ? 'core.course.confirmdownloadzerosize' : 'core.course.confirmdownload'),
    );
  }
  return undefined;
}

async function availableSpaceText(size: number, readableSize: string): Promise<string> {
  const available = await freeSpace(size);
  if (available === undefined) {
    return '';
  }
  const { instance: translate } = Translate;
  if (CoreApp.instance.isAndroid() && size > available - CoreConstants.MINIMUM_FREE_SPACE) {
    throw new CoreError(translate.instant('core.course.insufficientavailablespace', { size: readableSize }));
  }
  return translate.instant('core.course.availablespace', {
    available: CoreTextUtils.instance.bytesToSize(available, 2),
  });
}

/** The free space of the device, as far as the figure can be trusted. */
async function freeSpace(size: number): Promise<number | undefined> {
  let available: number;
  try {
    available = await CoreFile.instance.calculateFreeSpace();
  } catch {
    // A device that cannot tell must still be able to download.
    return undefined;
  }
  const exact =
    CoreApp.instance.isAndroid() || available < CoreConstants.IOS_FREE_SPACE_THRESHOLD || size > available / 2;
  return exact ? available : undefined;
}
