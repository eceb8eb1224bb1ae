/** Something in the device's file system; `isFile` and `isDirectory` tell which. */
export type DeviceEntry = DeviceFileEntry | DeviceDirectoryEntry;

interface DeviceEntryBase {
  readonly name: string;
  /** From the root of the file system, beginning with "/". */
  readonly fullPath: string;
  /** The address at which the file system finds it again. Names are escaped in it: never build one by joining texts. */
  toURL(): string;
  /** The form that native downloads use, where there is one. */
  toInternalURL?(): string;
  getMetadata(): Promise<DeviceFileMetadata>;
  /** A folder must be empty. */
  remove(): Promise<void>;
  /** An empty name keeps the old one. What stands at the destination is replaced. */
  copyTo(folder: DeviceDirectoryEntry, newName?: string): Promise<DeviceEntry>;
  moveTo(folder: DeviceDirectoryEntry, newName?: string): Promise<DeviceEntry>;
}

export interface DeviceFileEntry extends DeviceEntryBase {
  readonly isFile: true;
  readonly isDirectory: false;
  /** The content, which stays on disk until it is read. */
  file(): Promise<File>;
}

export interface DeviceDirectoryEntry extends DeviceEntryBase {
  readonly isFile: false;
  readonly isDirectory: true;
  /** Everything directly inside. */
  getEntries(): Promise<DeviceEntry[]>;
  /** With all that is inside. */
  removeRecursively(): Promise<void>;
}

export interface DeviceFileMetadata {
  modificationTime: Date;
  /** In bytes. */
  size: number;
}

export interface DeviceRemoveResult {
  success: boolean;
  fileRemoved: DeviceEntry;
}

/** With none of these, the file must not exist yet. */
export interface DeviceWriteOptions {
  /** The data becomes the whole content of a file that may exist already. */
  replace?: boolean;
  /** The data is added to a file that must exist already. */
  append?: boolean;
  /** Cuts the file to this many bytes first. */
  truncate?: number;
  /** Called after each piece, with the bytes written so far. */
  onProgress?(written: number): void;
}

/**
 * The device's file system. A path is the address of a folder; a name is relative to it and may hold folders of its own.
 * Everything fails with a `FileError`.
 */
export abstract class DeviceFile {
  /** The app's folder on external storage; Android only. */
  abstract readonly externalApplicationStorageDirectory?: string;
  /** The app's documents; iOS only. */
  abstract readonly documentsDirectory?: string;
  /** Where the app itself is installed; missing in a browser. */
  abstract readonly applicationDirectory?: string;

  /** Whether there is a file system at all. */
  abstract isAvailable(): boolean;

  /** In kilobytes, but in bytes on iOS. */
  abstract getFreeDiskSpace(): Promise<number>;

  abstract checkDir(path: string, dirName: string): Promise<boolean>;

  abstract checkFile(path: string, fileName: string): Promise<boolean>;

  /** With `replace`, an existing folder is given back as it is; without, it is a failure. */
  abstract createDir(path: string, dirName: string, replace: boolean): Promise<DeviceDirectoryEntry>;

  /** With `replace`, an existing file is given back as it is; without, it is a failure. */
  abstract createFile(path: string, fileName: string, replace: boolean): Promise<DeviceFileEntry>;

  abstract listDir(path: string, dirName: string): Promise<DeviceEntry[]>;

  abstract readAsText(path: string, fileName: string): Promise<string>;

  abstract readAsDataURL(path: string, fileName: string): Promise<string>;

  /** One character for each byte. */
  abstract readAsBinaryString(path: string, fileName: string): Promise<string>;

  abstract readAsArrayBuffer(path: string, fileName: string): Promise<ArrayBuffer>;

  abstract writeFile(
    path: string,
    fileName: string,
    data: string | ArrayBuffer | Blob,
    options?: DeviceWriteOptions,
  ): Promise<DeviceFileEntry>;

  abstract writeExistingFile(path: string, fileName: string, data: string | ArrayBuffer | Blob): Promise<void>;

  abstract removeFile(path: string, fileName: string): Promise<DeviceRemoveResult>;

  abstract removeDir(path: string, dirName: string): Promise<DeviceRemoveResult>;

  abstract removeRecursively(path: string, dirName: string): Promise<DeviceRemoveResult>;

  abstract copyFile(path: string, fileName: string, newPath: string, newFileName: string): Promise<DeviceEntry>;

  abstract copyDir(path: string, dirName: string, newPath: string, newDirName: string): Promise<DeviceEntry>;

  abstract moveFile(path: string, fileName: string, newPath: string, newFileName: string): Promise<DeviceEntry>;

  abstract moveDir(path: string, dirName: string, newPath: string, newDirName: string): Promise<DeviceEntry>;

  abstract resolveLocalFilesystemUrl(url: string): Promise<DeviceEntry>;

  abstract resolveDirectoryUrl(url: string): Promise<DeviceDirectoryEntry>;
}

/** Why a file operation failed. */
export class FileError extends Error {
  static readonly NOT_FOUND_ERR = 1;
  static readonly SECURITY_ERR = 2;
  static readonly ABORT_ERR = 3;
  static readonly NOT_READABLE_ERR = 4;
  static readonly ENCODING_ERR = 5;
  static readonly NO_MODIFICATION_ALLOWED_ERR = 6;
  static readonly INVALID_STATE_ERR = 7;
  static readonly SYNTAX_ERR = 8;
  static readonly INVALID_MODIFICATION_ERR = 9;
  static readonly QUOTA_EXCEEDED_ERR = 10;
  static readonly TYPE_MISMATCH_ERR = 11;
  static readonly PATH_EXISTS_ERR = 12;

  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
    this.name = 'FileError';
  }
}

export function isNotFound(error: unknown): boolean {
  return error instanceof FileError && error.code === FileError.NOT_FOUND_ERR;
}
