/** What the device says about itself; everything is missing outside the native app. */
export abstract class DeviceInformation {
  /** Version of the native container that the app runs in. */
  abstract readonly containerVersion?: string;
  /** Name of the platform, for instance "Android". */
  abstract readonly platform?: string;
  /** Version of the operating system, for instance "7.1.2". */
  abstract readonly version?: string;
  abstract readonly model?: string;
  abstract readonly uuid?: string;
}
