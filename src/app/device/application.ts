/** The running app itself, as the device sees it. */
export abstract class DeviceApplication {
  /** Closes it, where the platform lets an app do that. */
  abstract exit(): void;
}
