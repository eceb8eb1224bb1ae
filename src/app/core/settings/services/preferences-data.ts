import { DestroyRef, computed, inject, signal } from '@angular/core';
import { makeSure } from '@/services/sync/lost-answer';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { expireAnswers } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';

/** Milliseconds after the last change until the device reads again what the site has. */
const REREAD_DELAY = 5000;

/** What the user has chosen, made in any version of the preferences. It gives a new record. */
type Change<Data> = (data: Data) => Data;

/**
 * Preferences that a site keeps, on a screen that stores each change at once. What was chosen stands until the site has
 * answered; then the screen shows what is there. A field of the screen: it needs the injection context.
 */
export class CorePreferencesData<Data extends object> {
  /** Missing until it could be had. */
  readonly data = computed(() => {
    const onSite = this.onSite();
    return onSite && this.changes().reduce((data, change) => change(data), onSite);
  });
  /** The first read has ended, well or not. */
  readonly isLoaded = signal(false);
  /** Why there is nothing to show. */
  readonly failure = signal<unknown>(undefined);
  /** The marks of the switches whose change is on its way. */
  readonly updating = signal<ReadonlySet<string>>(new Set());

  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly onSite = signal<Data | undefined>(undefined);
  /** On their way. */
  private readonly changes = signal<readonly Change<Data>[]>([]);
  /** Rises with each change that has ended. */
  private ended = 0;
  /** Who changes their mind quickly gets what they chose last: one change after the other. */
  private lastSave: Promise<unknown> = Promise.resolve();
  /** The site couldn't tell whether it has a change. */
  private isUnsure = false;
  private updateTimeout?: ReturnType<typeof setTimeout>;
  private isClosed = false;

  constructor(
    private readonly source: {
      read(options: CoreReadOptions): Promise<Data>;
      /** The screen shows what else has changed on the site, a while after a change. */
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
      this.onSite.set(await this.read());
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
    await expireAnswers();
    await this.load();
  }

  /**
   * Shows a change, and stores it.
   *
   * @param send Gets the preferences as the site has them by now, with the change: some requests replace a whole list.
   * @param mark Names the switch, or several that can't be changed meanwhile.
   */
  async save(change: Change<Data>, send: (data: Data, siteId: string) => Promise<unknown>, mark = ''): Promise<void> {
    this.changes.update((changes) => [...changes, change]);
    this.updating.update((marks) => new Set(marks).add(mark));
    const saved = this.lastSave.then(() => this.store(change, send));
    this.lastSave = ignoreErrors(saved);
    try {
      await saved;
    } catch (error) {
      if (!this.isClosed) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorunexpected', true);
      }
    }
    this.ended++;
    this.changes.update((changes) => changes.filter((one) => one !== change));
    this.updating.update((marks) => new Set([...marks].filter((one) => one !== mark)));
    this.updateAfterDelay();
  }

  private async store(change: Change<Data>, send: (data: Data, siteId: string) => Promise<unknown>): Promise<void> {
    const isMade = (data: Data): boolean => JSON.stringify(change(data)) === JSON.stringify(data);
    const before = await this.readNow();
    if (!isMade(before)) {
      this.isUnsure = true;
      await makeSure(send(change(before), this.siteId), async () => isMade(await this.readNow()));
      this.isUnsure = false;
      this.onSite.update((data) => data && change(data));
    }
  }

  private async readNow(): Promise<Data> {
    const data = await this.source.read({ siteId: this.siteId, readingStrategy: ReadingStrategy.OnlyNetwork });
    this.isUnsure = false;
    this.onSite.set(data);
    return data;
  }

  /** An answer that was asked for before a change, or during one, may lack it: then the site is asked again. */
  private async read(): Promise<Data> {
    for (;;) {
      await this.lastSave;
      const before = this.ended;
      const data = await this.source.read({ siteId: this.siteId });
      if (before === this.ended && !this.changes().length) {
        return data;
      }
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
    const data = await ignoreErrors(this.read());
    if (data !== undefined && (this.source.isShownAgain || this.isUnsure)) {
      this.onSite.set(data);
      this.isUnsure = false;
    } else if (this.isUnsure && !this.isClosed) {
      this.updateAfterDelay();
    }
  }
}
