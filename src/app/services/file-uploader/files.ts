import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceFileEntry } from '@/device/file';
import { CoreFile } from '@/singletons/companions';
import { CoreFileProvider } from '../file';
import { isFileEntry } from '../utils/utils/files';

/** A file of the site, or one of the device that is to be sent. `offline` ones wait on the device for the network. */
export type CoreFileUploaderFile = (CoreWSFileRecord | DeviceFileEntry) & { offline?: boolean };

export function nameOf(file: CoreFileUploaderFile): string {
  return (isFileEntry(file) ? file.name : file.filename) ?? '';
}

/** Two files with one key have the same name and content. Every file that the user adds lies at a place of its own. */
export function keyOf(file: CoreFileUploaderFile): string {
  return isFileEntry(file)
    ? file.toURL()
    : JSON.stringify([file.fileurl, file.filepath || '/', file.filename, file.filesize, file.timemodified]);
}

/** Relative to the device's file area. */
export function pathOf(file: DeviceFileEntry): string {
  return CoreFile.instance.removeStartingSlash(CoreFile.instance.removeBasePath(file.toURL()));
}

/** Under which the files of forms that aren't saved lie beside those of unsent changes. */
export const PICKED = 'picked';

/** Whether it is one of the copies that the app makes of what the user adds, and nothing names it yet. */
export function isTemporary(file: DeviceFileEntry): boolean {
  const [folder, , component] = pathOf(file).split('/');
  return folder === CoreFileProvider.TMPFOLDER || (folder === CoreFileProvider.UNSENTFOLDER && component === PICKED);
}

/** A folder for one file, so that the file can have any name. */
export function folderOfItsOwn(parent: string): string {
  return `${parent}/${Date.now().toString(36)}${Math.random().toString(36).slice(2, 10)}`;
}
