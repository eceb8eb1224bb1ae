import { signal } from '@angular/core';
import { postponeSiteTime, toDeviceTime } from '@/services/site-clock';

const FIRST_DELAY = 5;
const LONGEST_DELAY = 60;

/** The end of an attempt's time. The site's clock decides when it comes. */
export class AddonModQuizDeadline {
  /** By this device's clock; nothing when the attempt has no end. */
  readonly endTime = signal<number | undefined>(undefined);

  /** By the site's clock. */
  siteTime?: number;
  /** How often the site said that there is time left. */
  private earlyEnds = 0;

  set(siteTime: number | undefined): void {
    this.siteTime = siteTime;
    this.endTime.set(siteTime ? toDeviceTime(siteTime) : undefined);
  }

  /** The site isn't there yet. With a device that is far ahead, it takes longer and longer until it is asked again. */
  postpone(): void {
    postponeSiteTime(this.siteTime!, Math.min(LONGEST_DELAY, FIRST_DELAY * 2 ** this.earlyEnds++));
    this.set(this.siteTime);
  }
}
