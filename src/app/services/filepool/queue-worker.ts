import { FileTransferError } from '@/device/file-transfer';
import type { CoreWSProgressCallback } from '@/services/ws/types';
import { promiseWorks, wait } from '@/services/utils/utils/promises';
import { CoreApp, CoreFile, CoreInit, CoreSites } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { maskSecrets } from '@/singletons/mask';
import { Network, UIZone } from '@/singletons/platform';
import { CoreFilepoolQueueEntry } from './database';
import { FilepoolDownloads } from './downloads';
import { notifyFileDownloadError, notifyFileDownloaded } from './events';
import { FilepoolFiles, isCopyOfRow, isFileOutdated } from './files';
import { FilepoolQueue } from './queue';
import { isStorageFull } from './transfer';

export const QUEUE_RUNNING = 'CoreFilepool:QUEUE_RUNNING';
export const QUEUE_PAUSED = 'CoreFilepool:QUEUE_PAUSED';
/** Milliseconds between two files, for other work. */
export const QUEUE_PROCESS_INTERVAL = 0;

// Why the queue pauses.
export const ERR_QUEUE_IS_EMPTY = 'CoreFilepoolError:ERR_QUEUE_IS_EMPTY';
export const ERR_FS_OR_NETWORK_UNAVAILABLE = 'CoreFilepoolError:ERR_FS_OR_NETWORK_UNAVAILABLE';
export const ERR_QUEUE_ON_PAUSE = 'CoreFilepoolError:ERR_QUEUE_ON_PAUSE';

/** Fetches the queued files, one at a time, the most important first. */
export class FilepoolQueueWorker {
  protected queueState = QUEUE_PAUSED;
  /** Also true while the queue is paused but the last file still on its way: there is never a second loop. */
  protected isWorking = false;
  /** Whether somebody called for work after the loop took its last look at the table. */
  protected isCalled = false;
  /** The file whose bytes came last. It is noted while the next one is on its way. */
  protected last?: { item: CoreFilepoolQueueEntry; noted: Promise<void> };

  constructor(
    protected readonly queue: FilepoolQueue,
    protected readonly files: FilepoolFiles,
    protected readonly downloads: FilepoolDownloads,
    protected readonly logger: CoreLogger,
  ) {}

  /** Goes on with what earlier runs left, now and at each reconnection. */
  async init(): Promise<void> {
    await CoreInit.instance.ready();
    this.checkQueueProcessing();
    Network.instance.onConnect().subscribe(() => UIZone.instance.run(() => this.checkQueueProcessing()));
  }

  /** Starts the work, or pauses it when there is no network or no file area. */
  checkQueueProcessing(): void {
    if (!canWork()) {
      this.queueState = QUEUE_PAUSED;
      return;
    }
    this.isCalled = true;
    if (this.queueState !== QUEUE_RUNNING) {
      this.queueState = QUEUE_RUNNING;
      void this.processQueue();
    }
  }

  /** Works until the queue pauses. Never fails. */
  async processQueue(): Promise<void> {
    if (this.isWorking) {
      return;
    }
    this.isWorking = true;
    while (this.isWorking) {
      this.isCalled = false;
      try {
        await this.processNext();
        await wait(QUEUE_PROCESS_INTERVAL);
      } catch (error) {
        if (error === ERR_FS_OR_NETWORK_UNAVAILABLE) {
          this.logger.debug('Filesysem or network unavailable, pausing queue processing.');
        } else if (error === ERR_QUEUE_IS_EMPTY) {
          this.logger.debug('Queue is empty, pausing queue processing.');
        }
        // A file that was queued just after the look at the table would wait for the next one.
        if (!this.isCalled || this.queueState !== QUEUE_RUNNING) {
          this.queueState = QUEUE_PAUSED;
          this.isWorking = false;
        }
      }
    }
  }

  protected async processNext(): Promise<void> {
    if (this.queueState !== QUEUE_RUNNING) {
      throw ERR_QUEUE_ON_PAUSE;
    }
    if (!canWork()) {
      throw ERR_FS_OR_NETWORK_UNAVAILABLE;
    }
    await this.processImportantQueueItem();
  }

  /** Completes when the bytes of the next file are here and the one before it is noted. Fails when either stays queued. */
  async processImportantQueueItem(): Promise<void> {
    const before = this.last;
    const item = await this.queue.getFirst(before?.item);
    this.last = undefined;
    if (!item && !before) {
      throw ERR_QUEUE_IS_EMPTY;
    }
    try {
      if (item) {
        const arrival = Promise.withResolvers<void>();
        const noted = this.processQueueItem(item, arrival.resolve);
        await Promise.race([noted, arrival.promise]);
        this.last = { item, noted };
      }
    } finally {
      await before?.noted;
    }
  }

  /** Fails when the file stays in the queue. */
  async processQueueItem(item: CoreFilepoolQueueEntry, onArrival?: () => void): Promise<void> {
    const { siteId, fileId } = item;
    this.logger.debug(`Processing queue item: ${siteId}, ${fileId}`);

    if (await this.isStored(item)) {
      this.logger.debug('Queued file already in store, ignoring...');
      checkRemoved(await this.queue.finish(item));
      return;
    }

    let url = item.url;
    try {
      // The user may have a new token since the file was queued.
      url = await (await CoreSites.instance.getSite(siteId)).checkAndFixPluginfileURL(item.url);
      const onProgress: CoreWSProgressCallback = (event) =>
        this.queue.waiters.getQueueOnProgress(siteId, fileId)?.(event);
      await this.downloads.download(
        siteId,
        fileId,
        url,
        versionOf(item),
        item.path || undefined,
        onProgress,
        onArrival,
      );
    } catch (error) {
      return this.treatFailure(item, url, error);
    }

    const finished = await this.queue.finish(item);
    if (finished) {
      notifyFileDownloaded(siteId, fileId, finished.links);
    }
    checkRemoved(finished);
  }

  /** Whether a current copy lies where the file is wanted. */
  protected async isStored(item: CoreFilepoolQueueEntry): Promise<boolean> {
    const { siteId, fileId, path } = item;
    const { revision, timemodified } = versionOf(item);
    const stored = await this.files.findFileInPool(siteId, fileId);
    return (
      !!stored &&
      !item.isexternalfile &&
      !isFileOutdated(stored, revision, timemodified) &&
      isCopyOfRow(stored, path) &&
      promiseWorks(path ? CoreFile.instance.getFile(path) : this.files.getStoredFile(siteId, fileId))
    );
  }

  protected async treatFailure(item: CoreFilepoolQueueEntry, url: string, error: unknown): Promise<void> {
    const { siteId, fileId } = item;
    const message = isStorageFull(error) ? 'core.course.insufficientavailablequota' : undefined;

    if (error instanceof FileTransferError && error.source === url && error.code === FileTransferError.ABORT_ERR) {
      this.queue.waiters.treatQueueDeferred(siteId, fileId, false, message);
      notifyFileDownloadError(siteId, fileId, item.linksUnserialized);
      throw error;
    }

    this.logger.debug(`Item dropped from queue due to error: ${maskSecrets(url)}`);
    const dropped = await this.queue.drop(item, message);
    notifyFileDownloadError(siteId, fileId, dropped.links);
    checkRemoved(dropped);
  }
}

function canWork(): boolean {
  return CoreFile.instance.isAvailable() && CoreApp.instance.isOnline();
}

function versionOf(item: CoreFilepoolQueueEntry) {
  return {
    revision: item.revision || undefined,
    timemodified: item.timemodified || undefined,
    isexternalfile: item.isexternalfile || undefined,
    repositorytype: item.repositorytype || undefined,
  };
}

/** A row that can't be removed would come first again and again, at the cost of the user's data plan. */
function checkRemoved(item: { isRemoved: boolean } | undefined): void {
  if (item && !item.isRemoved) {
    throw ERR_QUEUE_ON_PAUSE;
  }
}
