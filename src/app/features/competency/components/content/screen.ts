import { Directive, OnInit, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { readKnownFirst } from '@/services/sites/known-first';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';

/** What all screens about competencies do: they read, and read again. `addon-competency-content` shows it. */
@Directive()
export abstract class AddonCompetencyScreen<Contents> implements OnInit {
  /** Missing until it could be had. */
  readonly contents = signal<Contents | undefined>(undefined);
  readonly isLoaded = signal(false);
  /** Why there is nothing to show. */
  readonly failure = signal<unknown>(undefined);

  private lastLoad = 0;

  protected abstract read(options: CoreReadOptions): Promise<Contents>;
  protected abstract invalidate(): Promise<unknown>;

  ngOnInit(): void {
    void this.load();
  }

  async load(): Promise<void> {
    const load = ++this.lastLoad;
    try {
      await readKnownFirst(
        (options) => this.read(options),
        (contents) => this.show(contents, load),
      );
    } catch (error) {
      this.failure.set(error);
    }
    this.isLoaded.set(true);
  }

  async refresh({ target }: RefresherCustomEvent): Promise<void> {
    const load = ++this.lastLoad;
    await ignoreErrors(this.invalidate());
    try {
      this.show(await this.read({}), load);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.competency.errorload', true);
    }
    void target.complete();
  }

  private show(contents: Contents, load: number): void {
    // What was asked for before a refresh may come after it.
    if (load === this.lastLoad) {
      this.contents.set(contents);
      this.failure.set(undefined);
      this.isLoaded.set(true);
    }
  }
}
