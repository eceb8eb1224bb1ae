import { CoreError } from '@/classes/errors';
import { MINIMUM_TAVLIN_VERSION } from '@/classes/site/versions';
import { translatedError } from '@/classes/translated-error';
import { isNotFound } from '@/device/file';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';
import { CoreFilepoolFileOptions } from './database';
import { FilepoolDownloads } from './downloads';
import { FilepoolFiles, isFileOutdated } from './files';
import { getFileIdByUrl, getRevisionFromUrl, withoutPreview } from './ids';
import { FilepoolQueue } from './queue';

/** In bytes: fetched by itself on any connection, and fetched before it is opened. */
export const DOWNLOAD_THRESHOLD = 2097152;
/** In bytes: fetched by itself on Wi-Fi. */
export const WIFI_DOWNLOAD_THRESHOLD = 20971520;

/** Whether a file of this size is fetched without asking the user. */
export function shouldDownload(size: number): boolean {
  return size <= DOWNLOAD_THRESHOLD || (CoreApp.instance.isWifi() && size <= WIFI_DOWNLOAD_THRESHOLD);
}

/** Fails for a large file that can be played while it loads. */
export async function shouldDownloadBeforeOpen(url: string, size: number): Promise<void> {
  if (size >= 0 && size <= DOWNLOAD_THRESHOLD) {
    return;
  }
  const mimetype = await CoreUtils.instance.getMimeTypeFromUrl(url);
  if (mimetype.includes('video') || mimetype.includes('audio')) {
    throw new CoreError('File is audio or video.');
  }
}

type FileVersionArguments = [
  timemodified?: number,
  checkSize?: boolean,
  downloadUnknown?: boolean,
  options?: CoreFilepoolFileOptions,
  revision?: number,
];

/** Tells screens the state of a file and the address to show it from. */
export class FilepoolServing {
  /** In bytes, by address. */
  protected readonly sizeCache = new Map<string, number>();

  constructor(
    protected readonly files: FilepoolFiles,
    protected readonly downloads: FilepoolDownloads,
    protected readonly queue: FilepoolQueue,
    protected readonly logger: CoreLogger,
  ) {}

  /** Never fails. */
  async getFileStateByUrl(
    siteId: string,
    fileUrl: string,
    timemodified = 0,
    filePath?: string,
    revision = 0,
  ): Promise<CoreDownloadStatus> {
    const file = await ignoreErrors(this.knownVersion(siteId, fileUrl, timemodified, revision));
    if (!file) {
      return CoreConstants.NOT_DOWNLOADABLE;
    }

    const { fileId, url } = file;
    const [queued, row] = await Promise.all([
      this.queue.findFileInQueue(siteId, fileId),
      this.files.findVersionInPool(siteId, fileId),
    ]);
    if (queued || (await this.downloads.isDownloading(siteId, fileId, url, filePath))) {
      return CoreConstants.DOWNLOADING;
    }
    if (!row) {
      return CoreConstants.NOT_DOWNLOADED;
    }
    return isFileOutdated(row, file.revision, file.timemodified) ? CoreConstants.OUTDATED : CoreConstants.DOWNLOADED;
  }

  async isFileDownloadable(
    siteId: string,
    fileUrl: string,
    timemodified = 0,
    filePath?: string,
    revision?: number,
  ): Promise<boolean> {
    const state = await this.getFileStateByUrl(siteId, fileUrl, timemodified, filePath, revision);
    return state !== CoreConstants.NOT_DOWNLOADABLE;
  }

  protected async knownVersion(
    siteId: string,
    fileUrl: string,
    timemodified: number,
    revision: number,
  ): Promise<{ fileId: string; url: string; timemodified: number; revision: number }> {
    const file = await this.files.fixPluginfileURL(siteId, fileUrl, timemodified);
    return {
      fileId: getFileIdByUrl(file.fileurl),
      url: file.fileurl,
      timemodified: file.timemodified || timemodified,
      revision: revision || getRevisionFromUrl(file.fileurl),
    };
  }

  /**
   * The local address of a stored file, else the one on the site; the file is then queued when its size allows that.
   *
   * @param mode "src" for images and players, "url" for everything else.
   * @param checkSize Whether large files are left on the site.
   * @param downloadUnknown Whether files of unknown size are queued on Wi-Fi.
   */
  async getFileUrlByUrl(
    siteId: string,
    fileUrl: string,
    component?: string,
    componentId?: string | number,
    mode: 'url' | 'src' = 'url',
    timemodified = 0,
    checkSize = true,
    downloadUnknown = false,
    options: CoreFilepoolFileOptions = {},
    revision = 0,
  ): Promise<string> {
    const file = await this.knownVersion(siteId, fileUrl, timemodified, revision);
    const { fileId, url } = file;
    const queueIfNeeded = (): Promise<void> =>
      this.addToQueueIfNeeded(
        siteId,
        url,
        component,
        componentId,
        file.timemodified,
        checkSize,
        downloadUnknown,
        options,
        file.revision,
      );

    const row = await this.files.findFileInPool(siteId, fileId);
    if (!row || (CoreApp.instance.isOnline() && isFileOutdated(row, file.revision, file.timemodified))) {
      void ignoreErrors(queueIfNeeded());
      return url;
    }

    try {
      return mode === 'src'
        ? await this.files.getInternalSrcById(siteId, fileId)
        : await this.files.getInternalUrlById(siteId, fileId);
    } catch (error) {
      // When the whole file area is missing, the files may still be there the next time.
      if (isNotFound(error)) {
        this.logger.debug(`File ${fileId} not found on disk`);
        void ignoreErrors(ignoreErrors(this.files.removeFileById(siteId, fileId)).then(queueIfNeeded));
      }
      return url;
    }
  }

  getUrlByUrl(
    siteId: string,
    fileUrl: string,
    component?: string,
    componentId?: string | number,
    ...version: FileVersionArguments
  ): Promise<string> {
    return this.getFileUrlByUrl(siteId, fileUrl, component, componentId, 'url', ...version);
  }

  getSrcByUrl(
    siteId: string,
    fileUrl: string,
    component?: string,
    componentId?: string | number,
    ...version: FileVersionArguments
  ): Promise<string> {
    return this.getFileUrlByUrl(siteId, fileUrl, component, componentId, 'src', ...version);
  }

  /** Queues a file when its size allows that, and then completes when it has been fetched. */
  async addToQueueIfNeeded(
    siteId: string,
    fileUrl: string,
    component?: string,
    componentId?: string | number,
    timemodified = 0,
    checkSize = true,
    downloadUnknown = false,
    options: CoreFilepoolFileOptions = {},
    revision = 0,
  ): Promise<void> {
    if (checkSize) {
      const size = await this.getRemoteSize(fileUrl);
      if (size > 0 ? !shouldDownload(size) : !downloadUnknown || !CoreApp.instance.isWifi()) {
        return;
      }
    }
    await this.queue.addToQueueByUrl(
      siteId,
      fileUrl,
      component,
      componentId,
      timemodified,
      undefined,
      undefined,
      0,
      options,
      revision,
      true,
    );
  }

  protected async getRemoteSize(fileUrl: string): Promise<number> {
    const known = this.sizeCache.get(fileUrl);
    if (known) {
      return known;
    }
    if (!CoreApp.instance.isOnline()) {
      throw translatedError('core.cannotconnect', { $a: MINIMUM_TAVLIN_VERSION });
    }
    const size = await CoreWS.instance.getRemoteFileSize(withoutPreview(fileUrl));
    if (size > 0) {
      this.sizeCache.set(fileUrl, size);
    }
    return size;
  }
}
