/** A file that another app has handed over. */
export interface DeviceSharedFile {
  readonly name: string;
  getContent(): Promise<Blob>;
  /** It was stored, or nobody wants it. */
  forget(): Promise<void>;
}

/** Files from other apps. They wait until the app asks for them: when it starts, and when the user comes back to it. */
export abstract class DeviceSharedFiles {
  abstract getFiles(): Promise<DeviceSharedFile[]>;
}
