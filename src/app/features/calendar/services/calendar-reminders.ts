import { Injectable } from '@angular/core';
import type { SQLiteDBBatchStatement } from '@/classes/sqlitedb';
import { insertSql } from '@/classes/sqlitedb/sql';
import { plainName } from '@/pipes/plain-name';
import { CoreLocalNotifications } from '@/services/local-notifications';
import { KeyedLock, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites, CoreTimeUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonCalendarOffline, datesOf } from './calendar-offline';
import type { AddonCalendarEvent, AddonCalendarReminder } from './calendar-records';
import { REMINDERS_TABLE } from './reminders-table';

/** What a notification carries, for when it is tapped. */
export interface AddonCalendarReminderData {
  eventId: number;
}

interface Row {
  id: number;
  eventid: number;
  time: number;
  off: number;
  name: string;
  timestart: number;
  repeatid: number | null;
  planned: number;
  outdated: number;
}

export const USUAL = -1;
const COMPONENT = 'AddonCalendar';
const DEFAULT_TIME_SETTING = 'AddonCalendarDefaultNotificationTime';
/** Whose name the notifications say; empty while the device has only one account. */
const OWNER_SETTING = 'AddonCalendarRemindersOwner';
/** In minutes, until the user chooses another one. */
const DEFAULT_TIME = 60;
/** Devices keep only so many notifications. The next ones follow when the first have been shown. */
const PLANNED_AT_ONCE = 50;
/** In seconds: for as long the page of an event that is over still shows when it reminded. */
const KEPT = 30 * 86400;

/**
 * The reminders of events. The table says what the user wants; `plan` hands the device those that come next, and takes
 * back what no longer holds.
 */
@Injectable({ providedIn: 'root' })
export class AddonCalendarRemindersProvider {
  private readonly lock = new KeyedLock();
  /** Devices take their time. Who only wants to know the reminders of an event doesn't wait for that. */
  private readonly planLock = new KeyedLock();

  /** In minutes before the event; 0 for none. */
  async getDefaultTime(siteId?: string): Promise<number> {
    const site = await CoreSites.instance.getSite(siteId);
    return Number(await site.getLocalSiteConfig(DEFAULT_TIME_SETTING, DEFAULT_TIME));
  }

  async setDefaultTime(minutes: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.setLocalSiteConfig(DEFAULT_TIME_SETTING, minutes);
    await this.plan(site.getId());
  }

  async getReminders(
    eventId: number,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<AddonCalendarReminder[]> {
    // The event may just have been read.
    const rows = await this.lock.run(siteId, () => this.getRows(siteId));
    return rows
      .filter(({ eventid, off }) => eventid === eventId && !off)
      .map(({ id, time }) => ({ id, time }))
      .sort((a, b) => a.time - b.time);
  }

  /** When an event begins that is known here, in seconds. */
  async getStart(eventId: number, siteId: string): Promise<number | undefined> {
    return (await this.getRows(siteId)).find(({ eventid }) => eventid === eventId)?.timestart;
  }

  /** Fails when the device doesn't let the app remind. */
  async add(event: AddonCalendarEvent, time: number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.executeBatch([newRow(event, time)]);
    const failures = await this.plan(siteId);
    const added = (await this.getRows(siteId)).findLast((row) => row.eventid === event.id && row.time === time);
    if (added && failures.has(added.id)) {
      await db.deleteRecords(REMINDERS_TABLE, { id: added.id });
      throw failures.get(added.id);
    }
  }

  async cancel(id: number, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.updateRecords(REMINDERS_TABLE, { off: 1 }, { id });
    await this.plan(siteId);
  }

  /**
   * Lets the reminders follow the events as they are now.
   *
   * @param range In seconds, when these are all events between two moments.
   * @return Events that were there once, and are missing: gone, or at another time now.
   */
  async follow(
    events: readonly AddonCalendarEvent[],
    range?: readonly [from: number, to: number],
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<number[]> {
    if (!CoreLocalNotifications.instance.isAvailable()) {
      return [];
    }
    return this.lock.run(siteId, async () => {
      const now = Date.now() / 1000;
      const rows = Map.groupBy(await this.getRows(siteId), ({ eventid }) => eventid);
      // The user has moved them here, and the site doesn't know yet.
      const changedHere = new Set((await AddonCalendarOffline.instance.getUnsent(siteId)).events.map(({ id }) => id));
      const statements: SQLiteDBBatchStatement[] = [];
      for (const event of events) {
        if (changedHere.has(event.id) && !event.offline) {
          continue;
        }
        const known = rows.get(event.id);
        if (!known) {
          const coming = datesOf(event).filter(({ timestart }) => timestart > now);
          statements.push(...coming.map((date) => newRow(date, USUAL)));
        }
        const [{ name, timestart } = { name: '', timestart: 0 }] = known ?? [];
        if (known && (name !== plainName(event.name) || timestart !== event.timestart)) {
          statements.push([
            `UPDATE ${REMINDERS_TABLE} SET name = ?, timestart = ?, outdated = 1,
             time = CASE WHEN time = ${USUAL} THEN time ELSE time + ? END WHERE eventid = ?`,
            [plainName(event.name), event.timestart, event.timestart - timestart, event.id],
          ]);
        }
      }
      if (statements.length) {
        const db = await CoreSites.instance.getSiteDb(siteId);
        await db.executeBatch(statements);
        void ignoreErrors(this.plan(siteId));
      }
      const found = new Set(events.map(({ id }) => id));
      const [from, to] = range ?? [0, 0];
      return [...rows].flatMap(([id, [{ timestart }]]) =>
        id > 0 && !found.has(id) && timestart > Math.max(now, from) && timestart < to ? [id] : [],
      );
    });
  }

  /** The same for one that the user has just saved, and that the site doesn't have yet. */
  async followUnsent(event: AddonCalendarEvent, siteId: string): Promise<void> {
    if (event.id < 0) {
      // It may take place on fewer days now, or on more.
      await this.forget(event.id, undefined, siteId);
    }
    await this.follow([event], undefined, siteId);
  }

  /** The event is gone, or has another id now; with a series all of its events. */
  forget(eventId: number, repeatId = 0, siteId = CoreSites.instance.getCurrentSiteId()): Promise<void> {
    return this.planLock.run(siteId, () => this.lock.run(siteId, () => this.remove(eventId, repeatId, siteId)));
  }

  /** Brings the device up to date. Gives what it refused, by the ids of the reminders. */
  plan(siteId: string): Promise<Map<number, unknown>> {
    return this.planLock.run(siteId, () => this.planNow(siteId));
  }

  /** Whether the account has used its calendar here. */
  async isUsed(siteId: string): Promise<boolean> {
    return (await this.getRows(siteId)).length > 0;
  }

  private async remove(eventId: number, repeatId: number, siteId: string): Promise<void> {
    const gone = (await this.getRows(siteId)).filter(
      ({ eventid, repeatid }) => eventid === eventId || (!!repeatId && repeatid === repeatId),
    );
    await Promise.all(gone.map((row) => this.takeBack(row, siteId)));
    const db = await CoreSites.instance.getSiteDb(siteId);
    await db.deleteRecordsList(
      REMINDERS_TABLE,
      'id',
      gone.map(({ id }) => id),
    );
  }

  private async planNow(siteId: string): Promise<Map<number, unknown>> {
    const failures = new Map<number, unknown>();
    if (!CoreLocalNotifications.instance.isAvailable()) {
      return failures;
    }
    const db = await CoreSites.instance.getSiteDb(siteId);
    const [rows, minutes, unsent] = await Promise.all([
      this.getRows(siteId),
      this.getDefaultTime(siteId),
      AddonCalendarOffline.instance.getUnsent(siteId),
    ]);
    const site = await CoreSites.instance.getSite(siteId);
    const hasOthers = (await CoreSites.instance.getSitesIds()).length > 1;
    const owner = hasOthers ? (site.getInfo()?.fullname ?? '') : '';
    const hasOtherOwner = owner !== (await site.getLocalSiteConfig(OWNER_SETTING, ''));
    const now = Math.floor(Date.now() / 1000);
    const isWanted = ({ off, eventid, repeatid }: Row): boolean =>
      !off && !unsent.getDeletion({ id: eventid, repeatid: repeatid ?? undefined });
    // A time that has passed would remind at once: reading a month would bring a flood.
    const next = new Map(
      rows
        .filter(isWanted)
        .map((row) => [row.id, timeOf(row, minutes)] as const)
        .filter(([, time]) => time > now)
        .sort(([, a], [, b]) => a - b)
        .slice(0, PLANNED_AT_ONCE),
    );
    for (const row of rows) {
      const time = next.get(row.id) ?? 0;
      if (time ? time === row.planned && !row.outdated && !hasOtherOwner : row.planned <= now) {
        continue;
      }
      try {
        await (time ? this.handOver(row, time, owner, siteId) : this.takeBack(row, siteId));
        // The event may have moved since: then the next plan, which waits already, does this one again.
        await db.execute(
          `UPDATE ${REMINDERS_TABLE} SET planned = ?, outdated = CASE WHEN name = ? AND timestart = ? AND time = ?
           THEN 0 ELSE 1 END WHERE id = ?`,
          [time, row.name, row.timestart, row.time, row.id],
        );
      } catch (error) {
        failures.set(row.id, error);
      }
    }
    if (hasOtherOwner && !failures.size) {
      await site.setLocalSiteConfig(OWNER_SETTING, owner);
    }
    await db.deleteRecordsSelect(REMINDERS_TABLE, 'timestart < ? AND time < ?', [now - KEPT, now]);
    return failures;
  }

  private handOver({ id, eventid, name, timestart }: Row, time: number, owner: string, siteId: string): Promise<void> {
    const data: AddonCalendarReminderData = { eventId: eventid };
    const date = CoreTimeUtils.instance.userDate(timestart * 1000);
    return CoreLocalNotifications.instance.schedule(
      {
        id,
        title: name,
        text: [date, owner].filter(Boolean).join(' · '),
        trigger: { at: new Date(time * 1000) },
        data,
      },
      COMPONENT,
      siteId,
    );
  }

  private async takeBack({ id, planned }: Row, siteId: string): Promise<void> {
    if (planned) {
      await ignoreErrors(CoreLocalNotifications.instance.cancel(id, COMPONENT, siteId));
    }
  }

  private async getRows(siteId: string): Promise<Row[]> {
    return (await CoreSites.instance.getSiteDb(siteId)).getRecords<Row>(REMINDERS_TABLE, undefined, 'id');
  }
}

export class AddonCalendarReminders extends makeSingleton(AddonCalendarRemindersProvider) {}

/** When it reminds, in seconds; 0: not at all. */
export function timeOf({ time, timestart }: Pick<Row, 'time' | 'timestart'>, defaultMinutes: number): number {
  return time !== USUAL ? time : defaultMinutes && timestart - defaultMinutes * 60;
}

function newRow({ id, name, timestart, repeatid }: AddonCalendarEvent, time: number): SQLiteDBBatchStatement {
  const row = { eventid: id, time, name: plainName(name), timestart, repeatid: repeatid ?? null };
  const { sql, params } = insertSql(REMINDERS_TABLE, row);
  return [sql, params];
}
