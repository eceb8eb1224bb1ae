import { inject } from '@angular/core';
import type { Entry } from '@zip.js/zip.js';
import { DeviceFile } from '@/device/file';
import { DeviceZip, ZipProgress } from '@/device/zip';
import { splitDirectoryAndName } from '@/services/file/paths';
import { safeDecodeURIComponent } from '@/services/utils/text/uri';
import { CoreLogger } from '@/singletons/logger';
import { removeEndingSlash } from '@/singletons/paths';

/** Entries that are unpacked side by side. Their contents are in memory, so never all of a large package. */
const SIDE_BY_SIDE = 8;

/** Unpacks archives with the browser's own decompression. */
export class ZipMock extends DeviceZip {
  protected readonly logger = CoreLogger.getInstance('ZipMock');

  constructor(protected readonly file = inject(DeviceFile)) {
    super();
  }

  async unzip(source: string, destination: string, onProgress?: (progress: ZipProgress) => void): Promise<number> {
    try {
      await this.extract(source, destination, onProgress);
      return 0;
    } catch (error) {
      this.logger.error('Error unzipping a file', error);
      return -1;
    }
  }

  /** Creates each folder of a relative path. */
  async createDir(destination: string, dirPath: string): Promise<void> {
    let folder = destination;
    for (const name of dirPath.split('/').filter(Boolean)) {
      folder = (await this.file.createDir(folder, name, true)).toURL();
    }
  }

  /** Names may be escaped in the address, and are plain when a folder is made. */
  protected async createTarget(address: string): Promise<string> {
    try {
      // A folder that exists tells its name itself: "50%25" can be a plain one.
      return (await this.file.resolveDirectoryUrl(address)).toURL();
    } catch {
      const { directory, name } = splitDirectoryAndName(removeEndingSlash(address));
      return (await this.file.createDir(directory, safeDecodeURIComponent(name), true)).toURL();
    }
  }

  protected async extract(
    source: string,
    destination: string,
    onProgress?: (progress: ZipProgress) => void,
  ): Promise<void> {
    const archive = await this.file.resolveLocalFilesystemUrl(source);
    if (!archive.isFile) {
      throw new Error('A folder is no archive.');
    }
    const { BlobReader, BlobWriter, ZipReader } = await import('@zip.js/zip.js/lib/zip-core-custom.js');

    // The archive stays on disk; the reader takes the parts that it needs.
    const reader = new ZipReader(new BlobReader(await archive.file()), {
      useWebWorkers: false,
      useCompressionStream: true,
    });
    try {
      const entries = (await reader.getEntries()).map((entry) => ({ entry, path: safePath(entry) }));
      if (!entries.length) {
        return;
      }
      const target = await this.createTarget(destination);

      let loaded = 0;
      await forEachSideBySide(entries, async ({ entry, path }) => {
        if (entry.directory) {
          await this.createDir(target, path);
        } else {
          const { directory } = splitDirectoryAndName(path);
          await this.createDir(target, directory);
          const content = await entry.getData(new BlobWriter(), { checkSignature: true });
          await this.file.writeFile(target, path, content, { replace: true });
        }
        loaded++;
        onProgress?.({ loaded, total: entries.length });
      });
    } finally {
      await reader.close();
    }
  }
}

/** The entry's place below the target. An archive that climbs out of it is refused before anything is written. */
function safePath({ filename }: Entry): string {
  const names = filename.split(/[/\\]/).filter((name) => name && name !== '.');
  if (names.includes('..')) {
    throw new Error('An entry of the archive leaves its folder.');
  }
  return names.join('/');
}

/** After a failure no more are started, and it is reported once the running ones have ended. */
async function forEachSideBySide<Item>(items: Item[], work: (item: Item) => Promise<void>): Promise<void> {
  const rest = [...items].reverse();
  const workers = Array.from({ length: SIDE_BY_SIDE }, async () => {
    for (let item = rest.pop(); item; item = rest.pop()) {
      try {
        await work(item);
      } catch (error) {
        rest.length = 0;
        throw error;
      }
    }
  });
  const failed = (await Promise.allSettled(workers)).find((result) => result.status === 'rejected');
  if (failed) {
    throw failed.reason;
  }
}
