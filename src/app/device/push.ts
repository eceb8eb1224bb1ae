import type { Observable } from 'rxjs';

export interface PushChannel {
  id: string;
  /** The name that the system shows. */
  description: string;
  importance: number;
}

/** A notification that came from outside. */
export interface DevicePushNotification {
  title?: string;
  message?: string;
  /** What its sender added. */
  data?: unknown;
  /** The user tapped it; otherwise it came while the app was in front. */
  tapped: boolean;
}

/** Push notifications. */
export abstract class DevicePush {
  /** Registers the device, and gives the id under which it can be reached: now, and whenever that changes. */
  abstract register(): Observable<string>;

  /** Also the tap that started the app. */
  abstract notifications(): Observable<DevicePushNotification>;

  /** The number on the app's icon; 0 takes it away. */
  abstract setBadge(count: number): Promise<void>;

  /** A group in which Android shows notifications. Doing it again with the same id renames it. */
  abstract createChannel(channel: PushChannel): Promise<void>;
}
