import { DestroyRef, computed, inject, signal } from '@angular/core';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { onReturnToPage } from '../page-returns';
import { readKnownFirst } from './known-first';
import type { CoreReadOptions } from './reading-strategy';

/** What ends when a refresh has: a pull-to-refresh. */
export interface CoreRefreshControl {
  complete(): unknown;
}

/** The user wants to see what the site has now. For screens of several parts: each of them reads again after this. */
export async function expireAnswers(): Promise<void> {
  await ignoreErrors(Promise.resolve(CoreSites.instance.getCurrentSite()?.invalidateWsCache()));
}

/** A method, and no function: so a screen with a choice of its own passes for any screen. */
interface Reader<Data, Choice> {
  read(options: CoreReadOptions, choice: Choice): Promise<Data>;
}

/**
 * What a screen reads of a site, and shows as a whole. A field of it: it needs the injection context. Only the answer to
 * its latest question counts. Where there is nothing to show, `core-load-failure` says why with `failure`; over what is
 * shown already, a failure opens a dialog. When the user comes back to the page, what is no longer fresh is read again.
 */
export class CoreScreenData<Data, Choice extends object = object> {
  /** Missing until it could be had. */
  readonly data = signal<Data | undefined>(undefined);
  /** The first load has ended, well or not. */
  readonly isLoaded = signal(false);
  /** Why there is no data. */
  readonly failure = signal<unknown>(undefined);

  /** The site is being asked: what is shown may be old. */
  readonly isAsking = signal(false);

  /** What the user wants to see: an order, a search, the work of a group. */
  readonly wanted = computed(() => this.next() ?? this.answered());
  /** What is shown answers an earlier choice: nobody may take it for the new one. */
  readonly isPending = computed(() => !!this.next());

  /** The choice that what is shown belongs to. */
  protected readonly answered = computed(() => this.chosen() ?? this.firstChoice());
  private readonly chosen = signal<Choice | undefined>(undefined);
  /** Only until it was read, or couldn't be. */
  private readonly next = signal<Choice | undefined>(undefined);
  private latest?: Promise<void>;
  private isClosed = false;

  /** @param defaultMessage The key of a text for errors that don't say anything. */
  constructor(
    private readonly ask: Reader<Data, Choice>['read'],
    private readonly defaultMessage: string,
    private readonly firstChoice: () => Choice = () => ({}) as Choice,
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
    return this.load((isLatest) =>
      readKnownFirst(read, (data) => {
        if (isLatest()) {
          this.show(data);
          this.settle();
        }
      }),
    );
  }

  /** After a failure, with the spinner that tells so. */
  tryAgain(): Promise<void> {
    this.isLoaded.set(false);
    return this.open();
  }

  /** Something has changed, or may have: what the device knew before isn't shown again. */
  reload(): Promise<void> {
    return this.load((isLatest) => this.readAnew(isLatest));
  }

  /** Shows something else, as `open` does. When that can't be read, what was there before stays, with its choice. */
  choose(change: Partial<Choice>): Promise<void> {
    this.next.set({ ...this.wanted(), ...change });
    return this.open();
  }

  /** For pull-to-refresh: the user wants to see what the site has now, whatever the screen is made of. */
  async refresh(refresher?: CoreRefreshControl | null): Promise<void> {
    await expireAnswers();
    await this.reload();
    refresher?.complete();
  }

  /** The same where nobody has asked for it: what is shown stays, without a word, when there is no answer. */
  reloadQuietly(): Promise<void> {
    return this.load((isLatest) => this.readAnew(isLatest), true);
  }

  /** Something may be new: only that changes on the screen, and a list keeps its place. Nobody hears of a failure. */
  async lookAgain(): Promise<void> {
    // What nobody has asked for yet isn't read either, such as the results of a search.
    if (this.isLoaded()) {
      await this.load((isLatest) => this.renew(isLatest), true);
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

  /** What is shown answers the choice. */
  private settle(): void {
    this.chosen.set(this.next() ?? this.chosen());
    this.next.set(undefined);
  }

  private read(options: CoreReadOptions): Promise<Data> {
    return this.ask(options, this.wanted());
  }

  private async readAnew(isLatest: () => boolean): Promise<void> {
    const data = await this.read({});
    if (isLatest()) {
      this.show(data);
    }
  }

  /** Ends when the latest question has its answer: then the screen shows what is there now. */
  private async load(ask: (isLatest: () => boolean) => Promise<void>, isQuiet = false): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>();
    const isLatest = (): boolean => this.latest === promise;
    this.latest = promise;
    this.isAsking.set(true);
    try {
      await ask(isLatest);
      if (isLatest()) {
        this.settle();
      }
    } catch (error) {
      if (isLatest()) {
        this.failure.set(error);
        this.isLoaded.set(true);
        // A choice never goes back without a word.
        if (this.data() !== undefined && (!isQuiet || this.isPending())) {
          this.tellFailure(error);
        }
      }
    }
    if (isLatest()) {
      this.isAsking.set(false);
      this.next.set(undefined);
    }
    resolve(isLatest() ? undefined : this.latest);
    await promise;
  }
}
