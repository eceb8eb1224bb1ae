import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import type { CoreSyncResult } from '@/services/sync/feature-sync';
import type { CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreOutboxPlace, CoreOutboxSync } from '@/services/sync/outbox-sync';
import type { CoreSavedForm } from '@/services/sync/page-block';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isGone } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { AddonCalendar } from './calendar';
import {
  AddonCalendarChange,
  AddonCalendarDeleted,
  AddonCalendarOffline,
  AddonCalendarSaved,
  CALENDAR_OUTBOX,
  SAVE_KEY,
  showForm,
  toChange,
} from './calendar-offline';
import type { AddonCalendarEvent } from './calendar-records';
import { AddonCalendarReminders } from './calendar-reminders';
import type { AddonCalendarForm } from './calendar-ws';
import { contentOfEvent, contentOfForm, inWords, isEqual } from './event-content';

/** What a synchronisation has done. */
export interface AddonCalendarSyncResult extends CoreSyncResult {
  /** New and changed events, as the site has them. */
  events: AddonCalendarEvent[];
  /** The ids of events that were deleted. */
  deleted: number[];
}

type Entry = CoreOutboxEntry<AddonCalendarChange>;
type Sent = Pick<AddonCalendarSyncResult, 'events' | 'deleted'>;

/** Sends what the user did in the calendar, each change once, and never over what somebody else has changed since. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarSyncProvider extends CoreOutboxSync<AddonCalendarChange> {
  /** Something was sent. Carries an `AddonCalendarSyncResult`. */
  static readonly AUTO_SYNCED = 'addon_calendar_auto_synced';

  /** What the last run of each event has sent. */
  private readonly sent = new Map<string, Sent>();

  constructor() {
    super(CALENDAR_OUTBOX, CALENDAR_OUTBOX.name, AddonCalendarSyncProvider.AUTO_SYNCED);
  }

  /** Sends all that waits. Fails when nothing could be sent. */
  async syncEvents(siteId = CoreSites.instance.getCurrentSiteId()): Promise<AddonCalendarSyncResult> {
    const all: AddonCalendarSyncResult = { updated: false, warnings: [], events: [], deleted: [] };
    const failures: unknown[] = [];
    for (const item of await this.outbox.getWaitingItems(siteId)) {
      try {
        const { updated, warnings, events, deleted } = (await this.run(item, siteId)) as AddonCalendarSyncResult;
        all.updated ||= updated;
        all.warnings.push(...warnings);
        all.events.push(...events);
        all.deleted.push(...deleted);
      } catch (error) {
        // One that is being edited doesn't hold up the others.
        failures.push(error);
      }
    }
    if (failures.length && !all.updated && !all.warnings.length) {
      throw failures[0];
    }
    await this.tellScreens(all, siteId);
    return all;
  }

  /** The same on the user's demand: also what the site has refused before. */
  async syncEventsNow(siteId?: string): Promise<AddonCalendarSyncResult> {
    await this.retryRefused(undefined, siteId);
    return this.syncEvents(siteId);
  }

  /**
   * Stores what the user has entered, and sends it at once where that is possible. Gives the event as it is now. Fails
   * with the site's reason when it refuses: the form still has all of it.
   *
   * @param saved The form in which it is edited; released as soon as the device has it.
   */
  async saveEvent(
    data: Omit<AddonCalendarSaved, 'kind'>,
    siteId: string,
    saved?: CoreSavedForm,
  ): Promise<{ event: AddonCalendarEvent; isSent: boolean }> {
    const { eventId } = data;
    const former = await AddonCalendarOffline.instance.getSaved(eventId, siteId);
    const change = toChange({ ...data, kind: 'save' });
    this.sent.delete(String(eventId));
    let isSent: boolean;
    if (former) {
      // It was on the device already, and stays there whatever the site says.
      await this.outbox.put(change, siteId);
      saved?.release();
      const waiting = await this.sendNow(change, siteId);
      if (waiting?.refusal !== undefined) {
        await saved?.resume();
        throw new CoreError(waiting.refusal);
      }
      isSent = !waiting;
    } else {
      isSent = await this.save(change, siteId, saved);
    }
    const [sent] = this.sent.get(String(eventId))?.events ?? [];
    const { events } = await AddonCalendarOffline.instance.getUnsent(siteId);
    const event = events.find(({ id }) => id === eventId) ?? sent ?? showForm(data);
    if (!isSent) {
      void ignoreErrors(AddonCalendarReminders.instance.followUnsent(event, siteId));
    }
    return { event, isSent };
  }

  /**
   * Gives whether it is gone on the site already; without a network it goes later.
   *
   * @param all Also the others of its series.
   * @param onSite What the site has of it, where the user has changed it here.
   */
  async deleteEvent(event: AddonCalendarEvent, all: boolean, siteId: string, onSite = event): Promise<boolean> {
    const saved = await AddonCalendarOffline.instance.getSaved(event.id, siteId);
    const data: AddonCalendarDeleted = {
      kind: 'delete',
      eventId: event.id,
      name: event.name,
      repeatId: all ? event.repeatid : undefined,
      basedOn: contentOfEvent(onSite),
      // That is sent first, or was sent already.
      own: saved && contentOfForm(saved.data.form),
    };
    const isSent = await this.save(toChange(data), siteId);
    if (!isSent) {
      void ignoreErrors(AddonCalendarReminders.instance.plan(siteId));
    }
    return isSent;
  }

  /** Gives up an event that only the device has. It may have arrived without an answer: then it goes there too. */
  async discardNewEvent(eventId: number, siteId: string): Promise<void> {
    const saved = await AddonCalendarOffline.instance.getSaved(eventId, siteId);
    if (saved && !(await this.takeBack(eventId, SAVE_KEY, siteId))) {
      const { name } = showForm(saved.data);
      const data = { kind: 'delete', eventId, name, basedOn: contentOfForm(saved.data.form) } as const;
      // In its place: the outbox remembers what was sent before.
      await this.outbox.put({ ...toChange(data), key: SAVE_KEY }, siteId);
      void ignoreErrors(this.syncByItself(String(eventId), siteId));
    }
    void ignoreErrors(AddonCalendarReminders.instance.forget(eventId, undefined, siteId));
  }

  protected getEventData(): object {
    return {};
  }

  protected override async synchronise(item: string, siteId: string): Promise<AddonCalendarSyncResult> {
    const sent: Sent = { events: [], deleted: [] };
    this.sent.set(item, sent);
    return { ...(await super.synchronise(item, siteId)), ...sent };
  }

  protected async send(entry: Entry, siteId: string): Promise<void> {
    const { data, item } = entry;
    // What a new one became there, when its author has written it anew or given it up since.
    const eventId = data.eventId > 0 ? data.eventId : ((await this.findEarlier(entry, siteId)) ?? 0);
    if (data.kind === 'save') {
      const event = await AddonCalendar.instance.submitEvent(data.form, eventId, siteId);
      this.sent.get(item)?.events.push(event);
    } else if (eventId) {
      const isSeries = data.eventId < 0 || !!data.repeatId;
      await AddonCalendar.instance.deleteEventOnline(eventId, isSeries, siteId);
    }
  }

  protected override async readPlace({ data }: Entry, siteId: string): Promise<CoreOutboxPlace | undefined> {
    if (data.eventId < 0) {
      return undefined;
    }
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId };
    try {
      if (data.kind === 'save') {
        const now = contentOfEvent(await AddonCalendar.instance.getEventToEdit(data.eventId, options));
        return { isUntouched: isEqual(now, data.basedOn), mark: inWords(now) };
      }
      const { basedOn, own } = data;
      const now = contentOfEvent(await AddonCalendar.instance.getEvent(data.eventId, options));
      // Some lists don't tell the place.
      const isUntouched = [basedOn, own].some(
        (known) => known && inWords({ ...now, location: known.location, place: known.place }) === inWords(known),
      );
      return { isUntouched, mark: inWords(now) };
    } catch (error) {
      if (isGone(error)) {
        return { isUntouched: false, mark: '' };
      }
      throw error;
    }
  }

  protected override async markOf({ data }: Entry): Promise<string> {
    return data.kind === 'save' ? inWords(contentOfForm(data.form)) : '';
  }

  protected override getConflict(_entry: Entry, { mark }: CoreOutboxPlace): string {
    return Translate.instance.instant(`addon.calendar.${mark ? 'eventchangedonsite' : 'eventdeletedonsite'}`);
  }

  protected override async findSame({ data }: Entry, { siteId = '' }: CoreReadOptions): Promise<number[]> {
    return data.kind === 'save' && data.eventId < 0 ? findOnSite(data.form, siteId) : [];
  }

  protected override async delivered({ data, item }: Entry, siteId: string): Promise<void> {
    const reminders = AddonCalendarReminders.instance;
    if (data.kind === 'delete') {
      this.sent.get(item)?.deleted.push(data.eventId);
      // Whoever deletes an event has no more use for what was changed in it.
      await AddonCalendarOffline.instance.dropSaved(data.eventId, siteId);
      await ignoreErrors(reminders.forget(data.eventId, data.repeatId, siteId));
      return;
    }
    if (data.eventId < 0) {
      await ignoreErrors(reminders.forget(data.eventId, undefined, siteId));
    }
    await ignoreErrors(reminders.follow(this.sent.get(item)?.events ?? [], undefined, siteId));
  }

  protected override async getWarning({ data }: Entry, reason: string): Promise<string> {
    const name = data.kind === 'delete' ? data.name : CoreTextUtils.instance.escapeHTML(data.form.name);
    return Translate.instance.instant('addon.calendar.eventrefused', { name, reason });
  }
}

export class AddonCalendarSync extends makeSingleton(AddonCalendarSyncProvider) {}

/** The events of the site that look like a new one. */
async function findOnSite(form: AddonCalendarForm, siteId: string): Promise<number[]> {
  const wanted = contentOfForm(form);
  const events = await AddonCalendar.instance.findEventsAt(form, siteId);
  // This list names neither place nor location.
  const found = events.filter((event) => {
    const { name, description, timeduration, eventtype } = contentOfEvent(event);
    return inWords({ ...wanted, name, description, timeduration, eventtype }) === inWords(wanted);
  });
  return found.map(({ id }) => id);
}
