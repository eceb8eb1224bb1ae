import type { CoreWSProgressCallback } from '@/services/ws/types';
import { PromiseDefer, promiseDefer } from '@/services/utils/utils/promises';

/** What those who wait for a queued file hold together. */
export interface CoreFilepoolWaiter extends PromiseDefer<void> {
  onProgress?: CoreWSProgressCallback;
}

/** Those who wait for queued files. They live as long as the app runs; the queue itself lives longer. */
export class FilepoolWaiters {
  protected readonly queueDeferreds = new Map<string, Map<string, CoreFilepoolWaiter>>();

  /** A given progress callback replaces the one before it. */
  getQueueDeferred(siteId: string, fileId: string): CoreFilepoolWaiter;
  getQueueDeferred(
    siteId: string,
    fileId: string,
    create: boolean,
    onProgress?: CoreWSProgressCallback,
  ): CoreFilepoolWaiter | undefined;
  getQueueDeferred(
    siteId: string,
    fileId: string,
    create = true,
    onProgress?: CoreWSProgressCallback,
  ): CoreFilepoolWaiter | undefined {
    let waiter = this.queueDeferreds.get(siteId)?.get(fileId);
    if (!waiter) {
      if (!create) {
        return undefined;
      }
      waiter = promiseDefer();
      // Most files are queued without anybody who waits: their failures are told by events.
      waiter.promise.catch(() => undefined);
      const siteWaiters = this.queueDeferreds.get(siteId) ?? new Map<string, CoreFilepoolWaiter>();
      this.queueDeferreds.set(siteId, siteWaiters.set(fileId, waiter));
    }
    if (onProgress) {
      waiter.onProgress = onProgress;
    }
    return waiter;
  }

  getQueuePromise(
    siteId: string,
    fileId: string,
    create = true,
    onProgress?: CoreWSProgressCallback,
  ): Promise<void> | undefined {
    return this.getQueueDeferred(siteId, fileId, create, onProgress)?.promise;
  }

  getQueueOnProgress(siteId: string, fileId: string): CoreWSProgressCallback | undefined {
    return this.getQueueDeferred(siteId, fileId, false)?.onProgress;
  }

  /** Tells those who wait that the file is there, or why not, and forgets them. */
  treatQueueDeferred(siteId: string, fileId: string, resolve: boolean, error?: string): void {
    const waiter = this.getQueueDeferred(siteId, fileId, false);
    this.queueDeferreds.get(siteId)?.delete(fileId);
    if (resolve) {
      waiter?.resolve();
    } else {
      waiter?.reject(error);
    }
  }
}
