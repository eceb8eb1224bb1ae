import { Injectable } from '@angular/core';
import { determinePackagesStatus } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';
import { makeSingleton } from '@/singletons/singleton';
import {
  FilepoolStyleSheets,
  extractDownloadableFilesFromHtml,
  extractDownloadableFilesFromHtmlAsFakeFileObjects,
} from './filepool/contents';
import { FilepoolDownloads } from './filepool/downloads';
import {
  getFileEventName,
  isFileEventDownloadedOrDeleted,
  notifyFileActionToComponents,
  notifyFileDeleted,
  notifyFileDownloadError,
  notifyFileDownloaded,
  notifyFileDownloading,
  notifyFileOutdated,
} from './filepool/events';
import {
  FILE_UPDATE_UNKNOWN_WHERE_CLAUSE,
  FilepoolFiles,
  POOL_FOLDER,
  getFilepoolFolderPath,
  isFileOutdated,
  isFileUpdateUnknown,
} from './filepool/files';
import {
  addHashToFilename,
  createComponentLink,
  createComponentLinks,
  fixComponentId,
  getFileDownloadId,
  getFileIdByUrl,
  getPackageDirNameByUrl,
  getPackageId,
  getPluginFileArgs,
  getRevisionFromFileList,
  getRevisionFromUrl,
  getTimemodifiedFromFileList,
  guessFilenameFromUrl,
  removeRevisionFromUrl,
} from './filepool/ids';
import { FilepoolPackages } from './filepool/packages';
import { FilepoolQueue } from './filepool/queue';
import {
  ERR_FS_OR_NETWORK_UNAVAILABLE,
  ERR_QUEUE_IS_EMPTY,
  ERR_QUEUE_ON_PAUSE,
  FilepoolQueueWorker,
  QUEUE_PAUSED,
  QUEUE_PROCESS_INTERVAL,
  QUEUE_RUNNING,
} from './filepool/queue-worker';
import {
  DOWNLOAD_THRESHOLD,
  FilepoolServing,
  WIFI_DOWNLOAD_THRESHOLD,
  shouldDownload,
  shouldDownloadBeforeOpen,
} from './filepool/serving';

export type * from './filepool/database';
export type { CoreFilepoolDownloadOptions } from './filepool/downloads';
export * from './filepool/events';
export type { CoreFilepoolPackageProgress } from './filepool/packages';
export type { CoreFilepoolWaiter } from './filepool/waiters';

/**
 * The files of sites that are kept on the device, so that they are there without a network. Each operation is described
 * where it is defined.
 */
@Injectable({ providedIn: 'root' })
export class CoreFilepoolProvider {
  static readonly FOLDER = POOL_FOLDER;
  static readonly DOWNLOAD_THRESHOLD = DOWNLOAD_THRESHOLD;
  static readonly WIFI_DOWNLOAD_THRESHOLD = WIFI_DOWNLOAD_THRESHOLD;
  static readonly FILE_UPDATE_UNKNOWN_WHERE_CLAUSE = FILE_UPDATE_UNKNOWN_WHERE_CLAUSE;
  static readonly QUEUE_PROCESS_INTERVAL = QUEUE_PROCESS_INTERVAL;
  static readonly QUEUE_RUNNING = QUEUE_RUNNING;
  static readonly QUEUE_PAUSED = QUEUE_PAUSED;
  static readonly ERR_QUEUE_IS_EMPTY = ERR_QUEUE_IS_EMPTY;
  static readonly ERR_FS_OR_NETWORK_UNAVAILABLE = ERR_FS_OR_NETWORK_UNAVAILABLE;
  static readonly ERR_QUEUE_ON_PAUSE = ERR_QUEUE_ON_PAUSE;

  protected readonly logger = CoreLogger.getInstance('CoreFilepoolProvider');
  protected readonly files = new FilepoolFiles(this.logger);
  protected readonly downloads = new FilepoolDownloads(this.files, this.logger);
  protected readonly queue: FilepoolQueue = new FilepoolQueue(this.files, () => this.worker.checkQueueProcessing());
  protected readonly worker = new FilepoolQueueWorker(this.queue, this.files, this.downloads, this.logger);
  protected readonly serving = new FilepoolServing(this.files, this.downloads, this.queue, this.logger);
  protected readonly styleSheets = new FilepoolStyleSheets(this.files, this.downloads, this.logger);
  protected readonly packages = new FilepoolPackages(this.files, this.downloads, this.queue);

  constructor() {
    void this.worker.init();
  }

  // Names: of files, packages and folders

  readonly getFileIdByUrl = getFileIdByUrl;
  readonly guessFilenameFromUrl = guessFilenameFromUrl;
  readonly addHashToFilename = addHashToFilename;
  readonly getPluginFileArgs = getPluginFileArgs;
  readonly getRevisionFromUrl = getRevisionFromUrl;
  readonly getRevisionFromFileList = getRevisionFromFileList;
  readonly getTimemodifiedFromFileList = getTimemodifiedFromFileList;
  readonly removeRevisionFromUrl = removeRevisionFromUrl;
  readonly fixComponentId = fixComponentId;
  readonly createComponentLink = createComponentLink;
  readonly createComponentLinks = createComponentLinks;
  readonly getPackageId = getPackageId;
  readonly getPackageDirNameByUrl = getPackageDirNameByUrl;
  readonly getFileDownloadId = getFileDownloadId;

  // The stored files

  readonly fixPluginfileURL = this.files.fixPluginfileURL.bind(this.files);
  readonly getFileEventNameByUrl = this.files.getFileEventNameByUrl.bind(this.files);
  readonly hasFileInPool = this.files.hasFileInPool.bind(this.files);
  readonly addFileToPool = this.files.addFileToPool.bind(this.files);
  readonly clearFilepool = this.files.clearFilepool.bind(this.files);
  readonly fillExtensionInFile = this.files.fillExtensionInFile.bind(this.files);
  readonly isFileOutdated = isFileOutdated;
  readonly isFileUpdateUnknown = isFileUpdateUnknown;

  // Who uses a file

  readonly addFileLink = this.files.addFileLink.bind(this.files);
  readonly addFileLinkByUrl = this.files.addFileLinkByUrl.bind(this.files);
  readonly addFileLinks = this.files.addFileLinks.bind(this.files);
  readonly getFileLinks = this.files.getFileLinks.bind(this.files);
  readonly getComponentFiles = this.files.getComponentFiles.bind(this.files);
  readonly componentHasFiles = this.files.componentHasFiles.bind(this.files);
  readonly getFilesByComponent = this.files.getFilesByComponent.bind(this.files);
  readonly getFilesSizeByComponent = this.files.getFilesSizeByComponent.bind(this.files);

  // Where files lie

  readonly getFilepoolFolderPath = getFilepoolFolderPath;
  readonly getFilePath = this.files.getFilePath.bind(this.files);
  readonly getFilePathByUrl = this.files.getFilePathByUrl.bind(this.files);
  readonly getInternalUrlById = this.files.getInternalUrlById.bind(this.files);
  readonly getInternalSrcById = this.files.getInternalSrcById.bind(this.files);
  readonly getInternalUrlByPath = this.files.getInternalUrlByPath.bind(this.files);
  readonly getInternalUrlByUrl = this.files.getInternalUrlByUrl.bind(this.files);
  readonly getDirectoryUrlByUrl = this.files.getDirectoryUrlByUrl.bind(this.files);
  readonly getPackageDirPathByUrl = this.files.getPackageDirPathByUrl.bind(this.files);
  readonly getPackageDirUrlByUrl = this.files.getPackageDirUrlByUrl.bind(this.files);

  // Marking files as too old, and removing them

  readonly invalidateAllFiles = this.files.invalidateAllFiles.bind(this.files);
  readonly invalidateFileByUrl = this.files.invalidateFileByUrl.bind(this.files);
  readonly invalidateFilesByComponent = this.files.invalidateFilesByComponent.bind(this.files);
  readonly removeFileById = this.files.removeFileById.bind(this.files);
  readonly removeFilesByComponent = this.packages.removeFilesByComponent.bind(this.packages);
  readonly removeFormerFiles = this.files.removeFormerFiles.bind(this.files);
  readonly removeFileByUrl = this.files.removeFileByUrl.bind(this.files);

  // Fetching a file now

  readonly downloadForPoolByUrl = this.downloads.downloadForPoolByUrl.bind(this.downloads);
  readonly downloadUrl = this.downloads.downloadUrl.bind(this.downloads);

  // The queue

  readonly addToQueue = this.queue.addToQueue.bind(this.queue);
  readonly addToQueueByUrl = this.queue.addToQueueByUrl.bind(this.queue);
  readonly hasFileInQueue = this.queue.hasFileInQueue.bind(this.queue);
  readonly isFileDownloadingByUrl = this.queue.isFileDownloadingByUrl.bind(this.queue);
  readonly removeFromQueue = this.queue.removeFromQueue.bind(this.queue);
  readonly removeSiteFromQueue = this.queue.removeSiteFromQueue.bind(this.queue);
  readonly getQueueDeferred = this.queue.waiters.getQueueDeferred.bind(this.queue.waiters);
  readonly getQueuePromise = this.queue.waiters.getQueuePromise.bind(this.queue.waiters);
  readonly getQueueOnProgress = this.queue.waiters.getQueueOnProgress.bind(this.queue.waiters);
  readonly treatQueueDeferred = this.queue.waiters.treatQueueDeferred.bind(this.queue.waiters);
  readonly checkQueueProcessing = this.worker.checkQueueProcessing.bind(this.worker);
  readonly processQueue = this.worker.processQueue.bind(this.worker);
  readonly processImportantQueueItem = this.worker.processImportantQueueItem.bind(this.worker);
  readonly processQueueItem = this.worker.processQueueItem.bind(this.worker);

  // What a screen shows

  readonly getFileStateByUrl = this.serving.getFileStateByUrl.bind(this.serving);
  readonly isFileDownloadable = this.serving.isFileDownloadable.bind(this.serving);
  readonly getFileUrlByUrl = this.serving.getFileUrlByUrl.bind(this.serving);
  readonly getUrlByUrl = this.serving.getUrlByUrl.bind(this.serving);
  readonly getSrcByUrl = this.serving.getSrcByUrl.bind(this.serving);
  readonly addToQueueIfNeeded = this.serving.addToQueueIfNeeded.bind(this.serving);
  readonly shouldDownload = shouldDownload;
  readonly shouldDownloadBeforeOpen = shouldDownloadBeforeOpen;

  // Files inside texts and style sheets

  readonly extractDownloadableFilesFromHtml = extractDownloadableFilesFromHtml;
  readonly extractDownloadableFilesFromHtmlAsFakeFileObjects = extractDownloadableFilesFromHtmlAsFakeFileObjects;
  readonly treatCSSCode = this.styleSheets.treatCSSCode.bind(this.styleSheets);

  // Packages: sets of files that belong together

  readonly determinePackagesStatus = determinePackagesStatus;
  readonly getPackages = this.packages.getPackages.bind(this.packages);
  readonly takeInterruptedPackages = this.packages.takeInterruptedPackages.bind(this.packages);
  readonly getPackageData = this.packages.getPackageData.bind(this.packages);
  readonly getPackageStatus = this.packages.getPackageStatus.bind(this.packages);
  readonly getPackagePreviousStatus = this.packages.getPackagePreviousStatus.bind(this.packages);
  readonly getPackageExtra = this.packages.getPackageExtra.bind(this.packages);
  readonly storePackageStatus = this.packages.storePackageStatus.bind(this.packages);
  readonly setPackagePreviousStatus = this.packages.setPackagePreviousStatus.bind(this.packages);
  readonly updatePackageDownloadTime = this.packages.updatePackageDownloadTime.bind(this.packages);
  readonly clearAllPackagesStatus = this.packages.clearAllPackagesStatus.bind(this.packages);
  readonly triggerPackageStatusChanged = this.packages.triggerPackageStatusChanged.bind(this.packages);
  readonly getPackageDownloadPromise = this.packages.getPackageDownloadPromise.bind(this.packages);
  readonly fetchPackage = this.packages.fetchPackage.bind(this.packages);
  readonly downloadPackage = this.packages.downloadPackage.bind(this.packages);
  readonly prefetchPackage = this.packages.prefetchPackage.bind(this.packages);
  readonly downloadOrPrefetchPackage = this.packages.downloadOrPrefetchPackage.bind(this.packages);
  readonly addFilesToQueue = this.packages.addFilesToQueue.bind(this.packages);
  readonly downloadOrPrefetchFiles = this.packages.downloadOrPrefetchFiles.bind(this.packages);

  // Events

  readonly getFileEventName = getFileEventName;
  readonly notifyFileDownloading = notifyFileDownloading;
  readonly notifyFileDownloaded = notifyFileDownloaded;
  readonly notifyFileDownloadError = notifyFileDownloadError;
  readonly notifyFileDeleted = notifyFileDeleted;
  readonly notifyFileOutdated = notifyFileOutdated;
  readonly notifyFileActionToComponents = notifyFileActionToComponents;
  readonly isFileEventDownloadedOrDeleted = isFileEventDownloadedOrDeleted;
}

export class CoreFilepool extends makeSingleton(CoreFilepoolProvider) {}
