/** What the settings ask of push notifications. The feature that has them registers itself. */
export interface CorePushSettings {
  /** The number under which the device is registered for push notifications; empty when it isn't. */
  getPushId(): string;
  enableAnalytics(enable: boolean): Promise<void>;
}

export class CorePushSettingsRegistry {
  static current?: CorePushSettings;
}
