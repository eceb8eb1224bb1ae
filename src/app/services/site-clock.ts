import { CoreSites, CoreTimeUtils } from '@/singletons/companions';

// The time of quizzes and lessons runs by the site's clock, and that of a device may be minutes away from it. A site
// doesn't tell its time, except in the record of an attempt that has just begun.

const CONFIG_NAME = 'CoreSiteClock';
/** Seconds by which the clock of a site is ahead of this device, by site. */
const ahead = new Map<string, number>();

/** A moment that was "now" on the site, between these two moments of the device. All in seconds. */
export async function learnSiteClock(siteTime: number, asked: number, answered: number): Promise<void> {
  const site = CoreSites.instance.getCurrentSite();
  if (!site) {
    return;
  }
  // What lies within the time of the request is no difference. The site counts whole seconds.
  const difference = siteTime > answered ? siteTime - answered : Math.min(0, siteTime + 1 - asked);
  ahead.set(site.getId(), Math.round(difference));
  await site.setLocalSiteConfig(CONFIG_NAME, Math.round(difference));
}

/** After a start of the app, what was learnt before still holds. */
export async function recallSiteClock(): Promise<void> {
  const site = CoreSites.instance.getCurrentSite();
  if (site && !ahead.has(site.getId())) {
    ahead.set(site.getId(), Number(await site.getLocalSiteConfig(CONFIG_NAME, 0)) || 0);
  }
}

/**
 * A moment has come on this device, and the site says that it hasn't there. How far away it is, nobody knows.
 *
 * @param seconds As far as it is taken to be.
 */
export function postponeSiteTime(siteTime: number, seconds: number): void {
  ahead.set(CoreSites.instance.getCurrentSiteId(), siteTime - seconds - CoreTimeUtils.instance.timestamp());
}

/** The time on the site, in seconds. */
export function siteNow(): number {
  return CoreTimeUtils.instance.timestamp() + aheadNow();
}

/** When a moment of the site comes on this device, for a countdown. */
export function toDeviceTime(siteTime: number): number {
  return siteTime - aheadNow();
}

function aheadNow(): number {
  return ahead.get(CoreSites.instance.getCurrentSiteId()) ?? 0;
}
