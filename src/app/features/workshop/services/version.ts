import { signal } from '@angular/core';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { AddonModWorkshop, AddonModWorkshopChangedError, AddonModWorkshopSaving } from './workshop';
import { markOfChange, markOfData } from './workshop-marks';
import type { AddonModWorkshopChange, AddonModWorkshopPending } from './workshop-offline';

/** What a form stands on: the version on the site that its user has seen. Nothing is saved over another one. */
export class AddonModWorkshopVersion {
  /** What somebody has put there meanwhile, as HTML. Now that the user can read it, the next save takes its place. */
  readonly other = signal<readonly string[]>([]);

  /** @param sentBefore What was on its way to the site then, or has been saved since. */
  constructor(
    private basedOn = '',
    private sentBefore: readonly string[] = [],
  ) {}

  /**
   * @param onSite The mark of what the site has.
   * @param pending What waits on the device in its place, and is what the form shows.
   */
  static async read(onSite: string, pending?: AddonModWorkshopPending): Promise<AddonModWorkshopVersion> {
    if (!pending) {
      return new AddonModWorkshopVersion(onSite);
    }
    // Until the user was told of a change on the site, the own version stands on what was there before.
    const isRefused = pending.refusal !== undefined;
    const { basedOn, sentBefore = [] } = pending.data;
    const version = new AddonModWorkshopVersion(isRefused ? onSite : basedOn, [
      ...sentBefore,
      await markOfChange(pending),
    ]);
    if (isRefused) {
      const other = await ignoreErrors(AddonModWorkshop.instance.findOtherVersion(pending));
      version.other.set(other?.texts ?? []);
    }
    return version;
  }

  /** Gives whether the site has it; fails when it refuses. */
  async save<Data extends AddonModWorkshopChange>(
    workshopId: number,
    change: Omit<Data, 'basedOn' | 'sentBefore'>,
    saving: AddonModWorkshopSaving,
  ): Promise<boolean> {
    const data = { ...change, basedOn: this.basedOn, sentBefore: [...this.sentBefore] } as Data;
    // Once they are sent, the files are gone from the device.
    const mark = await markOfData(data, saving.files);
    try {
      const isSent = await AddonModWorkshop.instance.save(workshopId, data, saving);
      this.sentBefore = [...this.sentBefore, mark];
      this.other.set([]);
      return isSent;
    } catch (error) {
      if (error instanceof AddonModWorkshopChangedError) {
        this.basedOn = error.other.mark;
        this.other.set(error.other.texts);
      }
      throw error;
    }
  }
}
