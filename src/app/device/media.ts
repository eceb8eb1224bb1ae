/** A recording of the microphone into one file; starting again replaces what it holds. */
export interface DeviceRecording {
  startRecord(): void;
  stopRecord(): void;
  /** Frees the microphone. */
  release(): void;
}

/** Records sound without the web view. */
export abstract class DeviceMedia {
  /** `file` is the address of a file that exists. */
  abstract create(file: string): DeviceRecording;
}
