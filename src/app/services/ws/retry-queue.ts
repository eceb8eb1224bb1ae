import type { HttpErrorResponse } from '@angular/common/http';
import { CoreLogger } from '@/singletons/logger';
import { PromiseDefer, promiseDefer } from '../utils/utils/promises';

/** Milliseconds between two calls that are sent again. */
const RESEND_INTERVAL = 200;
/** Seconds to wait when an overloaded site doesn't say how long. */
const DEFAULT_HOLD = 5;

interface RetryEntry<Call> {
  call: Call;
  deferred: PromiseDefer<unknown>;
}

/**
 * Holds the calls to all sites after one of them was overloaded. The hold over, they leave one by one, in the order in
 * which they came.
 */
export class CoreWSRetryQueue<Call> {
  protected readonly entries: RetryEntry<Call>[] = [];
  /** Length of the running hold in seconds; 0 without one. */
  protected retryTimeout = 0;

  constructor(
    protected readonly send: (call: Call) => Promise<unknown>,
    protected readonly logger: CoreLogger,
  ) {}

  /** While calls wait, new ones must join them. */
  get holdsCalls(): boolean {
    return this.entries.length > 0;
  }

  /** Gives the outcome that the call will have when it is sent. */
  add(call: Call): Promise<unknown> {
    const deferred = promiseDefer<unknown>();
    this.entries.push({ call, deferred });
    return deferred.promise;
  }

  /** A call that found the site overloaded waits too, and begins a hold when none is running. */
  addOverloaded(call: Call, error: HttpErrorResponse): Promise<unknown> {
    const outcome = this.add(call);
    if (this.retryTimeout) {
      this.logger.warn('Calls locked, trying later...');
      return outcome;
    }

    const seconds = parseInt(error.headers.get('Retry-After') ?? '', 10);
    this.retryTimeout = seconds > 0 ? seconds : DEFAULT_HOLD;
    this.logger.warn(
      `${error.statusText}. Retrying in ${this.retryTimeout} seconds. ${this.entries.length} calls left.`,
    );
    setTimeout(() => {
      this.logger.warn(`Retrying now with ${this.entries.length} calls to process.`);
      this.retryTimeout = 0;
      this.processRetryQueue();
    }, this.retryTimeout * 1000);
    return outcome;
  }

  protected processRetryQueue(): void {
    const next = this.retryTimeout ? undefined : this.entries.shift();
    if (!next) {
      this.logger.warn(
        `Retry queue has stopped with ${this.entries.length} calls and ${this.retryTimeout} timeout secs.`,
      );
      return;
    }

    setTimeout(() => {
      next.deferred.resolve(this.send(next.call));
      this.processRetryQueue();
    }, RESEND_INTERVAL);
  }
}
