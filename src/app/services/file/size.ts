import type { DeviceEntry } from '@/device/file';

/** In bytes: a file's own, or that of everything inside a folder. */
export async function entrySize(entry: DeviceEntry): Promise<number> {
  if (entry.isDirectory) {
    const entries = await entry.getEntries();
    const sizes = await Promise.all(entries.map(entrySize));
    return sizes.reduce((total, size) => total + size, 0);
  }

  const size = Number((await entry.file()).size);
  if (Number.isNaN(size)) {
    return Promise.reject();
  }
  return size;
}
