import { CoreError } from '@/classes/errors';
import type { CoreWSProgressCallback } from '@/services/ws/types';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreFile, CoreMimetypeUtils, CorePluginFile, CoreSites, CoreWS } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { CoreFilepoolFileOptions, CoreFilepoolFileRecord } from './database';
import { notifyFileDownloadError, notifyFileDownloaded, notifyFileDownloading } from './events';
import { FilepoolFiles, isCopyOfRow, isFileOutdated } from './files';
import { createComponentLinks, getFileIdByUrl, getRevisionFromUrl, storableUrl, withoutPreview } from './ids';

/** What is known about the version of a file that is fetched. */
export interface CoreFilepoolDownloadOptions extends CoreFilepoolFileOptions {
  revision?: number;
  timemodified?: number;
}

/** Fetches single files and records them. */
export class FilepoolDownloads {
  /** The downloads that run now, by site and place. */
  protected readonly filePromises = new Map<string, { fileId: string; promise: Promise<string> }>();

  constructor(
    protected readonly files: FilepoolFiles,
    protected readonly logger: CoreLogger,
  ) {}

  /** Fetches a file and gives its local address. The caller has made sure that there is a file area. */
  async downloadForPoolByUrl(
    siteId: string,
    fileUrl: string,
    options: CoreFilepoolDownloadOptions = {},
    filePath?: string,
    onProgress?: CoreWSProgressCallback,
    poolFileObject?: CoreFilepoolFileRecord,
  ): Promise<string> {
    const fileId = getFileIdByUrl(fileUrl);
    if (poolFileObject && poolFileObject.fileId !== fileId) {
      this.logger.error(`Invalid object to update passed: ${poolFileObject.fileId} is not ${fileId}`);
      throw new CoreError('Invalid object to update passed.');
    }
    return this.download(siteId, fileId, fileUrl, options, filePath, onProgress);
  }

  /** Where a download puts the file; without a known extension the site is asked for one. */
  protected async targetPath(siteId: string, fileId: string, fileUrl: string, filePath?: string): Promise<string> {
    const extension = CoreMimetypeUtils.instance.guessExtensionFromUrl(fileUrl);
    return filePath || this.files.getFilePath(siteId, fileId, extension);
  }

  /** Whether the file is on its way to its place, or to the given one, outside the queue too. */
  async isDownloading(siteId: string, fileId: string, fileUrl: string, filePath?: string): Promise<boolean> {
    return (
      this.filePromises.size > 0 &&
      this.filePromises.get(`${siteId}/${await this.targetPath(siteId, fileId, fileUrl, filePath)}`)?.fileId === fileId
    );
  }

  /** @param onArrival Called when the site has given all. Then the file goes to its place and is noted. */
  async download(
    siteId: string,
    fileId: string,
    fileUrl: string,
    options: CoreFilepoolDownloadOptions,
    filePath?: string,
    onProgress?: CoreWSProgressCallback,
    onArrival?: () => void,
  ): Promise<string> {
    const path = await this.targetPath(siteId, fileId, fileUrl, filePath);

    // Two transfers into one place would mix their bytes, and one file can have several addresses.
    const place = `${siteId}/${path}`;
    const running = this.filePromises.get(place);
    if (running?.fileId === fileId) {
      return running.promise;
    }
    const run = async (): Promise<string> => {
      await (running && ignoreErrors(running.promise));
      return this.fetchAndRecord(siteId, fileId, fileUrl, options, path, !filePath, onProgress, onArrival);
    };
    const entry = { fileId, promise: run() };
    this.filePromises.set(place, entry);
    try {
      return await entry.promise;
    } finally {
      if (this.filePromises.get(place) === entry) {
        this.filePromises.delete(place);
      }
    }
  }

  protected async fetchAndRecord(
    siteId: string,
    fileId: string,
    fileUrl: string,
    options: CoreFilepoolDownloadOptions,
    path: string,
    addExtension: boolean,
    onProgress?: CoreWSProgressCallback,
    onArrival?: () => void,
  ): Promise<string> {
    const site = await CoreSites.instance.getSite(siteId);
    if (!site.canDownloadFiles()) {
      throw new CoreError("Site doesn't allow downloading files.");
    }

    // A preview has the id of the file itself, and would later be shown in its place.
    const file = await CoreWS.instance.downloadFile(withoutPreview(fileUrl), path, addExtension, onProgress, onArrival);
    try {
      await CorePluginFile.instance.treatDownloadedFile(fileUrl, file, siteId, onProgress);
      if (!addExtension) {
        await this.files.addCopy(siteId, fileId, file.path);
      }
      await this.files.addFileToPool(siteId, fileId, {
        downloadTime: Date.now(),
        stale: 0,
        url: storableUrl(fileUrl),
        revision: options.revision,
        timemodified: options.timemodified,
        isexternalfile: options.isexternalfile ? 1 : 0,
        repositorytype: options.repositorytype,
        path: file.path,
        extension: file.extension,
      });
    } catch (error) {
      // The site may have been deleted meanwhile. Without a row nobody would ever remove the file.
      if (!(await this.files.findFileInPool(siteId, fileId))) {
        await ignoreErrors(CoreFile.instance.removeFile(file.path));
      }
      throw error;
    }
    return file.toURL();
  }

  /**
   * The local address of a file, which is fetched first unless a current copy is there. Without a network an old copy
   * is good enough.
   *
   * @param ignoreStale Whether an old copy is always good enough.
   */
  async downloadUrl(
    siteId: string,
    fileUrl: string,
    ignoreStale?: boolean,
    component?: string,
    componentId?: string | number,
    timemodified = 0,
    onProgress?: CoreWSProgressCallback,
    filePath?: string,
    options: CoreFilepoolFileOptions = {},
    revision?: number,
  ): Promise<string> {
    if (!CoreFile.instance.isAvailable()) {
      throw new CoreError('File system cannot be used.');
    }
    const file = await this.files.fixPluginfileURL(siteId, fileUrl);
    const fileId = getFileIdByUrl(file.fileurl);
    const version = {
      timemodified: file.timemodified || timemodified,
      revision: revision || getRevisionFromUrl(file.fileurl),
    };

    const localUrl =
      (await this.usableCopy(siteId, fileId, version, ignoreStale, filePath)) ??
      (await this.downloadWithEvents(
        siteId,
        fileId,
        file.fileurl,
        { isexternalfile: options.isexternalfile, repositorytype: options.repositorytype, ...version },
        createComponentLinks(component, componentId),
        filePath,
        onProgress,
      ));
    if (component) {
      await ignoreErrors(this.files.addFileLink(siteId, fileId, component, componentId));
    }
    return localUrl;
  }

  protected async usableCopy(
    siteId: string,
    fileId: string,
    { revision, timemodified }: { revision: number; timemodified: number },
    ignoreStale?: boolean,
    filePath?: string,
  ): Promise<string | undefined> {
    const row = await this.files.findFileInPool(siteId, fileId);
    const isCurrent = row && !isFileOutdated(row, revision, timemodified) && isCopyOfRow(row, filePath);
    if (!row || (!isCurrent && CoreApp.instance.isOnline() && !ignoreStale)) {
      return undefined;
    }
    return ignoreErrors(
      filePath ? this.files.getInternalUrlByPath(filePath) : this.files.getInternalUrlById(siteId, fileId),
    );
  }

  protected async downloadWithEvents(
    siteId: string,
    fileId: string,
    fileUrl: string,
    options: CoreFilepoolDownloadOptions,
    links: ReturnType<typeof createComponentLinks>,
    filePath?: string,
    onProgress?: CoreWSProgressCallback,
  ): Promise<string> {
    notifyFileDownloading(siteId, fileId, links);
    try {
      const localUrl = await this.download(siteId, fileId, fileUrl, options, filePath, onProgress);
      notifyFileDownloaded(siteId, fileId, links);
      return localUrl;
    } catch (error) {
      notifyFileDownloadError(siteId, fileId, links);
      throw error;
    }
  }
}
