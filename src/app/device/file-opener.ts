/** Shows files in other apps of the device. */
export abstract class DeviceFileOpener {
  /** Fails when no app opens that type. */
  abstract open(filePath: string, fileMIMEType: string): Promise<void>;

  abstract appIsInstalled(packageId: string): Promise<boolean>;

  abstract uninstall(packageId: string): Promise<void>;
}
