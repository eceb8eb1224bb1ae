import { Injectable } from '@angular/core';
import { CoreOutbox, CoreOutboxEntry } from '@/services/sync/outbox';
import { OUTBOX_TABLE } from '@/services/sync/outbox-table';
import { KeyedLock } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModScormTrack } from '../run-time/contract';
import type { AddonModScormRecord, AddonModScormUnsent } from './records';

export type AddonModScormEntry<Kind = AddonModScormUnsent['kind']> = CoreOutboxEntry<
  Extract<AddonModScormUnsent, { kind: Kind }>
>;

/** Where something happens: an attempt of a package, in an account. */
export interface AddonModScormPlace {
  scorm: Pick<AddonModScormRecord, 'id' | 'course' | 'coursemodule'>;
  attempt: number;
  siteId: string;
}

/**
 * What learners did in packages and the site lacks. Saves add up in their order, so that nothing is overwritten before
 * it was sent: the state of an attempt is what the site has said, with these on top.
 */
@Injectable({ providedIn: 'root' })
export class AddonModScormOfflineProvider {
  readonly outbox = new CoreOutbox<AddonModScormUnsent>('AddonModScorm');

  /** What is being played. */
  private readonly places = new Set<AddonModScormPlace>();
  /** Nothing may be stored under the old number of an attempt that just gets another one. */
  private readonly lock = new KeyedLock();

  /**
   * Something is done in an attempt from now on, until the function that this gives is called. When the attempt gets
   * another number meanwhile, so does this place.
   */
  enter(place: AddonModScormPlace): () => void {
    this.places.add(place);
    return () => void this.places.delete(place);
  }

  /** @param key Of a save that may come twice. */
  saveTracks(place: AddonModScormPlace, scoId: number, tracks: AddonModScormTrack[], key?: string): Promise<void> {
    return this.put(place, { kind: 'save', scoId, tracks }, key);
  }

  /** The attempt begins here. */
  startAttempt(place: AddonModScormPlace): Promise<void> {
    return this.put(place, { kind: 'new' });
  }

  /** A SCO begins to play. */
  openSession(place: AddonModScormPlace, scoId: number, session: string): Promise<void> {
    return this.put(place, { kind: 'session', scoId }, session);
  }

  /** All that the SCO has saved is stored. */
  async closeSession({ scorm, siteId }: Pick<AddonModScormPlace, 'scorm' | 'siteId'>, session: string): Promise<void> {
    const entry = await this.outbox.get(scorm.id, session, siteId);
    if (entry) {
      await this.outbox.remove(entry, siteId);
    }
  }

  async list<Kind extends AddonModScormUnsent['kind']>(
    kind: Kind,
    scormId: number | string,
    siteId?: string,
  ): Promise<AddonModScormEntry<Kind>[]> {
    const entries = await this.outbox.list(scormId, siteId);
    return entries.filter(({ data }) => data.kind === kind) as unknown as AddonModScormEntry<Kind>[];
  }

  /** The numbers of the attempts with something that the site lacks. */
  async getAttempts(scormId: number, siteId?: string): Promise<number[]> {
    const saves = await this.list('save', scormId, siteId);
    return [...new Set(saves.map(({ data }) => data.attempt))].sort((a, b) => a - b);
  }

  /**
   * Gives an attempt another number, since the site has meanwhile got one with its own. Those after it move up too. All
   * at once.
   */
  renumber(scormId: number, attempt: number, number: number, siteId: string): Promise<void> {
    return this.lock.run(`${siteId} ${scormId}`, async () => {
      const moving = (await this.getAttempts(scormId, siteId)).filter((one) => one >= attempt);
      const db = await CoreSites.instance.getSiteDb(siteId);
      await db.executeBatch(
        // From the last one on: two must never have the same number.
        moving.toReversed().map((former) => {
          const next = former + number - attempt;
          return [
            `UPDATE ${OUTBOX_TABLE} SET data = json_set(data, '$.attempt', ?), key = replace(key, ?, ?), sending = 0
              WHERE outbox = ? AND item = ? AND json_extract(data, '$.attempt') = ?`,
            [next, `new/${former}`, `new/${next}`, this.outbox.name, String(scormId), former],
          ];
        }),
      );
      for (const place of this.places) {
        if (place.siteId === siteId && place.scorm.id === scormId && moving.includes(place.attempt)) {
          place.attempt += number - attempt;
        }
      }
    });
  }

  private put(place: AddonModScormPlace, payload: Payload, givenKey?: string): Promise<void> {
    const { scorm, siteId } = place;
    return this.lock.run(`${siteId} ${scorm.id}`, () => {
      const { attempt } = place;
      const { id, course: courseId, coursemodule: cmId } = scorm;
      const key = payload.kind === 'new' ? `new/${attempt}` : givenKey;
      const data = { ...payload, attempt, cmId, courseId } as AddonModScormUnsent;
      return this.outbox.put({ item: id, key, data, about: { courseId, cmId, written: [] } }, siteId);
    });
  }
}

type Payload =
  { kind: 'save'; scoId: number; tracks: AddonModScormTrack[] } | { kind: 'new' } | { kind: 'session'; scoId: number };

export class AddonModScormOffline extends makeSingleton(AddonModScormOfflineProvider) {}
