import { KeyedLock } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import type { AddonModScormTrack, AddonModScormUserData } from '../run-time/contract';
import { AddonModScormOffline, AddonModScormPlace } from './scorm-offline';

/** What is stored of a SCO, by the names of its elements. */
export type AddonModScormValues = Readonly<Record<string, string | number>>;

/** By attempt and SCO. */
type States = Readonly<Record<string, AddonModScormValues>>;

/** From nothing much to all that one can reach. */
const STATUSES = ['incomplete', 'failed', 'completed', 'passed'];

const lock = new KeyedLock();

/**
 * What the site had of each SCO when the device went on with it. If it has something else by the time the work from here
 * arrives, the learner has gone on elsewhere too.
 */
export async function getSiteStates(scormId: number, siteId: string): Promise<States> {
  const site = await CoreSites.instance.getSite(siteId);
  return JSON.parse(await site.getLocalSiteConfig(nameOf(scormId), '{}')) as States;
}

/** An attempt is about to be played, on top of what the site has said. What waits was based on what it said earlier. */
export async function startFromSite({ scorm, attempt, siteId }: AddonModScormPlace, onSite: AddonModScormUserData) {
  const saves = await AddonModScormOffline.instance.list('save', scorm.id, siteId);
  const waiting = new Set(saves.map(({ data }) => stateKey(data.attempt, data.scoId)));
  const only = (states: States, isWaiting: boolean): States =>
    Object.fromEntries(Object.entries(states).filter(([key]) => waiting.has(key) === isWaiting));
  await change(scorm.id, siteId, (states) => ({
    ...only(states, true),
    ...only(statesOf(attempt, onSite), false),
  }));
}

/** The site has taken what was done here. */
export function noteSent({ scorm, attempt, siteId }: AddonModScormPlace, onSite: AddonModScormUserData): Promise<void> {
  return change(scorm.id, siteId, (states) => ({ ...states, ...statesOf(attempt, onSite) }));
}

export function stateKey(attempt: number, scoId: number | string): string {
  return `${attempt}/${scoId}`;
}

/** What learners and packages have stored; the site adds some of its own. */
export function storedValues({ userdata }: AddonModScormUserData[number]): AddonModScormValues {
  return Object.fromEntries(Object.entries(userdata).filter(([name]) => name.startsWith('cmi.')));
}

/** Whether the site has something of a SCO that this device neither found there nor sent. */
export function isFromElsewhere(
  onSite: AddonModScormValues,
  known: AddonModScormValues,
  sent: readonly AddonModScormTrack[],
): boolean {
  return Object.entries(onSite).some(
    ([name, value]) =>
      String(value) !== String(known[name] ?? '') &&
      !sent.some((track) => track.element === name && String(track.value) === String(value)),
  );
}

/** Whether somebody has got further in a SCO: by its status, then its score, then the time spent in it. */
export function isFurther(one: AddonModScormValues, other: AddonModScormValues): boolean {
  const [own, others] = [measure(one), measure(other)];
  const difference = own.map((value, place) => value - others[place]).find((value) => value !== 0);
  return difference !== undefined && difference > 0;
}

function measure(values: AddonModScormValues): number[] {
  const time = String(values['cmi.core.total_time'] ?? '').split(':');
  return [
    STATUSES.indexOf(String(values['cmi.core.lesson_status'])),
    Number(values['cmi.core.score.raw']) || 0,
    time.reduce((sum, part) => sum * 60 + (Number(part) || 0), 0),
  ];
}

function statesOf(attempt: number, userData: AddonModScormUserData): States {
  return Object.fromEntries(
    Object.entries(userData).map(([scoId, data]) => [stateKey(attempt, scoId), storedValues(data)]),
  );
}

function change(scormId: number, siteId: string, make: (states: States) => States): Promise<void> {
  return lock.run(`${siteId} ${scormId}`, async () => {
    const states = make(await getSiteStates(scormId, siteId));
    const site = await CoreSites.instance.getSite(siteId);
    await site.setLocalSiteConfig(nameOf(scormId), JSON.stringify(states));
  });
}

function nameOf(scormId: number): string {
  return `AddonModScormSiteStates:${scormId}`;
}
