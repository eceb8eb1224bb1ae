import { BlobReader, BlobWriter, type Entry, ZipReader } from '@zip.js/zip.js/lib/zip-core-custom.js';
import type { DeviceFile } from '@/device/file';
import type { ZipProgress } from '@/device/zip';
import { splitDirectoryAndName } from '@/services/file/paths';
import { safeDecodeURIComponent } from '@/services/utils/text/uri';
import { removeEndingSlash } from '@/singletons/paths';

/** Entries that are unpacked side by side. Their contents are in memory, so never all of a large package. */
const SIDE_BY_SIDE = 8;

/** Unpacks an archive of the device into a folder. */
export async function extractArchive(
  files: DeviceFile,
  source: string,
  destination: string,
  onProgress?: (progress: ZipProgress) => void,
): Promise<void> {
  const archive = await files.resolveLocalFilesystemUrl(source);
  if (!archive.isFile) {
    throw new Error('A folder is no archive.');
  }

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
    const target = await createTarget(files, destination);

    let loaded = 0;
    await forEachSideBySide(entries, async ({ entry, path }) => {
      if (entry.directory) {
        await createDir(files, target, path);
      } else {
        const { directory } = splitDirectoryAndName(path);
        await createDir(files, target, directory);
        const content = await entry.getData(new BlobWriter(), { checkSignature: true });
        await files.writeFile(target, path, content, { replace: true });
      }
      loaded++;
      onProgress?.({ loaded, total: entries.length });
    });
  } finally {
    await reader.close();
  }
}

/** Creates each folder of a relative path. */
export async function createDir(files: DeviceFile, destination: string, dirPath: string): Promise<void> {
  let folder = destination;
  for (const name of dirPath.split('/').filter(Boolean)) {
    folder = (await files.createDir(folder, name, true)).toURL();
  }
}

/** Names may be escaped in the address, and are plain when a folder is made. */
async function createTarget(files: DeviceFile, address: string): Promise<string> {
  try {
    // A folder that exists tells its name itself: "50%25" can be a plain one.
    return (await files.resolveDirectoryUrl(address)).toURL();
  } catch {
    const { directory, name } = splitDirectoryAndName(removeEndingSlash(address));
    return (await files.createDir(directory, safeDecodeURIComponent(name), true)).toURL();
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
