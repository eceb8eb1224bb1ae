/*
 * Passes what happens to a notification on to the component named in its data. Subjects stand in a
 * map of maps, by event and then by component: `register` makes them on first use, and `notify`
 * looks them up the same way, so an event without an observer goes nowhere. Data has to go through
 * `parseNotificationData` first, since `notify` reads `component` as a property.
 */
import { Subject } from 'rxjs';
import type { DeviceNotificationEvent } from '@/device/local-notifications';
import { CoreEventObserver } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { UIZone } from '@/singletons/platform';
import { parseJSON } from '../utils/text/json';

/** What a notification carries for the feature that set it. */
export interface CoreNotificationData {
  component?: string;
  siteId?: string;
  [other: string]: unknown;
}

/** The device may hand it back as JSON text. */
export function parseNotificationData(data: unknown): CoreNotificationData {
  const record = typeof data === 'string' ? parseJSON<unknown>(data, {}) : data;
  // `null` is an object to `typeof` too, so it is ruled out by name. Callers can then read or
  // spread the result without a check.
  return typeof record === 'object' && record !== null ? (record as CoreNotificationData) : {};
}

/** Tells each component what happens to its notifications. */
export class CoreNotificationObservers {
  protected readonly logger = CoreLogger.getInstance('CoreLocalNotificationsProvider');
  /** By event and component. */
  protected readonly observables = new Map<string, Map<string, Subject<CoreNotificationData>>>();

  register(
    eventName: DeviceNotificationEvent,
    component: string,
    callback: (data: CoreNotificationData) => void,
  ): CoreEventObserver {
    this.logger.debug(`Register observer '${component}' for event '${eventName}'.`);
    const ofEvent = this.observables.get(eventName) ?? new Map<string, Subject<CoreNotificationData>>();
    this.observables.set(eventName, ofEvent);
    // Observers of the same event and component share one subject, so a second one doesn't
    // displace the first.
    const observable = ofEvent.get(component) ?? new Subject<CoreNotificationData>();
    ofEvent.set(component, observable);

    const subscription = observable.subscribe(callback);
    return { off: () => subscription.unsubscribe() };
  }

  notify(eventName: DeviceNotificationEvent, data: CoreNotificationData): void {
    UIZone.instance.run(() => {
      if (data.component) {
        this.observables.get(eventName)?.get(data.component)?.next(data);
      }
    });
  }
}
