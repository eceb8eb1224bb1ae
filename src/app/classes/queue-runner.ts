export interface CoreQueueRunnerOptions {
  /** Run the job even if one with the same id is waiting or running. By default the caller joins that one. */
  allowRepeated?: boolean;
}

interface CoreQueueRunnerItem {
  readonly id: string;
  readonly fn: () => unknown;
  readonly deferred: PromiseWithResolvers<unknown>;
}

/** Runs jobs in the order in which they were asked for, never more than a fixed number of them at once. */
export class CoreQueueRunner {
  protected readonly queue = new Map<string, CoreQueueRunnerItem>();
  protected readonly orderedQueue: CoreQueueRunnerItem[] = [];
  protected numberRunning = 0;

  constructor(protected readonly maxParallel = 1) {}

  /** The result of the job. A free slot lets it start before this returns. */
  run<Result>(id: string, fn: () => Result | Promise<Result>, options: CoreQueueRunnerOptions = {}): Promise<Result> {
    const known = this.queue.get(id);
    if (known && !options.allowRepeated) {
      return known.deferred.promise as Promise<Result>;
    }

    const item: CoreQueueRunnerItem = {
      id: known ? this.getUniqueId(id) : id,
      fn,
      deferred: Promise.withResolvers<unknown>(),
    };
    this.queue.set(item.id, item);
    this.orderedQueue.push(item);
    void this.processNextItem();

    return item.deferred.promise as Promise<Result>;
  }

  /** The first free id of the form "id-1", "id-2" ... */
  protected getUniqueId(id: string): string {
    let count = 1;
    while (this.queue.has(`${id}-${count}`)) {
      count++;
    }
    return `${id}-${count}`;
  }

  protected async processNextItem(): Promise<void> {
    if (this.numberRunning >= this.maxParallel) {
      return;
    }
    const item = this.orderedQueue.shift();
    if (!item) {
      return;
    }

    this.numberRunning++;
    try {
      item.deferred.resolve(await item.fn());
    } catch (error) {
      item.deferred.reject(error);
    } finally {
      this.queue.delete(item.id);
      this.numberRunning--;
      void this.processNextItem();
    }
  }
}
