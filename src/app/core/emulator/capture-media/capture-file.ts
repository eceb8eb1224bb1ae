/*
 * Finds free names for captures in the media folder under the temporary one, and turns a finished
 * file into the record that the capture gives back.
 */
import type { DeviceEntry } from '@/device/file';
import { CoreFileProvider } from '@/services/file';
import { CoreFile, CoreMimetypeUtils, CoreTimeUtils } from '@/singletons/companions';
import { concatenatePaths } from '@/singletons/paths';
import type { CoreCapturedMedia } from './types';

const FOLDER = concatenatePaths(CoreFileProvider.TMPFOLDER, 'media');

/** A free place for a capture. It is in the temporary folder: who wants to keep it copies or uploads it. */
export async function freeCapturePath(kind: string, extension?: string): Promise<string> {
  // For "audio" and "aac" this is "audio_", the timestamp and ".aac"; without an extension the dot
  // is left out too.
  const name = `${kind}_${CoreTimeUtils.instance.readableTimestamp()}${extension ? `.${extension}` : ''}`;
  return concatenatePaths(FOLDER, await CoreFile.instance.getUniqueNameInFolder(FOLDER, name));
}

/**
 * The type is derived from the extension alone, not from what is in the file; without an extension
 * it is null.
 */
export async function describeCapture(file: DeviceEntry, extension?: string): Promise<CoreCapturedMedia> {
  const { modificationTime, size } = await CoreFile.instance.getMetadata(file);
  return {
    name: file.name,
    fullPath: file.toURL(),
    type: extension ? CoreMimetypeUtils.instance.getMimeType(extension) : null,
    lastModifiedDate: modificationTime,
    size,
    getFormatData: () => undefined,
  };
}
