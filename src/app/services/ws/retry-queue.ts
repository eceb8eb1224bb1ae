import type { HttpErrorResponse } from '@angular/common/http';
import { translatedError } from '@/classes/translated-error';
import { CoreLogger } from '@/singletons/logger';
import { PromiseDefer, promiseDefer } from '../utils/utils/promises';

/** Milliseconds between two calls that are sent again. */
const RESEND_INTERVAL = 200;
/** Seconds to wait when an overloaded site doesn't say how long. */
const DEFAULT_HOLD = 5;
/** No user waits longer than so many seconds for a page. Where the site wants more, calls fail at once. */
const LONGEST_WAIT = 120;
/** In seconds. What a site asks beyond that is a mistake. */
const LONGEST_HOLD = 3600;
/** So often a site may be found overloaded while a call waits. */
const MAX_TRIES = 5;

interface RetryEntry<Call> {
  call: Call;
  deferred: PromiseDefer<unknown>;
}

/**
 * Holds the calls to one site after it was overloaded. The hold over, they leave one by one, in the order in which they
 * came.
 */
export class CoreWSRetryQueue<Call extends { refusals: number }> {
  protected readonly entries: RetryEntry<Call>[] = [];
  /** Length of the running hold in seconds; 0 without one. */
  protected retryTimeout = 0;

  constructor(
    protected readonly send: (call: Call) => Promise<unknown>,
    protected readonly logger: CoreLogger,
  ) {}

  /** While the site rests or calls wait, new ones must join them. */
  get holdsCalls(): boolean {
    return this.retryTimeout > 0 || this.entries.length > 0;
  }

  /** Gives the outcome that the call will have when it is sent. */
  add(call: Call): Promise<unknown> {
    const deferred = promiseDefer<unknown>();
    const wait = this.retryTimeout * Math.max(call.refusals, 1);
    if (wait > LONGEST_WAIT || call.refusals >= MAX_TRIES) {
      deferred.reject(translatedError('core.siteoverloaded'));
    } else {
      this.entries.push({ call, deferred });
    }
    return deferred.promise;
  }

  /** A call that found the site overloaded waits too, and begins a hold when none is running. */
  addOverloaded(call: Call, error: HttpErrorResponse): Promise<unknown> {
    call.refusals++;
    if (this.retryTimeout) {
      this.logger.warn('Calls locked, trying later...');
      return this.add(call);
    }

    const seconds = parseInt(error.headers.get('Retry-After') ?? '', 10);
    this.retryTimeout = seconds > 0 ? Math.min(seconds, LONGEST_HOLD) : DEFAULT_HOLD;
    // Those that wait are refused along with it: if each found out by itself, the last one would wait for minutes.
    for (const entry of this.entries.splice(0)) {
      entry.call.refusals++;
      entry.deferred.resolve(this.add(entry.call));
    }
    const outcome = this.add(call);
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
