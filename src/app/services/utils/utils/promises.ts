import { CoreLogger } from '@/singletons/logger';

const logger = CoreLogger.getInstance('CoreUtilsProvider');

/** A promise that whoever holds this record settles later. */
export interface PromiseDefer<T> {
  promise: Promise<T>;
  resolve: (value: T | PromiseLike<T>) => void;
  reject: (reason?: unknown) => void;
}

export function promiseDefer<T = void>(): PromiseDefer<T> {
  return Promise.withResolvers<T>();
}

/**
 * Waits for all, also when some fail; then fails with the first failure in the order of the list. A rejection without
 * a reason counts as success.
 */
export async function allPromises(promises?: readonly unknown[]): Promise<void> {
  const results = await Promise.allSettled(promises ?? []);
  const failed = results.find((result) => result.status === 'rejected' && result.reason);
  if (failed?.status === 'rejected') {
    throw failed.reason;
  }
}

/** A piece of work in a row; a blocking one holds back everything after it. */
export interface OrderedPromiseData {
  function: () => unknown;
  blocking?: boolean;
}

/**
 * Runs the functions in order. Each starts when the last blocking one before it has settled, whatever its outcome.
 * Fails, after all have settled, with the first failure in the order of the list.
 */
export function executeOrderedPromises(orderedPromisesData: readonly OrderedPromiseData[]): Promise<void> {
  let dependency: Promise<unknown> = Promise.resolve();

  const promises = orderedPromisesData.map((data) => {
    const promise = dependency.finally(() => {
      try {
        return data.function() as Promise<unknown>;
      } catch (error) {
        logger.error(error instanceof Error ? error.message : error);
        return undefined;
      }
    });
    if (data.blocking) {
      dependency = promise;
    }
    return promise;
  });

  return allPromises(promises);
}

/** Why `timeoutPromise` failed when the time was up. */
export interface TimeoutReason {
  timeout: true;
}

/** Fails with `{ timeout: true }` when the promise takes longer than `time` ms. The work behind it goes on. */
export async function timeoutPromise<T>(promise: PromiseLike<T>, time: number): Promise<T> {
  const late = promiseDefer<never>();
  const timer = setTimeout(() => late.reject({ timeout: true } satisfies TimeoutReason), time);
  try {
    return await Promise.race([promise, late.promise]);
  } finally {
    clearTimeout(timer);
  }
}

/** The way to say that a failure doesn't matter. */
export async function ignoreErrors<T>(promise: PromiseLike<T>): Promise<T | undefined> {
  return Promise.resolve(promise).catch(() => undefined);
}

export async function promiseWorks(promise: PromiseLike<unknown>): Promise<boolean> {
  return Promise.resolve(promise).then(
    () => true,
    () => false,
  );
}

export async function promiseFails(promise: PromiseLike<unknown>): Promise<boolean> {
  return !(await promiseWorks(promise));
}

export function wait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** Runs `fn` once the calls have stopped for `delay` ms, with the arguments of the last call. */
export function debounce<Args extends unknown[]>(
  fn: (...args: Args) => unknown,
  delay: number,
): (...args: Args) => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (...args) => {
    clearTimeout(timer);
    timer = setTimeout(() => fn(...args), delay);
  };
}

/**
 * The sites for which the test says yes, in the order in which they answered. Without `checkAll` the first site
 * answers for all.
 */
export async function filterEnabledSites<Args extends unknown[]>(
  siteIds: string[],
  isEnabledFn: (siteId: string, ...args: Args) => unknown,
  checkAll: boolean,
  ...args: Args
): Promise<string[]> {
  const enabled: string[] = [];
  const checked = checkAll ? siteIds : siteIds.slice(0, 1);
  const checks = checked.map(async (siteId) => {
    if (await isEnabledFn(siteId, ...args)) {
      enabled.push(siteId);
    }
  });
  await ignoreErrors(allPromises(checks));

  return checkAll ? enabled : enabled.length ? siteIds : [];
}

/** Lets one piece of work at a time run for each key, in the order of the calls. */
export class KeyedLock {
  protected readonly last = new Map<string, Promise<unknown>>();

  async run<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    const previous = this.last.get(key) ?? Promise.resolve();
    const mine = previous.then(work, work);
    this.last.set(key, mine);
    try {
      return await mine;
    } finally {
      if (this.last.get(key) === mine) {
        this.last.delete(key);
      }
    }
  }
}
