/*
 * Carries out the device's file operations on a folder tree in the browser's origin private
 * storage. A caller gives an address below the root and mostly a name too; the address is checked
 * and cut into elements, the folders are followed one by one from the root entry, and the entry
 * reached does the actual work. Addresses and names are read differently: an element of an address
 * is tried as written and then decoded, while names for creating, writing and removing only have
 * %20 turned into a blank. The root is opened on first use, and later lookups share its promise.
 */
import {
  DeviceDirectoryEntry,
  DeviceEntry,
  DeviceFile,
  DeviceFileEntry,
  DeviceRemoveResult,
  DeviceWriteOptions,
  FileError,
} from '@/device/file';
import { safeDecodeURIComponent } from '@/services/utils/text/uri';
import { fileAreaAddress } from '@/singletons/file-area';
import { BrowserDirectoryEntry, BrowserFileEntry, type FileContent } from './file-entries';
import { fileError, isFileError, notADirectory, notAFile, withFileErrors } from './file-errors';
import { deviceFilesReady } from './file-worker';

/** The folder of the files in the storage that they share with the databases. */
const ROOT_FOLDER = 'files';
/** The whole start waits for the service worker, so not for ever. */
const WORKER_TIME_LIMIT = 5000;

type Entry = BrowserFileEntry | BrowserDirectoryEntry;

/** The device's file system in a browser: the origin's private storage, served to the page by a service worker. */
export class FileMock extends DeviceFile {
  readonly externalApplicationStorageDirectory = undefined;
  readonly documentsDirectory = undefined;
  readonly applicationDirectory = undefined;

  protected readonly rootUrl = fileAreaAddress();
  /**
   * Keeps the promise and not the entry, so that calls made at the same time open the root only
   * once. A rejected promise is kept as well: a failed opening is not tried again.
   */
  protected root?: Promise<BrowserDirectoryEntry>;
  /**
   * Set when load() fails and not reset afterwards; from then on isAvailable() says no.
   */
  protected failed = false;

  /** Starts the file system and answers the address of its root. */
  async load(): Promise<string> {
    // The browser may refuse; the files are then kept as long as there is room.
    void navigator.storage?.persist?.().catch(() => false);
    try {
      await this.getRoot();
      // The time limit resolves and does not reject, so a worker that is late by more than 5000 ms
      // doesn't make the start fail. If deviceFilesReady() itself rejects before that, the start
      // does fail.
      await Promise.race([deviceFilesReady(), new Promise((resolve) => setTimeout(resolve, WORKER_TIME_LIMIT))]);
    } catch (error) {
      this.failed = true;
      throw error;
    }
    return this.rootUrl;
  }

  /**
   * Before load() has run, this tells only whether the browser has such a storage at all.
   */
  isAvailable(): boolean {
    return !this.failed && !!navigator.storage?.getDirectory;
  }

  async getFreeDiskSpace(): Promise<number> {
    if (!navigator.storage?.estimate) {
      throw new Error('File system not available.');
    }
    const { quota = 0, usage = 0 } = await navigator.storage.estimate();
    // In units of 1024 bytes: a quota of 10240 and a usage of 2048 give 8. A usage above the quota
    // gives 0 and not a negative number.
    return Math.max(0, quota - usage) / 1024;
  }

  async checkDir(path: string, dirName: string): Promise<boolean> {
    // A missing folder, or a file in its place, rejects here, so callers never get false.
    await this.descend(await this.resolveDirectoryUrl(path), splitPath(dirName));
    return true;
  }

  async checkFile(path: string, fileName: string): Promise<boolean> {
    const entry = await this.resolveBelow(path, fileName);
    if (!entry.isFile) {
      throw notAFile();
    }
    return true;
  }

  async createDir(path: string, dirName: string, replace: boolean): Promise<BrowserDirectoryEntry> {
    // Only the last element of the name can be created: for "a/b" the folder "a" must exist, or
    // walk() rejects.
    return this.getDirectory(await this.resolveDirectoryUrl(path), dirName, { create: true, exclusive: !replace });
  }

  async createFile(path: string, fileName: string, replace: boolean): Promise<BrowserFileEntry> {
    return this.getFile(await this.resolveDirectoryUrl(path), fileName, { create: true, exclusive: !replace });
  }

  async getDirectory(
    folder: BrowserDirectoryEntry,
    name: string,
    flags: { create: boolean; exclusive?: boolean },
  ): Promise<BrowserDirectoryEntry> {
    const { parent, last } = await this.walk(folder, name);
    // A name without elements, such as "" or "/", means the folder itself. It is answered whatever
    // the flags say, even with exclusive.
    return last ? parent.getDirectory(last, flags) : parent;
  }

  async getFile(
    folder: BrowserDirectoryEntry,
    name: string,
    flags: { create: boolean; exclusive?: boolean },
  ): Promise<BrowserFileEntry> {
    const { parent, last } = await this.walk(folder, name);
    return parent.getFile(last, flags);
  }

  async listDir(path: string, dirName: string): Promise<Entry[]> {
    return (await this.existingDirectory(path, dirName)).getEntries();
  }

  async readAsText(path: string, fileName: string): Promise<string> {
    const file = await this.fileObject(path, fileName);
    // Reading is a step of its own that can fail after the file was found, so it gets its own
    // withFileErrors().
    return withFileErrors(() => file.text());
  }

  async readAsDataURL(path: string, fileName: string): Promise<string> {
    return this.readWith(await this.fileObject(path, fileName), (reader, file) => reader.readAsDataURL(file));
  }

  async readAsBinaryString(path: string, fileName: string): Promise<string> {
    return this.readWith(await this.fileObject(path, fileName), (reader, file) => reader.readAsBinaryString(file));
  }

  async readAsArrayBuffer(path: string, fileName: string): Promise<ArrayBuffer> {
    const file = await this.fileObject(path, fileName);
    return withFileErrors(() => file.arrayBuffer());
  }

  async writeFile(
    path: string,
    fileName: string,
    data: FileContent | Promise<FileContent>,
    options: DeviceWriteOptions = {},
  ): Promise<BrowserFileEntry> {
    const { parent, last } = await this.walk(await this.resolveDirectoryUrl(path), fileName);
    // The data may still be a promise here; it is handed on without waiting. Folders within the
    // file name are not created, they must exist.
    return parent.writeFile(last, data, options);
  }

  async writeExistingFile(path: string, fileName: string, data: string | ArrayBuffer | Blob): Promise<void> {
    await this.writeFile(path, fileName, data, { replace: true });
  }

  async removeFile(path: string, fileName: string): Promise<DeviceRemoveResult> {
    const entry = await this.getFile(await this.resolveDirectoryUrl(path), fileName, { create: false });
    await entry.remove();
    // The entry is answered for the caller's information; what it stands for is gone by now.
    return { success: true, fileRemoved: entry };
  }

  async removeDir(path: string, dirName: string): Promise<DeviceRemoveResult> {
    const entry = await this.existingDirectory(path, dirName);
    await entry.remove();
    return { success: true, fileRemoved: entry };
  }

  async removeRecursively(path: string, dirName: string): Promise<DeviceRemoveResult> {
    const entry = await this.existingDirectory(path, dirName);
    await entry.removeRecursively();
    return { success: true, fileRemoved: entry };
  }

  copyFile(path: string, fileName: string, newPath: string, newFileName: string): Promise<DeviceFileEntry> {
    // Files and folders are copied in the same way, so the cast relies on the caller to name a
    // file. The same holds for the three methods below, each with its own kind.
    return this.copyFileOrDir(path, fileName, newPath, newFileName) as Promise<DeviceFileEntry>;
  }

  copyDir(path: string, dirName: string, newPath: string, newDirName: string): Promise<DeviceDirectoryEntry> {
    return this.copyFileOrDir(path, dirName, newPath, newDirName) as Promise<DeviceDirectoryEntry>;
  }

  moveFile(path: string, fileName: string, newPath: string, newFileName: string): Promise<DeviceFileEntry> {
    return this.moveFileOrDir(path, fileName, newPath, newFileName) as Promise<DeviceFileEntry>;
  }

  moveDir(path: string, dirName: string, newPath: string, newDirName: string): Promise<DeviceDirectoryEntry> {
    return this.moveFileOrDir(path, dirName, newPath, newDirName) as Promise<DeviceDirectoryEntry>;
  }

  /** Takes the address of an entry as well as a plain path behind the root's address. */
  async resolveLocalFilesystemUrl(url: string): Promise<Entry> {
    const elements = this.elementsOf(url);
    const last = elements.pop();
    const folder = await this.descend(await this.getRoot(), elements);
    // The last element may be a file or a folder, hence getEntry(). Without one the address was
    // that of the root, and folder is the root entry.
    return last ? asWrittenOrDecoded(last, (name) => folder.getEntry(name)) : folder;
  }

  async resolveDirectoryUrl(url: string): Promise<BrowserDirectoryEntry> {
    return this.descend(await this.getRoot(), this.elementsOf(url));
  }

  protected async copyFileOrDir(path: string, name: string, newPath: string, newName: string): Promise<DeviceEntry> {
    const { source, folder, destName } = await this.resolveBothEnds(path, name, newPath, newName);
    return source.copyTo(folder, destName);
  }

  protected async moveFileOrDir(path: string, name: string, newPath: string, newName: string): Promise<DeviceEntry> {
    const { source, folder, destName } = await this.resolveBothEnds(path, name, newPath, newName);
    return source.moveTo(folder, destName);
  }

  /**
   * Finds what copying and moving need before either changes anything. A missing source rejects
   * first. The new name may hold folders that exist: "b/c.txt" gives the folder "b" and the
   * destName "c.txt".
   */
  protected async resolveBothEnds(
    path: string,
    name: string,
    newPath: string,
    newName: string,
  ): Promise<{ source: Entry; folder: BrowserDirectoryEntry; destName: string }> {
    const source = await this.resolveBelow(path, name);
    // An empty new name keeps the name of the source.
    const { parent, last } = await this.walk(await this.resolveDirectoryUrl(newPath), newName || source.name);
    return { source, folder: parent, destName: last };
  }

  /**
   * Unlike walk(), this reads the name as it would an address, with decoding as the second try,
   * and takes files and folders alike. An empty name answers the folder of the path.
   */
  protected async resolveBelow(path: string, name: string): Promise<Entry> {
    const elements = splitPath(name);
    const last = elements.pop();
    const folder = await this.descend(await this.resolveDirectoryUrl(path), elements);
    return last ? asWrittenOrDecoded(last, (name) => folder.getEntry(name)) : folder;
  }

  protected elementsOf(url: string): string[] {
    // The added slash is only for the comparison: where the root's address ends in a slash, the
    // same address without it passes too, and the slice below then leaves no elements.
    if (!`${url}/`.startsWith(this.rootUrl)) {
      throw fileError(FileError.NOT_FOUND_ERR);
    }
    return splitPath(url.slice(this.rootUrl.length));
  }

  protected async descend(from: BrowserDirectoryEntry, elements: string[]): Promise<BrowserDirectoryEntry> {
    let folder = from;
    for (const element of elements) {
      const parent = folder;
      folder = await asWrittenOrDecoded(element, (name) => parent.getDirectory(name, { create: false })).catch(
        (error: unknown) => {
          // A file in the middle of the path is reported as "not a directory"; other errors, such
          // as a missing folder, go on unchanged.
          throw isFileError(error, FileError.TYPE_MISMATCH_ERR) ? notADirectory() : error;
        },
      );
    }
    return folder;
  }

  protected getRoot(): Promise<BrowserDirectoryEntry> {
    this.root ??= withFileErrors(async () => {
      const storage = await navigator.storage.getDirectory();
      // Creates the folder on the first start and opens the existing one later.
      const handle = await storage.getDirectoryHandle(ROOT_FOLDER, { create: true });
      return new BrowserDirectoryEntry(handle, undefined, this.rootUrl);
    });
    return this.root;
  }

  /** Follows a name that holds folders up to its last element; those folders must exist. */
  protected async walk(
    folder: BrowserDirectoryEntry,
    name: string,
  ): Promise<{ parent: BrowserDirectoryEntry; last: string }> {
    // Names are plain text, but callers write blanks as in addresses. No other escape is decoded.
    const elements = splitPath(name.replaceAll('%20', ' '));
    // "a%20b/c%23.txt" leaves "a b" to follow and "c%23.txt" as last. An empty name gives "",
    // which callers have to expect.
    const last = elements.pop() ?? '';
    let parent = folder;
    for (const element of elements) {
      // descend() would not do here: it also tries decoded names, and could end in another folder
      // than the one named.
      parent = await parent.getDirectory(element, { create: false });
    }
    return { parent, last };
  }

  protected async existingDirectory(path: string, dirName: string): Promise<BrowserDirectoryEntry> {
    return this.getDirectory(await this.resolveDirectoryUrl(path), dirName, { create: false });
  }

  protected async fileObject(path: string, fileName: string): Promise<File> {
    return (await this.getFile(await this.resolveDirectoryUrl(path), fileName, { create: false })).file();
  }

  protected readWith(file: File, read: (reader: FileReader, file: File) => void): Promise<string> {
    return withFileErrors(
      () =>
        new Promise<string>((resolve, reject) => {
          const reader = new FileReader();
          reader.onloadend = () => {
            // Tests the type because the content of an empty file is "", which is a valid result.
            // After a failure the result is null.
            if (typeof reader.result === 'string') {
              resolve(reader.result);
            } else {
              reject(reader.error ?? { code: null, message: 'READER_ONLOADEND_ERR' });
            }
          };
          // Reading starts only once the handler is in place.
          read(reader, file);
        }),
    );
  }
}

/**
 * Leaves out empty elements, so slashes at the ends or doubled don't matter: "/a//b/" gives "a"
 * and "b".
 */
function splitPath(path: string): string[] {
  return path.split('/').filter(Boolean);
}

/** The name as written comes first: in a plain path "100%25" can be a real name. */
async function asWrittenOrDecoded<Found>(element: string, find: (name: string) => Promise<Found>): Promise<Found> {
  try {
    return await find(element);
  } catch (error) {
    const decoded = safeDecodeURIComponent(element);
    // The second try is only for names that were not found and that decoding changes: "100%25" is
    // looked up as such, then as "100%". Any other error belongs to an entry that exists or to the
    // storage, and must not be hidden by a second search.
    if (decoded === element || !isFileError(error, FileError.NOT_FOUND_ERR)) {
      throw error;
    }
    return find(decoded);
  }
}
