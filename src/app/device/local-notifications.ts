import type { Observable } from 'rxjs';

/** A notification as the device keeps it. */
export interface DeviceNotification {
  /** At most 2147483647. */
  id?: number;
  title?: string;
  text?: string;
  trigger?: { at?: Date | number };
  /** Comes back as it was given, or as JSON text. */
  data?: unknown;
  icon?: string;
  smallIcon?: string;
  color?: string;
  led?: unknown;
  /** `null` is silence; absent is the system's own sound. */
  sound?: string | null;
  /** Show it also while the app is in front. */
  foreground?: boolean;
  [other: string]: unknown;
}

export type DeviceNotificationEvent = 'trigger' | 'click' | 'clear' | 'cancel' | 'schedule' | 'update';

/** Notifications that the device itself shows, at their time. */
export abstract class DeviceLocalNotifications {
  abstract isAvailable(): boolean;

  /** Completes when the device has taken the notification. */
  abstract schedule(notification: DeviceNotification): Promise<void>;

  abstract cancel(ids: number | number[]): Promise<void>;

  /** Whether the notification with this id has been shown. */
  abstract isTriggered(id: number): Promise<boolean>;

  abstract getAllScheduled(): Promise<DeviceNotification[]>;

  abstract on(event: DeviceNotificationEvent): Observable<DeviceNotification>;
}
