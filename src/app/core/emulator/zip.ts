/*
 * Unpacks archives behind the DeviceZip interface and turns the outcome into a number: 0 once
 * extractArchive has finished, -1 after a failure has been logged. The code that does the work is
 * imported at the first call, so loading this class doesn't pull in the zip library.
 */
import { inject } from '@angular/core';
import { DeviceFile } from '@/device/file';
import { DeviceZip, ZipProgress } from '@/device/zip';
import { CoreLogger } from '@/singletons/logger';

/** Unpacks archives with the browser's own decompression. */
export class ZipMock extends DeviceZip {
  protected readonly logger = CoreLogger.getInstance('ZipMock');

  constructor(protected readonly file = inject(DeviceFile)) {
    super();
  }

  /**
   * A failed extraction doesn't reject, so callers have to compare the result with 0. Files that
   * were written before the failure stay in the destination.
   */
  async unzip(source: string, destination: string, onProgress?: (progress: ZipProgress) => void): Promise<number> {
    try {
      const { extractArchive } = await import('./zip-extraction');
      await extractArchive(this.file, source, destination, onProgress);
      return 0;
    } catch (error) {
      this.logger.error('Error unzipping a file', error);
      return -1;
    }
  }

  /** Creates each folder of a relative path. */
  async createDir(destination: string, dirPath: string): Promise<void> {
    // Unlike unzip, this lets a failure through to the caller.
    const { createDir } = await import('./zip-extraction');
    await createDir(this.file, destination, dirPath);
  }
}
