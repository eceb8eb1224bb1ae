export interface ZipProgress {
  /** Entries done. */
  loaded: number;
  total: number;
}

/** Unpacks archives. */
export abstract class DeviceZip {
  /** Both are addresses inside the file system. Completes with 0, or with -1 for any failure. */
  abstract unzip(source: string, destination: string, onProgress?: (progress: ZipProgress) => void): Promise<number>;
}
