import {
  DeviceDirectoryEntry,
  DeviceEntry,
  DeviceFileEntry,
  DeviceFileMetadata,
  DeviceWriteOptions,
  FileError,
} from '@/device/file';
import { wait } from '@/services/utils/utils/promises';
import { fileError, isFileError, withFileErrors } from './file-errors';

/** The piece size of all writes: a large file is never in memory as a whole. */
const CHUNK_SIZE = 1024 * 1024;
const SMALL_SIZE = 64 * 1024;
/** Milliseconds between the tries to remove what is in use. */
const PAUSES_BEFORE_REMOVAL = [5, 10, 20, 40, 80, 160, 320];

export type FileContent = Blob | string | ArrayBuffer | Uint8Array<ArrayBuffer>;

interface CreateFlags {
  create: boolean;
  /** With `create`: fail when the entry exists. */
  exclusive?: boolean;
}

/** Not in the type library yet, and not in every browser. */
interface MovableHandle extends FileSystemFileHandle {
  move?(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
}

abstract class BrowserEntry {
  readonly name: string;

  /** Without a parent it is the root. */
  constructor(
    readonly handle: FileSystemHandle,
    protected readonly parent: BrowserDirectoryEntry | undefined,
    protected readonly rootUrl: string,
  ) {
    this.name = parent ? handle.name : '';
  }

  get fullPath(): string {
    return `/${this.elements().join('/')}`;
  }

  /** The names on the way from the root. */
  elements(): string[] {
    return this.parent ? [...this.parent.elements(), this.name] : [];
  }

  toURL(): string {
    return this.rootUrl + this.elements().map(encodeURIComponent).join('/');
  }

  remove(): Promise<void> {
    return this.removeFromParent(false);
  }

  protected removeFromParent(recursive: boolean): Promise<void> {
    return withFileErrors(async () => {
      if (!this.parent) {
        throw fileError(FileError.NO_MODIFICATION_ALLOWED_ERR);
      }
      await this.parent.removeEntry(this.name, recursive);
      this.parent.forget(this.name);
    });
  }
}

export class BrowserFileEntry extends BrowserEntry implements DeviceFileEntry {
  readonly isFile = true;
  readonly isDirectory = false;

  declare readonly handle: FileSystemFileHandle;

  file(): Promise<File> {
    return withFileErrors(() => this.handle.getFile());
  }

  async getMetadata(): Promise<DeviceFileMetadata> {
    const file = await this.file();
    return { modificationTime: new Date(file.lastModified), size: file.size };
  }

  /** Until the last byte is written the old content stays, whatever happens. The data may still be on its way. */
  write(data: FileContent | Promise<FileContent>, options: DeviceWriteOptions = {}): Promise<void> {
    return withFileErrors(async () => {
      const keepExistingData = !!options.append || options.truncate !== undefined;
      const stream = await this.handle.createWritable({ keepExistingData });
      try {
        if (options.truncate !== undefined) {
          await stream.truncate(options.truncate);
        }
        if (options.append) {
          await stream.seek(options.truncate ?? (await this.handle.getFile()).size);
        }
        const content = await data;
        if (content instanceof Blob) {
          await writeInPieces(stream, content, options.onProgress);
        } else {
          await stream.write(content);
        }
        await stream.close();
      } catch (error) {
        // The stream is closed already when its own failure brought us here.
        await stream.abort().catch(() => undefined);
        throw error;
      }
    });
  }

  async copyTo(folder: BrowserDirectoryEntry, newName?: string): Promise<BrowserFileEntry> {
    const name = newName || this.name;
    if (isSamePlace(this, folder, name)) {
      return this;
    }
    return folder.writeFile(name, await this.file(), { replace: true });
  }

  async moveTo(folder: BrowserDirectoryEntry, newName?: string): Promise<BrowserFileEntry> {
    const name = newName || this.name;
    if (isSamePlace(this, folder, name)) {
      return this;
    }
    const handle = this.handle as MovableHandle;
    if (handle.move) {
      await withFileErrors(async () => handle.move?.(folder.handle, name));
      // From now on the handle is that of the new place.
      return new BrowserFileEntry(handle, folder, this.rootUrl);
    }
    const copy = await this.copyTo(folder, name);
    await this.remove();
    return copy;
  }
}

export class BrowserDirectoryEntry extends BrowserEntry implements DeviceDirectoryEntry {
  readonly isFile = false;
  readonly isDirectory = true;

  declare readonly handle: FileSystemDirectoryHandle;

  /** Folders that were found before. Every path begins with the same few, and asking the browser for one takes time. */
  protected readonly folders = new Map<string, BrowserDirectoryEntry>();

  getDirectory(name: string, flags: CreateFlags): Promise<BrowserDirectoryEntry> {
    return this.getChild(name, flags, async () => {
      const known = this.folders.get(name);
      return known ?? this.remember(await this.handle.getDirectoryHandle(name, { create: flags.create }));
    });
  }

  getFile(name: string, flags: CreateFlags): Promise<BrowserFileEntry> {
    return this.getChild(name, flags, async () => {
      const handle = await this.handle.getFileHandle(name, { create: flags.create });
      return new BrowserFileEntry(handle, this, this.rootUrl);
    });
  }

  /** Makes the file unless it exists or `append` is set. */
  async writeFile(
    name: string,
    data: FileContent | Promise<FileContent>,
    options: DeviceWriteOptions = {},
  ): Promise<BrowserFileEntry> {
    const entry = await this.getFile(name, { create: !options.append, exclusive: !options.replace });
    try {
      await entry.write(data, options);
    } catch (error) {
      // Old content is still there. An empty file was made just now, and nobody could tell it from a real one.
      const left = await entry.file().catch(() => undefined);
      if (left?.size === 0) {
        await entry.remove().catch(() => undefined);
      }
      throw error;
    }
    return entry;
  }

  protected getChild<Entry>(name: string, flags: CreateFlags, find: () => Promise<Entry>): Promise<Entry> {
    return withFileErrors(async () => {
      await this.checkExclusive(name, flags);
      try {
        return await find();
      } catch (error) {
        if (flags.create) {
          // Perhaps another tab has removed this folder: the next attempt looks for it again.
          this.parent?.forget(this.name);
        }
        throw error;
      }
    });
  }

  protected remember(handle: FileSystemDirectoryHandle): BrowserDirectoryEntry {
    const folder = this.folders.get(handle.name) ?? new BrowserDirectoryEntry(handle, this, this.rootUrl);
    this.folders.set(handle.name, folder);
    return folder;
  }

  /** Who removes an entry, or a folder around it, locks it for a moment. Afterwards it is gone, or can be removed. */
  async removeEntry(name: string, recursive: boolean): Promise<void> {
    for (const pause of PAUSES_BEFORE_REMOVAL) {
      try {
        return await this.handle.removeEntry(name, { recursive });
      } catch (error) {
        if (!(error instanceof DOMException) || error.name !== 'NoModificationAllowedError') {
          throw error;
        }
        await wait(pause);
      }
    }
    return this.handle.removeEntry(name, { recursive });
  }

  forget(name: string): void {
    this.folders.delete(name);
  }

  /** The file or folder of that name. */
  async getEntry(name: string): Promise<BrowserFileEntry | BrowserDirectoryEntry> {
    try {
      return await this.getFile(name, { create: false });
    } catch (error) {
      if (!isFileError(error, FileError.TYPE_MISMATCH_ERR)) {
        throw error;
      }
      return this.getDirectory(name, { create: false });
    }
  }

  getEntries(): Promise<(BrowserFileEntry | BrowserDirectoryEntry)[]> {
    return withFileErrors(async () => {
      const entries = [];
      for await (const handle of this.handle.values()) {
        entries.push(
          handle.kind === 'file'
            ? new BrowserFileEntry(handle as FileSystemFileHandle, this, this.rootUrl)
            : this.remember(handle as FileSystemDirectoryHandle),
        );
      }
      return entries;
    });
  }

  /** The browser tells no time for folders; the size is that of the files directly inside. */
  async getMetadata(): Promise<DeviceFileMetadata> {
    let size = 0;
    let latest = 0;
    for (const entry of await this.getEntries()) {
      if (entry.isFile) {
        const file = await entry.file();
        size += file.size;
        latest = Math.max(latest, file.lastModified);
      }
    }
    return { modificationTime: new Date(latest), size };
  }

  removeRecursively(): Promise<void> {
    return this.removeFromParent(true);
  }

  async copyTo(folder: BrowserDirectoryEntry, newName?: string): Promise<BrowserDirectoryEntry> {
    const name = newName || this.name;
    if (isSamePlace(this, folder, name)) {
      return this;
    }
    if (`${folder.fullPath}/`.startsWith(`${this.fullPath}/`)) {
      throw fileError(FileError.INVALID_MODIFICATION_ERR);
    }
    const copy = await folder.getDirectory(name, { create: true });
    for (const entry of await this.getEntries()) {
      await entry.copyTo(copy);
    }
    return copy;
  }

  async moveTo(folder: BrowserDirectoryEntry, newName?: string): Promise<BrowserDirectoryEntry> {
    const moved = await this.copyTo(folder, newName);
    if (moved !== this) {
      await this.removeRecursively();
    }
    return moved;
  }

  protected async checkExclusive(name: string, flags: CreateFlags): Promise<void> {
    if (!flags.create || !flags.exclusive) {
      return;
    }
    try {
      await this.getEntry(name);
    } catch (error) {
      if (isFileError(error, FileError.NOT_FOUND_ERR)) {
        return;
      }
      throw error;
    }
    throw fileError(FileError.PATH_EXISTS_ERR);
  }
}

async function writeInPieces(
  stream: FileSystemWritableFileStream,
  blob: Blob,
  onProgress?: (written: number) => void,
): Promise<void> {
  let written = 0;
  do {
    const piece = blob.slice(written, written + CHUNK_SIZE);
    // For small files most of the time goes into the road from the blob to the file: bytes take a shorter one.
    await stream.write(piece.size < SMALL_SIZE ? await piece.arrayBuffer() : piece);
    written += piece.size;
    onProgress?.(written);
  } while (written < blob.size);
}

function isSamePlace(entry: DeviceEntry, folder: BrowserDirectoryEntry, name: string): boolean {
  return entry.fullPath === `/${[...folder.elements(), name].join('/')}`;
}
