import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceEntry } from '@/device/file';

/** Tells a file of the device from the record of a site's file. */
export function isFileEntry(file: DeviceEntry | CoreWSFileRecord): file is DeviceEntry {
  return 'isFile' in file;
}
