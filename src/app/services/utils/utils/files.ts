import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceEntry } from '@/device/file';
import { Translate } from '@/singletons/platform';
import type { CoreFileSizeSum } from '../dom/download-size';

/** Tells a file of the device from the record of a site's file. */
export function isFileEntry(file: DeviceEntry | CoreWSFileRecord): file is DeviceEntry {
  return 'isFile' in file;
}

/** What to tell the user when two files have the same name; false when all names differ. */
export function hasRepeatedFilenames(files: readonly (DeviceEntry | CoreWSFileRecord)[] | undefined): string | false {
  const names = new Set<string>();
  for (const file of files ?? []) {
    const name = (isFileEntry(file) ? file.name : file.filename) || '';
    if (names.has(name)) {
      return Translate.instance.instant('core.filenameexist', { $a: name });
    }
    names.add(name);
  }
  return false;
}

/** @deprecated `CorePluginFile.getFilesSize` asks the handlers of the files too. */
export function sumFileSizes(files: readonly CoreWSFileRecord[]): CoreFileSizeSum {
  return {
    size: files.reduce((sum, file) => sum + (file.filesize ?? 0), 0),
    total: files.every((file) => file.filesize !== undefined),
  };
}
