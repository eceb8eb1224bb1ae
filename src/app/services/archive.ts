import type { FileEntry } from '@zip.js/zip.js';
import { CoreMimetypeUtils } from '@/singletons/companions';
import { CoreContentHost } from './content-host';

/** The files of a stored zip archive. It stays packed: each file is read when it is asked for. */
export interface CoreArchive {
  /** Nothing when there is none. The type comes from the name. */
  getFile(path: string): Promise<Blob | undefined>;
}

/**
 * Opens a stored archive, such as a package for `CoreContentHost`. Never unpacked, a package of a thousand files is
 * there whole or not at all, and is removed as one file.
 */
export async function openArchive(stored: string | Blob): Promise<CoreArchive> {
  const archive = typeof stored === 'string' ? await CoreContentHost.instance.readStored(stored) : stored;
  const { BlobReader, BlobWriter, ZipReader } = await import('@zip.js/zip.js/lib/zip-core-custom.js');
  const reader = new ZipReader(new BlobReader(archive), { useWebWorkers: false, useCompressionStream: true });
  const files = new Map<string, FileEntry>();
  for (const file of await reader.getEntries()) {
    if (!file.directory) {
      files.set(file.filename.replaceAll('\\', '/').replace(/^(\.?\/)+/, ''), file);
    }
  }

  // Players ask for a film in many parts. Everything else is asked for once or twice, and needn't stay in memory.
  const films = new Map<string, Promise<Blob>>();
  return {
    getFile: async (path) => {
      const file = films.has(path) ? undefined : files.get(path);
      if (!file) {
        return films.get(path);
      }
      const type = CoreMimetypeUtils.instance.getMimeType(CoreMimetypeUtils.instance.getFileExtension(path)) ?? '';
      const content = file.getData(new BlobWriter(type));
      if (/^(audio|video)\//.test(type)) {
        films.set(path, content);
      }
      return content;
    },
  };
}
