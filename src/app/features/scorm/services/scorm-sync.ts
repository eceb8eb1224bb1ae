import { Injectable } from '@angular/core';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreFeatureSync, CoreSyncResult } from '@/services/sync/feature-sync';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { KeyedLock, ignoreErrors } from '@/services/utils/utils/promises';
import { translatedError } from '@/classes/translated-error';
import { isDatabaseFault, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { collectSaves } from './package-player';
import { AddonModScorm, AddonModScormProvider } from './scorm';
import { AddonModScormHelper } from './scorm-helper';
import { AddonModScormEntry, AddonModScormOffline, AddonModScormPlace } from './scorm-offline';
import { getSiteStates, isFromElsewhere, isFurther, noteSent, stateKey, storedValues } from './site-states';

interface AddonModScormSent extends CoreSyncResult {
  /** What to tell of what has changed on the site since, such as work in the same parts on another device. */
  conflicts: string[];
  /** What is there counts: whoever plays on must begin with it. */
  isOutdated: boolean;
}

/** Sends what learners did in packages. A package that is being played sends its saves itself, through `sendSaves`. */
@Injectable({ providedIn: 'root' })
export class AddonModScormSyncProvider extends CoreFeatureSync {
  static readonly AUTO_SYNCED = 'addon_mod_scorm_autom_synced';

  /** What is being sent must not be sent twice at a time: the older values could come last. */
  private readonly lock = new KeyedLock();

  constructor() {
    super(AddonModScormProvider.COMPONENT, AddonModScormSyncProvider.AUTO_SYNCED);
  }

  /** Sends the saves of a package now. Fails when the site can't be reached or refuses them; they wait then. */
  async sendSaves(scormId: number, siteId: string): Promise<Pick<AddonModScormSent, 'conflicts' | 'isOutdated'>> {
    const sent = await this.send(scormId, siteId);
    if (!sent.warnings.length) {
      return sent;
    }
    // The teacher may have replaced the package while it was played.
    const gone = await this.dropGone(scormId, siteId);
    if (!gone.length) {
      throw new Error(sent.warnings[0]);
    }
    return { conflicts: gone, isOutdated: true };
  }

  /** With the reasons for which the site refused something, for as long as that waits. */
  override async getSyncWarnings(item: string | number, siteId?: string): Promise<string[]> {
    const entries = await AddonModScormOffline.instance.outbox.list(item, siteId);
    const reasons = entries.flatMap(({ refusal }) => refusal ?? []);
    return [...new Set([...(await super.getSyncWarnings(item, siteId)), ...reasons])];
  }

  protected override getWaitingItems(siteId: string): Promise<string[]> {
    return AddonModScormOffline.instance.outbox.getWaitingItems(siteId);
  }

  protected override retryRefused(item?: string | number, siteId?: string): Promise<void> {
    return AddonModScormOffline.instance.outbox.retryRefused(item, siteId);
  }

  protected override getEventData(item: string): object {
    return { scormId: Number(item) };
  }

  protected override async synchronise(item: string, siteId: string): Promise<CoreSyncResult> {
    await this.collectLeftBehind(item, siteId);
    const [entry] = await AddonModScormOffline.instance.outbox.list(item, siteId);
    const gone = CoreApp.instance.isOnline() ? await this.dropGone(Number(item), siteId) : [];
    const { updated, warnings, conflicts } = await this.send(Number(item), siteId);
    if (updated) {
      await ignoreErrors(CoreCourse.instance.moduleMayBeDone(entry.data.courseId, entry.data.cmId, siteId));
    }
    return { updated, warnings: [...gone, ...conflicts, ...warnings] };
  }

  /** What was done in a part that the package no longer has can never be sent, and would hold up all that follows. */
  private async dropGone(scormId: number, siteId: string): Promise<string[]> {
    const { outbox } = AddonModScormOffline.instance;
    const saves = await AddonModScormOffline.instance.list('save', scormId, siteId);
    if (!saves.length) {
      return [];
    }
    const options = { cmId: saves[0].data.cmId, siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    const scoes = new Set((await AddonModScorm.instance.getScoes(scormId, options)).map(({ id }) => id));
    const gone = saves.filter(({ data }) => scoes.size && !scoes.has(data.scoId));
    if (!gone.length) {
      return [];
    }
    await Promise.all(gone.map((save) => outbox.remove(save, siteId)));
    const left = await AddonModScormOffline.instance.getAttempts(scormId, siteId);
    const beginnings = await AddonModScormOffline.instance.list('new', scormId, siteId);
    const empty = beginnings.filter(({ data }) => !left.includes(data.attempt));
    await Promise.all(empty.map((beginning) => outbox.remove(beginning, siteId)));
    return [translate('addon.mod_scorm.warningpartgone')];
  }

  /** The last saves of players that were killed with the app's page. */
  async collectLeftBehind(scormId: string | number, siteId: string): Promise<void> {
    for (const { key = '', data } of await AddonModScormOffline.instance.list('session', scormId, siteId)) {
      const { attempt, scoId, cmId, courseId } = data;
      const scorm = { id: Number(scormId), course: courseId, coursemodule: cmId };
      const place = { scorm, attempt, siteId };
      const leave = AddonModScormOffline.instance.enter(place);
      await ignoreErrors(collectSaves(place, scoId, key));
      leave();
    }
  }

  private send(scormId: number, siteId: string): Promise<AddonModScormSent> {
    return this.lock.run(`${siteId} ${scormId}`, async () => {
      const result: AddonModScormSent = { updated: false, warnings: [], conflicts: [], isOutdated: false };
      // Attempts follow one another: a later one can't come before the first. Read again each time, as they may move up.
      for (let first; ([first] = await AddonModScormOffline.instance.getAttempts(scormId, siteId)), first;) {
        if (!(await this.sendAttempt(scormId, first, siteId, result))) {
          break;
        }
      }
      return result;
    });
  }

  /** Gives false when it must wait. */
  private async sendAttempt(
    scormId: number,
    attempt: number,
    siteId: string,
    result: AddonModScormSent,
  ): Promise<boolean> {
    const { outbox } = AddonModScormOffline.instance;
    let saves = (await AddonModScormOffline.instance.list('save', scormId, siteId)).filter(
      ({ data }) => data.attempt === attempt,
    );
    if (saves.some(({ refusal }) => refusal !== undefined)) {
      return false;
    }
    if (!CoreApp.instance.isOnline()) {
      throw translatedError('core.settings.cannotsyncoffline');
    }
    const { cmId, courseId } = saves[0].data;
    const place = { scorm: { id: scormId, course: courseId, coursemodule: cmId }, attempt, siteId };

    const beginning = await outbox.get(scormId, `new/${attempt}`, siteId);
    if (beginning) {
      const number = await this.findNumber(place, beginning.maybeSent ? saves : [], result);
      if (number !== attempt) {
        return !!number;
      }
      await outbox.markSending(beginning, siteId);
    } else {
      saves = await this.settleConflicts(place, saves, result);
      if (!saves.length) {
        return true;
      }
    }

    if (!(await this.write(saves, siteId, result))) {
      return false;
    }
    if (beginning) {
      await outbox.remove(beginning, siteId);
    }
    result.updated = true;

    // What the site has now must be known here before the saves go: without a network there would be a gap.
    const options = { cmId, siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    const [onSite] = await Promise.all([
      AddonModScorm.instance.readUserData(scormId, attempt, options),
      beginning && AddonModScorm.instance.getAttemptCount(scormId, options),
    ]);
    const sent = [...new Set(saves.map(({ data }) => data.scoId))].filter((scoId) => scoId in onSite);
    await noteSent(place, Object.fromEntries(sent.map((scoId) => [scoId, onSite[scoId]])));
    for (const save of saves) {
      await outbox.remove(save, siteId);
    }
    return true;
  }

  /**
   * The learner may have gone on with the same parts elsewhere. Of each part the work that has got further counts, as
   * nobody knows which is the newer. Gives what is to be sent.
   */
  private async settleConflicts(
    place: AddonModScormPlace,
    saves: AddonModScormEntry<'save'>[],
    result: AddonModScormSent,
  ): Promise<AddonModScormEntry<'save'>[]> {
    const { attempt: number, siteId } = place;
    const toSend: AddonModScormEntry<'save'>[] = [];
    for (const { own, onSite, known, isConflict } of await this.compare(place, saves)) {
      if (!isConflict) {
        toSend.push(...own);
        continue;
      }
      const tracks = own.flatMap(({ data }) => data.tracks);
      const state = { ...known, ...Object.fromEntries(tracks.map(({ element, value }) => [element, value])) };
      if (isFurther(state, onSite)) {
        // All of it: a part of this work on top of the other would be neither.
        const whole = Object.entries(state).map(([element, value]) => ({ element, value }));
        toSend.push(...own.map((save) => ({ ...save, data: { ...save.data, tracks: whole } })));
        result.conflicts.push(translate('addon.mod_scorm.warningotherdevicereplaced', { number }));
      } else {
        for (const save of own) {
          await AddonModScormOffline.instance.outbox.remove(save, siteId);
        }
        result.conflicts.push(translate('addon.mod_scorm.warningofflinedatadeleted', { number }));
        result.isOutdated = true;
        result.updated = true;
      }
    }
    return toSend;
  }

  /** Puts the saves of each SCO beside what the site has of it, and had when they were begun. */
  private async compare({ scorm, attempt, siteId }: AddonModScormPlace, saves: AddonModScormEntry<'save'>[]) {
    const options = { cmId: scorm.coursemodule, siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    const [userData, states] = await Promise.all([
      AddonModScorm.instance.readUserData(scorm.id, attempt, options),
      getSiteStates(scorm.id, siteId),
    ]);
    return [...Map.groupBy(saves, ({ data }) => data.scoId)].map(([scoId, own]) => {
      const onSite = scoId in userData ? storedValues(userData[scoId]) : {};
      const known = states[stateKey(attempt, scoId)] ?? {};
      const tracks = own.flatMap(({ data }) => data.tracks);
      return { own, onSite, known, isConflict: isFromElsewhere(onSite, known, tracks) };
    });
  }

  /**
   * The number that an attempt gets on the site; nothing when the site can't take it now. The learner may have begun
   * another one elsewhere meanwhile.
   * @param maybeSent Saves that may have arrived, though no answer came.
   */
  private async findNumber(
    place: AddonModScormPlace,
    maybeSent: AddonModScormEntry<'save'>[],
    result: CoreSyncResult,
  ): Promise<number | undefined> {
    const { scorm, attempt, siteId } = place;
    const options = { cmId: scorm.coursemodule, siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    const { online } = await AddonModScorm.instance.getAttemptCount(scorm.id, options);
    const hasArrived =
      maybeSent.length > 0 &&
      online === attempt &&
      (await this.compare(place, maybeSent)).every(({ isConflict }) => !isConflict);
    const number = hasArrived ? attempt : online + 1;

    // First of all: what was done here must not be taken for a part of the site's attempt with this number.
    if (number !== attempt) {
      await AddonModScormOffline.instance.renumber(scorm.id, attempt, number, siteId);
    }
    if (number === online) {
      return number;
    }
    const record = await AddonModScorm.instance.getScorm(scorm.course, scorm.coursemodule, { siteId });
    const isOpen = online > 0 && (await AddonModScorm.instance.isAttemptIncomplete(scorm.id, online, options));
    if (AddonModScormHelper.instance.mayBegin(record, online, isOpen)) {
      return number;
    }
    if (isOpen) {
      result.warnings.push(translate('addon.mod_scorm.warningsynconlineincomplete'));
    }
    return undefined;
  }

  /** Sends the last value of each element. Gives whether the site took them all. */
  private async write(saves: AddonModScormEntry<'save'>[], siteId: string, result: CoreSyncResult): Promise<boolean> {
    const { outbox } = AddonModScormOffline.instance;
    const site = await CoreSites.instance.getSite(siteId);
    const { attempt } = saves[0].data;
    const scoes = new Map<number, Map<string, string>>();
    for (const { data } of saves) {
      const values = scoes.get(data.scoId) ?? new Map<string, string>();
      scoes.set(data.scoId, values);
      data.tracks.forEach(({ element, value }) => values.set(element, String(value)));
    }

    let isTaken = true;
    for (const [scoid, values] of scoes) {
      const tracks = [...values].map(([element, value]) => ({ element, value }));
      try {
        await site.write('mod_scorm_insert_scorm_tracks', { scoid, attempt, tracks });
      } catch (error) {
        if (!isWebServiceError(error)) {
          throw error;
        }
        isTaken = false;
        const reason =
          CoreTextUtils.instance.getErrorMessageFromError(error) || translate('addon.mod_scorm.errorsyncscorm');
        result.warnings.push(reason);
        if (isDatabaseFault(error)) {
          continue;
        }
        const refused = saves.filter(({ data }) => data.scoId === scoid);
        await Promise.all(refused.map((save) => outbox.markRefused(save, reason, siteId)));
      }
    }
    return isTaken;
  }
}

export class AddonModScormSync extends makeSingleton(AddonModScormSyncProvider) {}

function translate(key: string, values?: object): string {
  return Translate.instance.instant(key, values);
}
