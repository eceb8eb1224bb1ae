import { Injectable } from '@angular/core';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreOutbox, CoreOutboxChange, CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreSites, CoreSync, CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonCalendarEvent } from './calendar-records';
import { AddonCalendarForm, contextOf, durationOf } from './calendar-ws';
import type { AddonCalendarContent } from './event-content';
import { addWeeks, byTime, takesPlace } from './event-time';
import { TYPE_ICONS } from './event-types';

/** An event that the user has made or changed. */
export interface AddonCalendarSaved {
  readonly kind: 'save';
  /** Negative for a new one. */
  readonly eventId: number;
  readonly form: AddonCalendarForm;
  /** The names of its place, for showing it. HTML. */
  readonly course?: string;
  readonly group?: string;
  readonly category?: string;
  /** What the site had when the user changed it. */
  readonly basedOn?: AddonCalendarContent;
}

/** An event that the user has deleted. */
export interface AddonCalendarDeleted {
  readonly kind: 'delete';
  readonly eventId: number;
  readonly name: string;
  /** Its series, when all of it goes. */
  readonly repeatId?: number;
  readonly basedOn: AddonCalendarContent;
  /** What the user had made of it before, if the site gets that too. */
  readonly own?: AddonCalendarContent;
}

export type AddonCalendarChange = AddonCalendarSaved | AddonCalendarDeleted;

type Entry<Change extends AddonCalendarChange = AddonCalendarChange> = CoreOutboxEntry<Change>;

export const CALENDAR_OUTBOX = new CoreOutbox<AddonCalendarChange>('AddonCalendar');
/** The key of what the user has made of an event. */
export const SAVE_KEY = 'save';

/** What waits on the device, in the form in which lists need it. */
export class AddonCalendarUnsent {
  /** New and changed events. */
  readonly events: readonly AddonCalendarEvent[];
  private readonly deletions: readonly Entry<AddonCalendarDeleted>[];

  constructor(entries: readonly Entry[]) {
    this.deletions = entries.filter((entry): entry is Entry<AddonCalendarDeleted> => entry.data.kind === 'delete');
    this.events = entries
      .filter((entry): entry is Entry<AddonCalendarSaved> => entry.data.kind === 'save')
      .map(({ data, refusal }) => this.withDeletion({ ...showForm(data), refusal }));
  }

  get isEmpty(): boolean {
    return !this.events.length && !this.deletions.length;
  }

  getDeletion({ id, repeatid }: Pick<AddonCalendarEvent, 'id' | 'repeatid'>): Entry<AddonCalendarDeleted> | undefined {
    return this.deletions.find(({ data }) => data.eventId === id || (!!repeatid && data.repeatId === repeatid));
  }

  /** What the site has between two moments, with what the user has done since. */
  addTo(online: readonly AddonCalendarEvent[], from: number, to: number): AddonCalendarEvent[] {
    if (this.isEmpty) {
      return [...online];
    }
    const changed = new Set(this.events.map(({ id }) => id));
    const events = online.filter(({ id }) => !changed.has(id)).map((event) => this.withDeletion(event));
    const here = this.events.flatMap(datesOf).filter((event) => takesPlace(event, from, to));
    return here.length ? [...events, ...here].sort(byTime) : events;
  }

  withDeletion(event: AddonCalendarEvent): AddonCalendarEvent {
    const deletion = this.getDeletion(event);
    return deletion ? { ...event, deleted: true, refusal: deletion.refusal ?? event.refusal } : event;
  }
}

export interface AddonCalendarCompleteEvents {
  events: AddonCalendarEvent[];
  /** Why only those are there that the site doesn't have yet. */
  failure?: unknown;
}

/** What the user did in the calendar and the site lacks. Sites are the current one by default. */
@Injectable({ providedIn: 'root' })
export class AddonCalendarOfflineProvider {
  async getUnsent(siteId?: string): Promise<AddonCalendarUnsent> {
    return new AddonCalendarUnsent(await CALENDAR_OUTBOX.list(undefined, siteId));
  }

  /**
   * The events between two moments: those of the site, with what the user has done since. Where the site can't be asked
   * for the first time, who has just made an event must find it all the same: `failure` says why there are no others.
   */
  async complete(
    read: () => Promise<AddonCalendarEvent[]>,
    from: number,
    to: number,
    { readingStrategy }: CoreReadOptions = {},
  ): Promise<AddonCalendarCompleteEvents> {
    const unsent = await this.getUnsent();
    const mine = unsent.addTo([], from, to);
    try {
      return { events: unsent.addTo(await read(), from, to) };
    } catch (error) {
      if (!mine.length || readingStrategy !== undefined) {
        throw error;
      }
      return { events: mine, failure: error };
    }
  }

  hasOfflineData(siteId?: string): Promise<boolean> {
    return CALENDAR_OUTBOX.has(undefined, siteId);
  }

  async getSaved(eventId: number, siteId?: string): Promise<Entry<AddonCalendarSaved> | undefined> {
    const entry = await CALENDAR_OUTBOX.get(eventId, SAVE_KEY, siteId);
    return entry?.data.kind === 'save' ? (entry as Entry<AddonCalendarSaved>) : undefined;
  }

  /** Takes back what waits for an event: the way it was changed, or that it is to be deleted. */
  async discard(eventId: number, kind: AddonCalendarChange['kind'], siteId?: string): Promise<void> {
    // One that is being sent can't be held back.
    await CoreSync.instance.waitForSync(CALENDAR_OUTBOX.name, eventId, siteId);
    const entry = await CALENDAR_OUTBOX.get(eventId, kind, siteId);
    if (entry) {
      await CALENDAR_OUTBOX.remove(entry, siteId);
    }
  }

  /** The event is gone, so nobody needs what was changed in it. */
  async dropSaved(eventId: number, siteId: string): Promise<void> {
    const entry = await this.getSaved(eventId, siteId);
    if (entry) {
      await CALENDAR_OUTBOX.remove(entry, siteId);
    }
  }

  /** An id that no other new event has. */
  async getNewId(siteId?: string): Promise<number> {
    const taken = (await this.getUnsent(siteId)).events.map(({ id }) => id);
    return Math.min(-Date.now(), ...taken.map((id) => id - 1));
  }
}

export class AddonCalendarOffline extends makeSingleton(AddonCalendarOfflineProvider) {}

/** Each event is synchronised by itself: one that is being edited doesn't hold up the others. */
export function toChange(data: AddonCalendarChange): CoreOutboxChange<AddonCalendarChange> {
  const { escapeHTML } = CoreTextUtils.instance;
  const written =
    data.kind === 'save' ? [escapeHTML(data.form.name), data.form.description, escapeHTML(data.form.location)] : [];
  const courseId = data.kind === 'save' ? (data.form.courseid ?? data.form.groupcourseid) : undefined;
  return { item: data.eventId, key: data.kind, data, about: { courseId, written: written.filter(Boolean) } };
}

/** What the site says when a version has arrived that was sent without an answer. */
export function marksSent({ mark, earlier }: Entry): (string | undefined)[] {
  return [...earlier, { mark }].map((version) => version.mark);
}

/** An event as its form says. */
export function showForm({
  eventId,
  form,
  course,
  group,
  category,
}: Omit<AddonCalendarSaved, 'kind'>): AddonCalendarEvent {
  const { eventtype: type, categoryid } = form;
  const courseId = type === 'course' ? form.courseid : type === 'group' ? form.groupcourseid : undefined;
  const userId = CoreSites.instance.getCurrentSiteUserId();
  return {
    id: eventId,
    name: CoreTextUtils.instance.escapeHTML(form.name),
    description: form.description,
    location: CoreTextUtils.instance.escapeHTML(form.location),
    eventtype: type,
    formattedType: type,
    eventIcon: TYPE_ICONS[type],
    timestart: form.timestart,
    timeduration: durationOf(form),
    ...contextOf(type, { courseId, categoryId: categoryid, userId }),
    course: courseId ? { id: courseId, fullname: course } : undefined,
    category: type === 'category' && categoryid ? { id: categoryid, nestedname: category } : undefined,
    categoryid: type === 'category' ? categoryid : undefined,
    groupid: type === 'group' ? form.groupid : undefined,
    groupname: type === 'group' ? group : undefined,
    repeatid: form.repeatid,
    repeats: form.repeats,
    canedit: true,
    candelete: true,
    offline: true,
  };
}

/** One that only the device has can take place for several weeks. */
export function datesOf(event: AddonCalendarEvent): AddonCalendarEvent[] {
  const { repeats = 1, timestart } = event;
  return Array.from({ length: repeats }, (_, week) => ({ ...event, timestart: addWeeks(timestart, week) }));
}
