/** The web view that the app runs in. */
export abstract class DeviceWebView {
  /** The address at which the web view loads a local file. */
  abstract convertFileSrc(src: string): string;
}
