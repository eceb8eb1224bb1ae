import { DestroyRef, inject, signal } from '@angular/core';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';

/** Milliseconds after the last change until the device reads again what the site has. */
const REREAD_DELAY = 5000;

/**
 * Preferences that a site keeps, on a screen that stores each change at once. What was chosen stands: no older answer
 * puts a switch back. A field of the screen: it needs the injection context.
 */
export class CorePreferencesData<Data extends object> {
  /** Missing until it could be had. */
  readonly data = signal<Data | undefined>(undefined);
  /** The first read has ended, well or not. */
  readonly isLoaded = signal(false);
  /** Why there is nothing to show. */
  readonly failure = signal<unknown>(undefined);
  /** The marks of the switches whose change is on its way. */
  readonly updating = signal<ReadonlySet<string>>(new Set());

  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /** Rises when a change begins and when it ends. */
  private changes = 0;
  /** Who changes their mind quickly gets what they chose last: one change after the other. */
  private lastSave: Promise<unknown> = Promise.resolve();
  private updateTimeout?: ReturnType<typeof setTimeout>;
  private isClosed = false;

  constructor(
    private readonly source: {
      read(options: CoreReadOptions): Promise<Data>;
      invalidate(siteId: string): Promise<void>;
      /** The screen shows what the site has after a change. */
      isShownAgain: boolean;
    },
  ) {
    inject(DestroyRef).onDestroy(() => {
      this.isClosed = true;
      if (this.updateTimeout) {
        clearTimeout(this.updateTimeout);
        void this.update();
      }
    });
  }

  /** Shows what the site has. A failure leaves what is there, and is told over it. */
  async load(): Promise<void> {
    try {
      this.data.set(await this.read());
      this.failure.set(undefined);
    } catch (error) {
      this.failure.set(this.data() ? undefined : error);
      if (this.data() && !this.isClosed) {
        void CoreDomUtils.instance.showErrorModal(error);
      }
    }
    this.isLoaded.set(true);
  }

  /** After a failure, with the spinner that tells so. */
  async tryAgain(): Promise<void> {
    this.isLoaded.set(false);
    await this.load();
  }

  async refresh(): Promise<void> {
    await ignoreErrors(this.source.invalidate(this.siteId));
    await this.load();
  }

  /**
   * Stores a change that is on the screen already.
   *
   * @param undo Takes it back when the site doesn't accept it.
   */
  async save(work: (siteId: string) => Promise<unknown>, undo: () => unknown): Promise<void> {
    this.changes++;
    const saved = this.lastSave.then(() => work(this.siteId));
    this.lastSave = ignoreErrors(saved);
    try {
      await saved;
      this.updateAfterDelay();
    } catch (error) {
      undo();
      if (!this.isClosed) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorunexpected', true);
      }
    }
    this.changes++;
  }

  /**
   * Stores what a switch was set to.
   *
   * @param mark Names the switch, or several that can't be changed meanwhile.
   * @param show Writes the state into the record on the screen.
   */
  async saveSwitch(
    mark: string,
    checked: boolean,
    show: (checked: boolean) => void,
    work: (siteId: string) => Promise<unknown>,
  ): Promise<void> {
    const showAll = (value: boolean): void => {
      show(value);
      this.data.update((data) => data && { ...data });
    };
    showAll(checked);
    this.updating.update((marks) => new Set(marks).add(mark));
    await this.save(work, () => showAll(!checked));
    this.updating.update((marks) => new Set([...marks].filter((one) => one !== mark)));
  }

  /** An answer that was asked for before a change, or during one, may lack it: then the site is asked again. */
  private async read(): Promise<Data> {
    for (;;) {
      await this.lastSave;
      const before = this.changes;
      const data = await this.source.read({ siteId: this.siteId });
      if (before === this.changes) {
        return data;
      }
      await ignoreErrors(this.source.invalidate(this.siteId));
    }
  }

  private updateAfterDelay(): void {
    clearTimeout(this.updateTimeout);
    if (this.isClosed) {
      void this.update();
      return;
    }
    this.updateTimeout = setTimeout(() => {
      this.updateTimeout = undefined;
      void this.update();
    }, REREAD_DELAY);
  }

  /** Nobody has asked for it, so nobody hears of a failure. */
  private async update(): Promise<void> {
    await ignoreErrors(this.source.invalidate(this.siteId));
    const data = await ignoreErrors(this.read());
    if (data !== undefined && this.source.isShownAgain && !this.isClosed) {
      this.data.set(data);
    }
  }
}
