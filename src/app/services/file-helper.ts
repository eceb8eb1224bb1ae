import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { translatedError } from '@/classes/translated-error';
import type { DeviceEntry } from '@/device/file';
import { DeviceTransferProgress, FileTransferError } from '@/device/file-transfer';
import { CoreApp, CoreDomUtils, CoreFile, CoreSites, CoreUrlUtils, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { CoreFilepool } from './filepool';
import { isStorageFull } from './filepool/transfer';
import { EMBEDDED_MARK } from './utils/url/site-files';
import { isFileEntry } from './utils/utils/files';
import { ignoreErrors, promiseWorks } from './utils/utils/promises';

/** How far a download is; first of all comes a notice that the client is finding out what to do. */
export type CoreFileHelperProgress = DeviceTransferProgress | { calculating: true };
export type CoreFileHelperProgressCallback = (progress: CoreFileHelperProgress) => void;

/** What happens when the user taps a site file. */
@Injectable({ providedIn: 'root' })
export class CoreFileHelperProvider {
  /**
   * Opens a file: from the device when it is there, downloaded first when it is small or can't be played while it loads,
   * and from the site otherwise.
   *
   * @param state When the caller knows it.
   */
  async downloadAndOpenFile(
    file: CoreWSFileRecord,
    component?: string,
    componentId?: string | number,
    state?: string,
    onProgress?: CoreFileHelperProgressCallback,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    const fileUrl = this.getFileUrl(file);
    const timemodified = this.getFileTimemodified(file);

    if (!this.isOpenableInApp(file)) {
      await this.showConfirmOpenUnsupportedFile();
    }

    let url = await this.downloadFileIfNeeded(
      file,
      fileUrl,
      component,
      componentId,
      timemodified,
      state,
      onProgress,
      siteId,
    );
    if (!url) {
      return;
    }

    if (!CoreUrlUtils.instance.isLocalFileUrl(url)) {
      try {
        return await CoreUtils.instance.openOnlineFile(url + EMBEDDED_MARK);
      } catch (error) {
        if (!CoreFile.instance.isAvailable()) {
          throw error;
        }
      }
      url = await this.getLocalUrl(file, fileUrl, component, componentId, timemodified, state, onProgress, siteId);
    }
    await CoreUtils.instance.openFile(url);
  }

  /** For a file that could not be opened from the site. */
  protected async getLocalUrl(
    file: CoreWSFileRecord,
    fileUrl: string,
    component: string | undefined,
    componentId: string | number | undefined,
    timemodified: number,
    knownState: string | undefined,
    onProgress: CoreFileHelperProgressCallback | undefined,
    siteId: string,
  ): Promise<string> {
    const state = knownState || (await CoreFilepool.instance.getFileStateByUrl(siteId, fileUrl, timemodified));
    if (state === CoreConstants.DOWNLOADING) {
      throw translatedError('core.erroropenfiledownloading');
    }
    if (state === CoreConstants.NOT_DOWNLOADED) {
      return this.downloadFile(fileUrl, component, componentId, timemodified, onProgress, file, siteId);
    }
    return CoreFilepool.instance.getInternalUrlByUrl(siteId, fileUrl);
  }

  /** The address to open, local or on the site. Downloads first what has to be on the device for that. */
  async downloadFileIfNeeded(
    file: CoreWSFileRecord,
    fileUrl: string,
    component?: string,
    componentId?: string | number,
    timemodified = 0,
    knownState?: string,
    onProgress?: CoreFileHelperProgressCallback,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<string> {
    const onlineUrl = await (await CoreSites.instance.getSite(siteId)).checkAndFixPluginfileURL(fileUrl);
    if (!CoreFile.instance.isAvailable()) {
      return onlineUrl;
    }

    const state = knownState || (await CoreFilepool.instance.getFileStateByUrl(siteId, fileUrl, timemodified));
    const isOnline = CoreApp.instance.isOnline();
    const isWifi = CoreApp.instance.isWifi();
    const storedUrl = (): Promise<string> =>
      CoreFilepool.instance.getUrlByUrl(
        siteId,
        fileUrl,
        component,
        componentId,
        timemodified,
        false,
        false,
        optionsOf(file),
      );
    const download = (): Promise<string> =>
      this.downloadFile(fileUrl, component, componentId, timemodified, onProgress, file, siteId);

    if (state === CoreConstants.DOWNLOADED) {
      return storedUrl();
    }
    if (!isOnline && !this.isStateDownloaded(state)) {
      // While a newer version waits for the network, the old copy is still there.
      const copy = ignoreErrors(CoreFilepool.instance.getInternalUrlByUrl(siteId, fileUrl));
      return (await copy) ?? Promise.reject(translatedError('core.networkerrormsg'));
    }
    onProgress?.({ calculating: true });

    const isStreamed = !(await promiseWorks(
      CoreFilepool.instance.shouldDownloadBeforeOpen(onlineUrl, file.filesize ?? 0),
    ));
    if (!isStreamed) {
      return state === CoreConstants.DOWNLOADING ? onlineUrl : download();
    }
    if (!isOnline) {
      return storedUrl();
    }
    if (isWifi) {
      // For the next time. The user watches it already.
      void ignoreErrors(download());
    }
    return onlineUrl;
  }

  /** Downloads a file now and gives its local address. */
  async downloadFile(
    fileUrl: string,
    component?: string,
    componentId?: string | number,
    timemodified = 0,
    onProgress?: CoreFileHelperProgressCallback,
    file?: CoreWSFileRecord,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<string> {
    if (!(await CoreSites.instance.getSite(siteId)).canDownloadFiles()) {
      throw translatedError('core.cannotdownloadfiles');
    }
    try {
      return await CoreFilepool.instance.downloadUrl(
        siteId,
        fileUrl,
        false,
        component,
        componentId,
        timemodified,
        onProgress,
        undefined,
        optionsOf(file),
      );
    } catch (error) {
      const state = await CoreFilepool.instance.getFileStateByUrl(siteId, fileUrl, timemodified);
      if (this.isStateDownloaded(state)) {
        return CoreFilepool.instance.getInternalUrlByUrl(siteId, fileUrl);
      }
      if (isSessionOver(error)) {
        CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, {}, siteId);
        throw translatedError('core.lostconnection');
      }
      // Trying again, as the general message says, would not help.
      throw isStorageFull(error) ? translatedError('core.course.insufficientavailablequota') : error;
    }
  }

  /** @deprecated Read `fileurl`. */
  getFileUrl(file: CoreWSFileRecord): string {
    return file.fileurl ?? '';
  }

  getFileTimemodified(file: CoreWSFileRecord): number {
    return file.timemodified || 0;
  }

  /** Whether there is a copy on the device, be it an old one. */
  isStateDownloaded(state: string): boolean {
    return state === CoreConstants.DOWNLOADED || state === CoreConstants.OUTDATED;
  }

  /** Whether a file of somebody else's repository is of more use in the browser, where it can be edited. */
  shouldOpenInBrowser(file?: CoreWSFileRecord): boolean {
    if (!file?.isexternalfile || !file.mimetype) {
      return false;
    }
    const { mimetype } = file;
    return (
      mimetype.includes('application/vnd.google-apps.') ||
      (file.repositorytype === 'onedrive' &&
        (mimetype.includes('application/vnd.openxmlformats-officedocument') ||
          mimetype === 'text/plain' ||
          mimetype === 'document/unknown'))
    );
  }

  // Sizes, in bytes

  async getTotalFilesSize(files: readonly (CoreWSFileRecord | DeviceEntry)[]): Promise<number> {
    let total = 0;
    for (const file of files) {
      total += await this.getFileSize(file);
    }
    return total;
  }

  async getFileSize(file: CoreWSFileRecord | DeviceEntry): Promise<number> {
    if ('filesize' in file && (file.filesize ?? undefined) !== undefined) {
      return file.filesize as number;
    }
    if ('filename' in file && file.filename !== undefined) {
      return this.getSiteFileSize(file.fileurl ?? '');
    }
    if (isFileEntry(file) && file.isFile) {
      return (await CoreFile.instance.getFileObjectFromFileEntry(file)).size;
    }
    throw new CoreError("Couldn't determine file size");
  }

  protected async getSiteFileSize(fileUrl: string): Promise<number> {
    // What lies on the device is more to be trusted than what the site says.
    const stored = await ignoreErrors(this.getStoredFileSize(fileUrl));
    if (stored !== undefined) {
      return stored;
    }
    // Without the token the site would refuse to say.
    const site = await CoreSites.instance.getSite();
    const size = await CoreWS.instance.getRemoteFileSize(await site.checkAndFixPluginfileURL(fileUrl));
    if (size === -1) {
      throw new CoreError(`Couldn't determine file size: ${fileUrl}`);
    }
    return size;
  }

  protected async getStoredFileSize(fileUrl: string): Promise<number> {
    const path = await CoreFilepool.instance.getFilePathByUrl(CoreSites.instance.getCurrentSiteId(), fileUrl);
    return (await CoreFile.instance.getFileObjectFromFileEntry(await CoreFile.instance.getFile(path))).size;
  }

  // Types that the site doesn't want to be opened here

  isOpenableInApp(file: { filename?: string; name?: string }): boolean {
    const name = file.filename || file.name || '';
    const dot = name.lastIndexOf('.');
    return dot === -1 || !this.isFileTypeExcludedInApp(name.slice(dot + 1));
  }

  isFileTypeExcludedInApp(fileType: string): boolean {
    const excluded = CoreSites.instance.getCurrentSite()?.getStoredConfig('tool_mobile_filetypeexclusionlist');
    return (
      !!fileType &&
      !!excluded &&
      excluded
        .toLowerCase()
        .split(',')
        .some((type) => type.trim() === fileType.toLowerCase())
    );
  }

  /** Asks before such a file is opened, or downloaded. Fails when the user cancels. */
  async showConfirmOpenUnsupportedFile(onlyDownload = false): Promise<void> {
    const message = onlyDownload ? 'core.cannotopeninappdownload' : 'core.cannotopeninapp';
    const button = onlyDownload ? 'core.downloadfile' : 'core.openfile';
    await CoreDomUtils.instance.showConfirm(
      Translate.instance.instant(message),
      undefined,
      Translate.instance.instant(button),
      undefined,
      { cssClass: 'core-modal-force-on-top' },
    );
  }
}

export class CoreFileHelper extends makeSingleton(CoreFileHelperProvider) {}

function isSessionOver(error: unknown): boolean {
  const body = error instanceof FileTransferError ? (error.body as { errorcode?: unknown } | null) : null;
  return body?.errorcode === 'invalidtoken';
}

function optionsOf(file?: CoreWSFileRecord): Pick<CoreWSFileRecord, 'isexternalfile' | 'repositorytype'> {
  return { isexternalfile: file?.isexternalfile, repositorytype: file?.repositorytype };
}
