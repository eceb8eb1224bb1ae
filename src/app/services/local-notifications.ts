import { Injectable } from '@angular/core';
import { CoreQueueRunner } from '@/classes/queue-runner';
import type { CoreSite } from '@/classes/site';
import type { DeviceNotification, DeviceNotificationEvent } from '@/device/local-notifications';
import { CoreApp, CoreConfig } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEventObserver, CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { Device, LocalNotifications, Platform, Push, Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { APP_SCHEMA, TRIGGERED_TABLE_NAME, TriggeredRecord } from './local-notifications/database';
import { CoreNotificationIds } from './local-notifications/ids';
import {
  CoreNotificationData,
  CoreNotificationObservers,
  parseNotificationData,
} from './local-notifications/observers';
import { withAndroidDefaults } from './local-notifications/presentation';
import { ignoreErrors } from './utils/utils/promises';

export type { CoreNotificationData } from './local-notifications/observers';

const DEVICE_EVENTS: readonly DeviceNotificationEvent[] = ['trigger', 'click', 'clear', 'cancel', 'schedule', 'update'];

/**
 * Notifications that the device itself shows. A feature numbers its own, below ten million, within its component and the
 * site.
 */
@Injectable({ providedIn: 'root' })
export class CoreLocalNotificationsProvider {
  protected readonly logger = CoreLogger.getInstance('CoreLocalNotificationsProvider');
  // Many notifications are set again at once, for instance when the sound setting changes.
  protected readonly queueRunner = new CoreQueueRunner(10);
  /** The last thing asked for each id: a reminder cancelled right after it was set must not fire. */
  protected readonly lastOfId = new Map<number, Promise<unknown>>();

  protected readonly appDB = CoreApp.instance.getDB();
  // Should it fail, the reads and writes fail by themselves.
  protected readonly dbReady = ignoreErrors(CoreApp.instance.createTablesFromSchema(APP_SCHEMA));
  protected readonly ids = new CoreNotificationIds(this.appDB, this.dbReady);
  protected readonly observers = new CoreNotificationObservers();

  constructor() {
    void this.init();
  }

  protected async init(): Promise<void> {
    await Platform.instance.ready();

    for (const eventName of DEVICE_EVENTS) {
      LocalNotifications.instance.on(eventName).subscribe((notification) => {
        if (eventName === 'trigger') {
          void ignoreErrors(this.trigger(notification));
        }
        this.handleEvent(eventName, notification);
      });
    }

    void this.createDefaultChannel();
    Translate.instance.onLangChange.subscribe(() => void this.createDefaultChannel());

    CoreEvents.on<CoreSite | undefined>(CoreEvents.SITE_DELETED, (site) => {
      if (site?.id) {
        void ignoreErrors(this.cancelSiteNotifications(site.id));
      }
    });
  }

  /** Whether the device can show notifications. */
  isAvailable(): boolean {
    return LocalNotifications.instance.isAvailable();
  }

  /** Whether the app's own sound setting applies. From Android 8 on, and on iOS, the system has one. */
  canDisableSound(): boolean {
    const majorVersion = parseInt(Device.instance.version ?? '', 10);
    return this.isAvailable() && CoreApp.instance.isAndroid() && majorVersion < 8;
  }

  // Setting and cancelling

  /** Sets a notification, in place of the one with the same number. Completes when the device has taken it. */
  async schedule(
    notification: DeviceNotification,
    component: string,
    siteId: string,
    alreadyUnique = false,
  ): Promise<void> {
    const id = alreadyUnique
      ? notification.id
      : await this.getUniqueNotificationId(notification.id || 0, component, siteId);
    const data = { ...parseNotificationData(notification.data), component, siteId };
    const complete = { ...notification, id, data };

    await this.reschedule(CoreApp.instance.isAndroid() ? withAndroidDefaults(complete) : complete);
  }

  /** Takes back what `schedule` set under this number. */
  async cancel(id: number, component: string, siteId: string): Promise<void> {
    const uniqueId = await this.getUniqueNotificationId(id, component, siteId);
    await this.inOrder(uniqueId, `cancel-${uniqueId}`, () => LocalNotifications.instance.cancel(uniqueId));
  }

  async cancelSiteNotifications(siteId: string): Promise<void> {
    if (!this.isAvailable()) {
      return;
    }
    if (!siteId) {
      throw new Error('No site ID supplied.');
    }

    // What is being set right now is among them.
    await Promise.allSettled(this.lastOfId.values());
    const ids = (await this.getAllScheduled())
      .filter(({ data }) => parseNotificationData(data).siteId === siteId)
      .flatMap(({ id }) => id || []);
    await this.queueRunner.run(`cancelSiteNotifications-${siteId}`, () => LocalNotifications.instance.cancel(ids), {
      allowRepeated: true,
    });
  }

  /** Sets all scheduled notifications again, with the sound setting of now. */
  async rescheduleAll(): Promise<void> {
    const notifications = await this.getAllScheduled();
    await Promise.all(
      notifications.map((notification) =>
        this.reschedule({ ...notification, data: parseNotificationData(notification.data) }),
      ),
    );
  }

  getAllScheduled(): Promise<DeviceNotification[]> {
    return this.queueRunner.run('allScheduled', () => LocalNotifications.instance.getAllScheduled());
  }

  protected reschedule(notification: DeviceNotification): Promise<void> {
    const id = notification.id ?? 0;
    return this.inOrder(id, `schedule-${id}`, () => this.scheduleNotification(notification));
  }

  protected async scheduleNotification(notification: DeviceNotification): Promise<void> {
    const id = notification.id ?? 0;
    const wasTriggered = await this.isTriggered(notification, false);

    await ignoreErrors(LocalNotifications.instance.cancel(id));
    if (wasTriggered) {
      // Already shown for this time: nobody wants to be reminded twice.
      return;
    }

    const { sound: _sound, ...complete } = notification;
    if (!(await this.isSoundOn())) {
      // Present without a value is silence; absent is the system's own sound.
      Object.assign(complete, { sound: null });
    }
    // It may have been shown before, for another time.
    await ignoreErrors(this.removeTriggered(id));
    await LocalNotifications.instance.schedule({ ...complete, foreground: true });
  }

  private async isSoundOn(): Promise<boolean> {
    return (
      !this.canDisableSound() || !!(await CoreConfig.instance.get(CoreConstants.SETTINGS_NOTIFICATION_SOUND, true))
    );
  }

  /** Calls for the same notification reach the device one after the other. */
  private async inOrder(id: number, queueId: string, call: () => Promise<void>): Promise<void> {
    const earlier = this.lastOfId.get(id) ?? Promise.resolve();
    const result = earlier.then(() => this.queueRunner.run(queueId, call, { allowRepeated: true }));
    const settled = ignoreErrors(result);
    this.lastOfId.set(id, settled);
    void settled.then(() => {
      if (this.lastOfId.get(id) === settled) {
        this.lastOfId.delete(id);
      }
    });
    await result;
  }

  // What has been shown

  /** Whether it has been shown for the time that it is set for now. */
  async isTriggered(notification: DeviceNotification, useQueue = true): Promise<boolean> {
    await this.dbReady;
    const id = notification.id ?? 0;
    const shown = await ignoreErrors(this.appDB.getRecord<TriggeredRecord>(TRIGGERED_TABLE_NAME, { id }));
    if (shown) {
      return shown.at === triggerTime(notification);
    }

    const ask = (): Promise<boolean> => LocalNotifications.instance.isTriggered(id);
    return useQueue ? this.queueRunner.run(`isTriggered-${id}`, ask, { allowRepeated: true }) : ask();
  }

  /** Remembers that a notification has been shown. */
  async trigger(notification: DeviceNotification): Promise<void> {
    await this.dbReady;
    const record: TriggeredRecord = { id: notification.id ?? 0, at: triggerTime(notification) || Date.now() };
    await this.appDB.insertRecord(TRIGGERED_TABLE_NAME, record);
  }

  async removeTriggered(id: number): Promise<void> {
    await this.dbReady;
    await this.appDB.deleteRecords(TRIGGERED_TABLE_NAME, { id });
  }

  // Ids

  /** The number under which the device knows a feature's notification. */
  getUniqueNotificationId(notificationId: number, component: string, siteId: string): Promise<number> {
    return this.ids.getUniqueNotificationId(notificationId, component, siteId);
  }

  /** Moves a component's notifications to its new name. */
  updateComponentName(oldName: string, newName: string): Promise<void> {
    return this.ids.updateComponentName(oldName, newName);
  }

  // What the user does with them

  /** Tells a component of an event of its notifications, until `off` is called. */
  registerObserver(
    eventName: DeviceNotificationEvent,
    component: string,
    callback: (data: CoreNotificationData) => void,
  ): CoreEventObserver {
    return this.observers.register(eventName, component, callback);
  }

  registerClick(component: string, callback: (data: CoreNotificationData) => void): CoreEventObserver {
    return this.registerObserver('click', component, callback);
  }

  notifyEvent(eventName: DeviceNotificationEvent, data: CoreNotificationData): void {
    this.observers.notify(eventName, data);
  }

  notifyClick(data: CoreNotificationData): void {
    this.notifyEvent('click', data);
  }

  protected handleEvent(eventName: DeviceNotificationEvent, notification: DeviceNotification): void {
    if (notification.data) {
      this.logger.debug(`Notification event: ${eventName}. Data:`, notification.data);
      this.notifyEvent(eventName, parseNotificationData(notification.data));
    }
  }

  /** Android lists the app's notifications under the name of this channel. Doing it again renames it. */
  async createDefaultChannel(): Promise<void> {
    if (!CoreApp.instance.isAndroid()) {
      return;
    }
    try {
      await Push.instance.createChannel({
        id: 'default-channel-id',
        description: Translate.instance.instant('addon.calendar.calendarreminders'),
        importance: 4,
      });
    } catch (error) {
      this.logger.error('Error changing channel name', error);
    }
  }
}

export class CoreLocalNotifications extends makeSingleton(CoreLocalNotificationsProvider) {}

/** In ms; 0 when it has none. */
function triggerTime({ trigger }: DeviceNotification): number {
  return Number(trigger?.at ?? 0);
}
