import { Directive, OnInit, input, signal } from '@angular/core';
import type { CoreUserProfile } from '@/features/user';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { idParam } from '@/singletons/params';
import { AddonModH5PActivity } from '../services/h5pactivity';
import type { AddonModH5PActivityRecord } from '../services/records';

/** What the pages about attempts have in common: they load, and are pulled down to load again. */
@Directive()
export abstract class AddonModH5PActivityAttemptsPageBase implements OnInit {
  readonly courseId = input.required({ transform: idParam });
  readonly h5pActivityId = input.required({ transform: idParam });

  protected readonly h5pActivity = signal<AddonModH5PActivityRecord | undefined>(undefined);
  /** Whose attempts they are. */
  protected readonly user = signal<CoreUserProfile | undefined>(undefined);
  protected readonly loaded = signal(false);
  /** Why there is nothing to show. */
  protected readonly failure = signal<unknown>(undefined);

  /** The key of what to say about an error that says nothing. */
  protected abstract readonly errorText: string;

  /** Reads what the page is about. */
  protected abstract fetchAttempts(activity: AddonModH5PActivityRecord): Promise<void>;

  protected abstract hasAttempts(): boolean;

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.loaded.set(false);
    await this.fetchData();
    this.loaded.set(true);
  }

  protected async doRefresh(refresher: { complete(): unknown }): Promise<void> {
    await this.refreshData();
    refresher.complete();
  }

  private async refreshData(): Promise<void> {
    const cmId = this.h5pActivity()?.coursemodule;
    await Promise.all([
      ignoreErrors(AddonModH5PActivity.instance.invalidateActivityRecords(this.courseId())),
      cmId && ignoreErrors(AddonModH5PActivity.instance.invalidateAttempts(cmId)),
    ]);
    await this.fetchData();
  }

  protected async fetchData(): Promise<void> {
    try {
      const activity = await AddonModH5PActivity.instance.getH5PActivityById(this.courseId(), this.h5pActivityId());
      this.h5pActivity.set(activity);
      await this.fetchAttempts(activity);
      this.failure.set(undefined);
    } catch (error) {
      if (this.hasAttempts()) {
        void CoreDomUtils.instance.showErrorModalDefault(error, this.errorText, true);
      } else {
        this.failure.set(error);
      }
    }
  }
}
