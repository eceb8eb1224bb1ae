import type { DeviceFileEntry } from '@/device/file';

/** A place from which files can be attached, beside the device's own. */
export interface CoreFileSource {
  /** The key of its name. */
  title: string;
  icon: string;
  /** Whether it has a file of these types; of any without types. */
  hasFiles(mimetypes: readonly string[]): Promise<boolean>;
  /** Lets the user choose. The file stays where it is: a copy is attached. */
  pickFile(mimetypes: readonly string[]): Promise<DeviceFileEntry>;
}

/** Features put theirs here at the start. */
export const fileSources = new Map<string, CoreFileSource>();
