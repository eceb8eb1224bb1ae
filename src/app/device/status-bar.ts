/** The system's bar above the app. */
export abstract class DeviceStatusBar {
  abstract overlaysWebView(overlays: boolean): void;

  /** "#" and six hexadecimal digits. */
  abstract backgroundColorByHexString(color: string): void;

  abstract styleLightContent(): void;

  abstract styleDefault(): void;
}
