import { DestroyRef, inject, signal } from '@angular/core';
import { CoreDomUtils } from '@/singletons/companions';
import { onReturnToPage } from '../page-returns';
import { readKnownFirst } from './known-first';
import type { CoreReadOptions } from './reading-strategy';

/**
 * What a screen reads of a site, and shows as a whole. A field of it: it needs the injection context. Only the answer to
 * its latest question counts. Where there is nothing to show, `core-load-failure` says why with `failure`; over what is
 * shown already, a failure opens a dialog. When the user comes back to the page, what is no longer fresh is read again.
 */
export class CoreScreenData<Data> {
  /** Missing until it could be had. */
  readonly data = signal<Data | undefined>(undefined);
  /** The first load has ended, well or not. */
  readonly isLoaded = signal(false);
  /** Why there is no data. */
  readonly failure = signal<unknown>(undefined);

  /** The site is being asked: what is shown may be old. */
  readonly isAsking = signal(false);

  private latest?: Promise<void>;
  private isClosed = false;

  /** @param defaultMessage The key of a text for errors that don't say anything. */
  constructor(
    private readonly read: (options: CoreReadOptions) => Promise<Data>,
    private readonly defaultMessage: string,
  ) {
    inject(DestroyRef).onDestroy(() => (this.isClosed = true));
    onReturnToPage(() => void this.lookAgain());
  }

  /**
   * Shows at once what the device knows, then what is new.
   *
   * @param send Sends what waits on the device, before the site is asked.
   */
  open(send?: () => Promise<unknown>): Promise<void> {
    const read = async (options: CoreReadOptions): Promise<Data> => {
      if (options.readingStrategy === undefined) {
        await send?.();
      }
      return this.read(options);
    };
    return this.load((isLatest) => readKnownFirst(read, (data) => isLatest() && this.show(data)));
  }

  /** After a failure, with the spinner that tells so. */
  tryAgain(): Promise<void> {
    this.isLoaded.set(false);
    return this.open();
  }

  /** Something has changed, or may have: what the device knew before isn't shown again. */
  reload(): Promise<void> {
    return this.load((isLatest) => this.ask(isLatest));
  }

  /** The same where nobody has asked for it: what is shown stays, without a word, when there is no answer. */
  reloadQuietly(): Promise<void> {
    return this.load((isLatest) => this.ask(isLatest), ignore);
  }

  /** Something may be new: only that changes on the screen, and a list keeps its place. Nobody hears of a failure. */
  async lookAgain(): Promise<void> {
    // What nobody has asked for yet isn't read either, such as the results of a search.
    if (this.isLoaded()) {
      await this.load((isLatest) => this.renew(isLatest), ignore);
    }
  }

  /** For what the screen was given. */
  show(data: Data): void {
    this.data.set(data);
    this.failure.set(undefined);
    this.isLoaded.set(true);
  }

  /** What is shown no longer answers the question: the next load begins with nothing. */
  clear(): void {
    this.data.set(undefined);
    this.isLoaded.set(false);
  }

  /** Nobody wants to hear of a screen that they have left. */
  protected tellFailure(error: unknown): void {
    if (!this.isClosed) {
      void CoreDomUtils.instance.showErrorModalDefault(error, this.defaultMessage, true);
    }
  }

  /** What is still fresh comes from the device, and nothing moves on the screen if all is as it was. */
  protected async renew(isLatest: () => boolean): Promise<void> {
    const data = await this.read({});
    if (isLatest() && JSON.stringify(data) !== JSON.stringify(this.data())) {
      this.show(data);
    }
  }

  private async ask(isLatest: () => boolean): Promise<void> {
    const data = await this.read({});
    if (isLatest()) {
      this.show(data);
    }
  }

  /** Ends when the latest question has its answer: then the screen shows what is there now. */
  private async load(
    ask: (isLatest: () => boolean) => Promise<void>,
    failed = (error: unknown) => this.tellFailure(error),
  ): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>();
    const isLatest = (): boolean => this.latest === promise;
    this.latest = promise;
    this.isAsking.set(true);
    try {
      await ask(isLatest);
    } catch (error) {
      if (isLatest()) {
        this.failure.set(error);
        this.isLoaded.set(true);
        if (this.data() !== undefined) {
          failed(error);
        }
      }
    }
    if (isLatest()) {
      this.isAsking.set(false);
    }
    resolve(isLatest() ? undefined : this.latest);
    await promise;
  }
}

function ignore(): void {
  // Nobody has asked for it.
}
