import { CoreError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { TimeoutReason, ignoreErrors, timeoutPromise } from '@/services/utils/utils/promises';
import { isGone, isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { CoreFeatureSync, CoreSyncResult } from './feature-sync';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry, CoreUnsendableError } from './outbox';
import type { CoreSavedForm } from './page-block';

/** Milliseconds that somebody who has just saved is ready to wait for more. */
const PATIENCE = 10_000;

/** What the site has in the place of a change that other people, or another device, can make too. */
export interface CoreOutboxPlace {
  /** Nobody has changed it since the version that the user's change begins from. */
  readonly isUntouched: boolean;
  /**
   * What stands there, for comparing with `markOf`; empty when nothing does. Sites clean texts and sort files, so it says
   * less than there is: two versions can have the same mark.
   */
  readonly mark: string;
}

/** Sends what waits in an outbox, one change after the other, in the order in which they were made. */
export abstract class CoreOutboxSync<
  Data extends object,
  Place extends CoreOutboxPlace = CoreOutboxPlace,
> extends CoreFeatureSync {
  constructor(
    protected readonly outbox: CoreOutbox<Data>,
    component: string,
    autoSynced: string,
  ) {
    super(component, autoSynced);
  }

  /**
   * Stores a change, and sends it at once where that is possible. It is stored first: neither a crash nor an answer that
   * got lost costs what the user wrote, or sends it twice.
   *
   * Gives whether the site has it now. What the site refuses isn't kept: this fails with its reason, and the form still
   * has all of it. Where it should be kept too, `put` and `sendNow` do the same.
   *
   * @param form Its block ends when the device has the change: before, an older version could be sent. From then on the
   * form can be left: what the site refuses after that is kept, marked.
   */
  async save(
    change: CoreOutboxChange<Data>,
    siteId = CoreSites.instance.getCurrentSiteId(),
    form?: CoreSavedForm,
  ): Promise<boolean> {
    // Who sends the same again may only lack the answer: what waits knows that it may have arrived.
    if (!(await this.isWaiting(change, siteId))) {
      await this.outbox.put(change, siteId);
    }
    form?.release();
    const waiting = await this.sendNow(change, siteId);
    if (waiting?.refusal !== undefined && !form?.isClosed) {
      await form?.resume();
      await this.outbox.giveBack(waiting, change.files, siteId);
      throw new CoreError(waiting.refusal);
    }
    return !waiting;
  }

  /**
   * Sends at once what was just put into the outbox, where that is possible. Gives it back if the site doesn't have it;
   * with a `refusal` when it doesn't want it. With a slow site it may still be on its way then.
   */
  async sendNow(
    { item, key }: Pick<CoreOutboxChange<Data>, 'item' | 'key'>,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<CoreOutboxEntry<Data> | undefined> {
    const name = key === undefined ? undefined : String(key);
    const stored = (await this.outbox.list(item, siteId)).findLast((entry) => entry.key === name);
    const isIt = ({ id, key: own }: CoreOutboxEntry<Data>): boolean =>
      name === undefined ? id === stored?.id : own === name;

    let waiting = stored;
    const started = Date.now();
    // A run that was about to end may have missed it.
    for (let runs = 0; waiting && waiting.refusal === undefined && runs < 2 && CoreApp.instance.isOnline(); runs++) {
      const hasEnded = await this.syncFor(item, siteId, waiting.files.length ? undefined : PATIENCE);
      waiting = (await this.outbox.list(item, siteId)).find(isIt);
      // When only the answer got lost, the site can tell at once that it has it. Nobody waits twice for a slow one.
      const canAsk = hasEnded === false && waiting?.maybeSent && Date.now() - started < PATIENCE;
      if (!hasEnded && !canAsk) {
        break;
      }
    }
    return waiting;
  }

  /**
   * The user gives up what only the device has. Gives whether that was so: otherwise the site has it by now, or may, and
   * the feature has to undo it there, with a change under the same key.
   */
  async takeBack(
    item: string | number,
    key: string | number,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<boolean> {
    await this.waitForSync(item, siteId);
    return this.outbox.takeBack(item, key, siteId);
  }

  /**
   * Fails with the site's error when it refuses, or with a `CoreUnsendableError`: that keeps the change, marked. Gives a
   * text for the user when the change was dropped instead, since the site has gone on meanwhile.
   *
   * @param place From `readPlace`.
   */
  protected abstract send(entry: CoreOutboxEntry<Data>, siteId: string, place?: Place): Promise<string | void>;

  /**
   * For what several people can change: what the site has there at this moment, past the cache. Nothing is sent over a
   * version that the user hasn't seen, and nothing twice. Nothing for what is new.
   */
  protected async readPlace(_entry: CoreOutboxEntry<Data>, _siteId: string): Promise<Place | undefined> {
    return undefined;
  }

  /** What the place of a change says once the change has arrived. */
  protected async markOf(_entry: CoreOutboxEntry<Data>, _siteId: string): Promise<string> {
    return '';
  }

  /** What the user reads when somebody else has changed it. HTML. */
  protected getConflict(_entry: CoreOutboxEntry<Data>, { mark }: Place): string {
    return translate(mark ? 'core.changedonsite' : 'core.goneonsite');
  }

  /**
   * Asked before a change is sent again whose first answer was lost. Where the site can tell, a comment that arrived
   * isn't sent twice.
   */
  protected async hasArrived(entry: CoreOutboxEntry<Data>, siteId: string): Promise<boolean> {
    const place = await this.readPlace(entry, siteId);
    return place
      ? // A passage made bold has the mark of the version before: that isn't its own.
        !place.isUntouched && place.mark === (await this.markOf(entry, siteId))
      : (await this.findNew(entry, siteId)) !== undefined;
  }

  /**
   * The user wrote it anew while nobody knew whether the site had the former words: the number of what these became
   * there. That must give way, or everybody reads both.
   */
  protected async findEarlier(entry: CoreOutboxEntry<Data>, siteId: string): Promise<number | undefined> {
    for (const version of entry.earlier.toReversed()) {
      const id = await this.findNew({ ...entry, ...version }, siteId);
      if (id !== undefined) {
        return id;
      }
    }
    return undefined;
  }

  /**
   * For what people may say twice: the numbers of all on the site that look just like this change. It is also asked
   * before the first try, so that an earlier comment with the same words isn't taken for this one.
   */
  protected async findSame(_entry: CoreOutboxEntry<Data>, _options: CoreReadOptions): Promise<readonly number[]> {
    return [];
  }

  /** The site has it, also when only its answer was lost. What follows from that, follows here. */
  protected async delivered(_entry: CoreOutboxEntry<Data>, _siteId: string): Promise<void> {
    // Unless something does.
  }

  /** What the user reads about a change that the site refused. */
  protected async getWarning(_entry: CoreOutboxEntry<Data>, reason: string, _siteId: string): Promise<string> {
    return reason;
  }

  protected override getWaitingItems(siteId: string): Promise<string[]> {
    return this.outbox.getWaitingItems(siteId);
  }

  protected override retryRefused(item?: string | number, siteId?: string): Promise<void> {
    return this.outbox.retryRefused(item, siteId);
  }

  protected override async synchronise(item: string, siteId: string): Promise<CoreSyncResult> {
    const result: CoreSyncResult = { updated: false, warnings: [] };
    try {
      // Read again each time: whoever joins this run wants what was stored since to be sent as well.
      for (let entry; (entry = await this.getNext(item, siteId));) {
        await this.sendEntry(entry, siteId, result);
      }
    } catch (error) {
      if (!result.updated && !result.warnings.length) {
        throw error;
      }
      // What was sent or refused must show; the rest follows another time.
      result.warnings.push(CoreTextUtils.instance.getErrorMessageFromError(error) || translate('core.errorsync'));
    }
    if (result.updated || result.warnings.length) {
      // Also when all was refused: then the site has gone on, and lists must show it.
      (await CoreSites.instance.getSite(siteId)).noteChange();
    }
    return result;
  }

  /** Whether a run has ended well. Nothing when it takes longer: it goes on by itself, and lists hear of its end. */
  private async syncFor(item: string | number, siteId: string, patience?: number): Promise<boolean | undefined> {
    const run = this.run(item, siteId);
    try {
      await (patience ? timeoutPromise(run, patience) : run);
      return true;
    } catch (error) {
      if ((error as Partial<TimeoutReason> | undefined)?.timeout) {
        void ignoreErrors(this.syncByItself(item, siteId));
        return undefined;
      }
      return false;
    }
  }

  private async findNew(entry: CoreOutboxEntry<Data>, siteId: string): Promise<number | undefined> {
    const options = { siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    return (await this.findSame(entry, options)).find((id) => !entry.known.includes(id));
  }

  private async isWaiting({ item, key, data, files }: CoreOutboxChange<Data>, siteId: string): Promise<boolean> {
    const waiting = key !== undefined && !files ? await this.outbox.get(item, key, siteId) : undefined;
    return !!waiting && waiting.refusal === undefined && JSON.stringify(waiting.data) === JSON.stringify(data);
  }

  private async getNext(item: string, siteId: string): Promise<CoreOutboxEntry<Data> | undefined> {
    const next = (await this.outbox.list(item, siteId)).find(({ refusal }) => refusal === undefined);
    if (next && !CoreApp.instance.isOnline()) {
      throw translatedError('core.settings.cannotsyncoffline');
    }
    return next;
  }

  /** When only the answer gets lost, the site can tell at once that it has it: the next run may be far off. */
  private async sendOrFind(entry: CoreOutboxEntry<Data>, siteId: string, place?: Place): Promise<string | void> {
    const started = Date.now();
    try {
      return await this.send(entry, siteId, place);
    } catch (error) {
      // A slow site may have made an earlier try meanwhile, and refuse this one as a second. Nobody waits twice for it.
      const canAsk = (entry.maybeSent || !isRefusal(error)) && Date.now() - started < PATIENCE;
      if (!canAsk || !(await ignoreErrors(this.hasArrived({ ...entry, maybeSent: true }, siteId)))) {
        throw error;
      }
    }
  }

  /** Gives whether the site knows of it now; not when the user has taken it back, or written it anew. */
  private async sendNew(entry: CoreOutboxEntry<Data>, siteId: string, result: CoreSyncResult): Promise<boolean> {
    const place = await this.readPlace(entry, siteId);
    const mark = place && (await this.markOf(entry, siteId));
    if (place && !place.isUntouched) {
      if (!place.mark && !mark) {
        // Somebody else has deleted it too.
        return true;
      }
      if (!entry.earlier.some((own) => own.mark === place.mark)) {
        throw new CoreUnsendableError(this.getConflict(entry, place));
      }
    }
    const known = entry.maybeSent ? entry.known : await this.findSame(entry, { siteId });
    const marked = { ...entry, known, mark };
    if (!(await this.outbox.markSending(marked, siteId))) {
      return false;
    }
    const dropped = await this.sendOrFind(marked, siteId, place);
    if (dropped) {
      result.warnings.push(dropped);
    }
    return true;
  }

  /**
   * Until the device has read what stands there now, it keeps the change: the next form would begin with the version
   * before, and its author be taken for somebody else.
   */
  private async readOwn(entry: CoreOutboxEntry<Data>, siteId: string): Promise<void> {
    try {
      await timeoutPromise(this.readPlace(entry, siteId), PATIENCE);
    } catch (error) {
      if (!isRefusal(error)) {
        await this.outbox.markArrived(entry, siteId);
        (await CoreSites.instance.getSite(siteId)).noteChange();
        throw error;
      }
    }
  }

  private async sendEntry(entry: CoreOutboxEntry<Data>, siteId: string, result: CoreSyncResult): Promise<void> {
    try {
      if (entry.hasArrived || (entry.maybeSent && (await this.hasArrived(entry, siteId)))) {
        // The app may have ended before it could know.
        (await CoreSites.instance.getSite(siteId)).noteChange();
      } else if (!(await this.sendNew(entry, siteId, result))) {
        return;
      }
    } catch (error) {
      if (!isRefusal(error)) {
        throw error;
      }
      const reason = getReasonOfRefusal(error);
      await this.outbox.markRefused(entry, reason, siteId);
      result.warnings.push(await this.getWarning(entry, reason, siteId));
      return;
    }
    await this.readOwn(entry, siteId);
    await ignoreErrors(this.delivered(entry, siteId));
    await this.outbox.remove(entry, siteId);
    result.updated = true;
  }
}

function isRefusal(error: unknown): boolean {
  return isWebServiceError(error) || error instanceof CoreUnsendableError;
}

/** Why the site doesn't take something, for the user. */
export function getReasonOfRefusal(error: unknown): string {
  const message = isGone(error) ? translate('core.goneonsite') : CoreTextUtils.instance.getErrorMessageFromError(error);
  return message || translate('core.errorunexpected');
}

function translate(key: string): string {
  return Translate.instance.instant(key);
}
