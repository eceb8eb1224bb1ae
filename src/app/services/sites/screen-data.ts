import { DestroyRef, inject, signal } from '@angular/core';
import { CoreDomUtils } from '@/singletons/companions';
import { readKnownFirst } from './known-first';
import type { CoreReadOptions } from './reading-strategy';

/**
 * What a screen reads of a site, and shows as a whole. A field of it: it needs the injection context. Only the answer to
 * its latest question counts. Where there is nothing to show, `core-load-failure` says why with `failure`; over what is
 * shown already, a failure opens a dialog.
 */
export class CoreScreenData<Data> {
  /** Missing until it could be had. */
  readonly data = signal<Data | undefined>(undefined);
  /** The first load has ended, well or not. */
  readonly isLoaded = signal(false);
  /** Why there is no data. */
  readonly failure = signal<unknown>(undefined);

  private lastLoad = 0;
  private isClosed = false;

  /** @param defaultMessage The key of a text for errors that don't say anything. */
  constructor(
    private readonly read: (options: CoreReadOptions) => Promise<Data>,
    private readonly defaultMessage: string,
  ) {
    inject(DestroyRef).onDestroy(() => (this.isClosed = true));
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
    return this.load((show) => readKnownFirst(read, show));
  }

  /** After a failure, with the spinner that tells so. */
  tryAgain(): Promise<void> {
    this.isLoaded.set(false);
    return this.open();
  }

  /** Something has changed, or may have: what the device knew before isn't shown again. */
  reload(): Promise<void> {
    return this.load(async (show) => show(await this.read({})));
  }

  /** The same where nobody has asked for it: what is shown stays, without a word, when there is no answer. */
  reloadQuietly(): Promise<void> {
    return this.load(
      async (show) => show(await this.read({})),
      () => undefined,
    );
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

  private async load(
    ask: (show: CoreScreenData<Data>['show']) => Promise<void>,
    failed = (error: unknown) => this.tellFailure(error),
  ): Promise<void> {
    const load = ++this.lastLoad;
    const isLatest = (): boolean => load === this.lastLoad;
    try {
      await ask((data) => isLatest() && this.show(data));
    } catch (error) {
      if (isLatest()) {
        this.failure.set(error);
        this.isLoaded.set(true);
        if (this.data() !== undefined) {
          failed(error);
        }
      }
    }
  }
}
