/*
 * Holds the loading that pages about attempts share. Opening the screen data fetches the activity
 * first, hands it to the readAttempts of the subclass, and merges both answers into one object for
 * the computed values.
 */
import { Directive, OnInit, computed, input } from '@angular/core';
import type { CoreUserProfile } from '@/features/user';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { idParam } from '@/singletons/params';
import { AddonModH5PActivity } from '../services/h5pactivity';
import type { AddonModH5PActivityRecord } from '../services/records';

interface Contents<Attempts> {
  attempts: Attempts;
  /** Whose attempts they are. */
  user?: CoreUserProfile;
}

/** What the pages about attempts have in common: they load, and are pulled down to load again. */
@Directive()
export abstract class AddonModH5PActivityAttemptsPageBase<Attempts> implements OnInit {
  readonly courseId = input.required({ transform: idParam });
  readonly h5pActivityId = input.required({ transform: idParam });

  /**
   * The function runs when the data is opened or reloaded, not when the field is set up, so it can
   * read inputs that have no value yet at construction.
   */
  protected readonly screenData = new CoreScreenData(async (options) => {
    const activities = AddonModH5PActivity.instance;
    const activity = await activities.getH5PActivityById(this.courseId(), this.h5pActivityId(), options);
    return { activity, ...(await this.readAttempts(activity, options)) };
  }, 'addon.mod_h5pactivity.errorgetattempts');
  protected readonly h5pActivity = computed(() => this.screenData.data()?.activity);
  protected readonly user = computed(() => this.screenData.data()?.user);

  protected abstract readAttempts(
    activity: AddonModH5PActivityRecord,
    options: CoreReadOptions,
  ): Promise<Contents<Attempts>>;

  /**
   * Not done in the constructor, because Angular throws when a required input is read before it is
   * set.
   */
  ngOnInit(): void {
    void this.screenData.open();
  }
}
