import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import type { DeviceDirectoryEntry, DeviceEntry, DeviceFileEntry, DeviceFileMetadata } from '@/device/file';
import type { ZipProgress } from '@/device/zip';
import { CoreApp, CoreMimetypeUtils } from '@/singletons/companions';
import { File, Zip } from '@/singletons/platform';
import { CoreFileArea } from './file/area';
import { freeName, splitDirectoryAndName } from './file/paths';
import { FileFormat, readFileData } from './file/read';
import { entrySize } from './file/size';
import { removeSpecialCharactersForFiles } from './utils/text/format';
import { parseJSON } from './utils/text/json';
import { safeDecodeURI, safeDecodeURIComponent } from './utils/text/uri';
import { ignoreErrors } from './utils/utils/promises';

/** How far the writing of a file is. */
export interface CoreFileProgress {
  lengthComputable: boolean;
  /** Bytes written so far. */
  loaded: number;
  total: number;
}

/**
 * The only road to the device's files. Everything the client stores lies below one base folder. Paths are relative to
 * it; the address of an entry inside it is accepted wherever a path is.
 */
@Injectable({ providedIn: 'root' })
export class CoreFileProvider extends CoreFileArea {
  static readonly FORMATTEXT = FileFormat.TEXT;
  static readonly FORMATDATAURL = FileFormat.DATAURL;
  static readonly FORMATBINARYSTRING = FileFormat.BINARYSTRING;
  static readonly FORMATARRAYBUFFER = FileFormat.ARRAYBUFFER;
  static readonly FORMATJSON = FileFormat.JSON;

  /** In bytes: the piece size of writes. */
  static readonly CHUNK_SIZE = 1048576;

  // Entries

  /** Also finds folders. Fails when there is nothing. */
  async getFile(path: string): Promise<DeviceFileEntry> {
    await this.init();
    this.logger.debug(`Get file: ${path}`);
    return (await File.instance.resolveLocalFilesystemUrl(this.addBasePathIfNeeded(path))) as DeviceFileEntry;
  }

  async getDir(path: string): Promise<DeviceDirectoryEntry> {
    await this.init();
    this.logger.debug(`Get directory: ${path}`);
    return File.instance.resolveDirectoryUrl(this.addBasePathIfNeeded(path));
  }

  /** For files that may lie outside the base folder. */
  async getExternalFile(fullPath: string): Promise<DeviceFileEntry> {
    return (await File.instance.resolveLocalFilesystemUrl(fullPath)) as DeviceFileEntry;
  }

  /** Creates a file or a folder, with every missing folder on the way. `failIfExists` is about the last name only. */
  async create(isDirectory: boolean, path: string, failIfExists?: boolean, base?: string): Promise<DeviceEntry> {
    await this.init();

    // The platform creates one level at a time.
    const names = this.makeRelative(path).split('/');
    const last = names.pop() ?? '';
    let folder = base || this.basePath;
    for (const name of names) {
      if (name) {
        this.logger.debug(`Create dir ${name} in ${folder}`);
        folder = (await File.instance.createDir(folder, name, true)).toURL();
      }
    }

    if (isDirectory) {
      this.logger.debug(`Create dir ${last} in ${folder}`);
      return File.instance.createDir(folder, last, !failIfExists);
    }
    this.logger.debug(`Create file ${last} in ${folder}`);
    return File.instance.createFile(folder, last, !failIfExists);
  }

  async createDir(path: string, failIfExists?: boolean): Promise<DeviceDirectoryEntry> {
    return (await this.create(true, path, failIfExists)) as DeviceDirectoryEntry;
  }

  protected async createFolderOf(path: string): Promise<void> {
    const { directory } = splitDirectoryAndName(path);
    if (directory) {
      await this.createDir(directory);
    }
  }

  /** A file that exists keeps its content. */
  async createFile(path: string, failIfExists?: boolean): Promise<DeviceFileEntry> {
    return (await this.create(false, path, failIfExists)) as DeviceFileEntry;
  }

  /** The content, which stays on disk until it is read. */
  getFileObjectFromFileEntry(entry: DeviceFileEntry): Promise<globalThis.File> {
    this.logger.debug(`Get file object of: ${entry.fullPath}`);
    return entry.file();
  }

  async getMetadata(entry: DeviceEntry | undefined): Promise<DeviceFileMetadata> {
    if (!entry?.getMetadata) {
      throw new CoreError('Cannot get metadata from file entry.');
    }
    return entry.getMetadata();
  }

  async getMetadataFromPath(path: string, isDir?: boolean): Promise<DeviceFileMetadata> {
    return this.getMetadata(await (isDir ? this.getDir(path) : this.getFile(path)));
  }

  isDirectoryEntry(entry: DeviceEntry): entry is DeviceDirectoryEntry {
    return entry.isDirectory === true;
  }

  // Listing and sizes

  /** What lies directly inside a folder. */
  async getDirectoryContents(path: string): Promise<DeviceEntry[]> {
    await this.init();
    const relative = this.makeRelative(path);
    this.logger.debug(`Get contents of dir: ${relative}`);
    return File.instance.listDir(this.basePath, relative);
  }

  readonly getSize = entrySize;

  async getDirectorySize(path: string): Promise<number> {
    const relative = this.makeRelative(path);
    this.logger.debug(`Get size of dir: ${relative}`);
    return entrySize(await this.getDir(relative));
  }

  async getFileSize(path: string): Promise<number> {
    const relative = this.makeRelative(path);
    this.logger.debug(`Get size of file: ${relative}`);
    return entrySize(await this.getFile(relative));
  }

  async getExternalFileSize(fullPath: string): Promise<number> {
    return entrySize(await this.getExternalFile(fullPath));
  }

  /** In bytes; an estimate. */
  async calculateFreeSpace(): Promise<number> {
    const freeSpace = Number(await File.instance.getFreeDiskSpace());
    return CoreApp.instance.isIOS() ? freeSpace : freeSpace * 1024;
  }

  // Removal

  /** With everything inside. */
  async removeDir(path: string): Promise<void> {
    await this.init();
    const relative = this.makeRelative(path);
    this.logger.debug(`Remove directory: ${relative}`);
    await File.instance.removeRecursively(this.basePath, relative);
  }

  async removeFile(path: string): Promise<void> {
    await this.init();
    const relative = this.makeRelative(path);
    this.logger.debug(`Remove file: ${relative}`);
    await this.withDecodedPaths([relative], ([file]) => File.instance.removeFile(this.basePath, file));
  }

  /** For files that may lie outside the base folder. */
  async removeExternalFile(fullPath: string): Promise<void> {
    const { directory, name } = splitDirectoryAndName(fullPath);
    // The name comes from an address, where it is escaped.
    await File.instance.removeFile(directory, safeDecodeURIComponent(name));
  }

  async removeFileByFileEntry(entry: DeviceEntry): Promise<void> {
    await entry.remove();
  }

  /** Removes what lies in a folder and is not among the given entries. Never fails. */
  async removeUnusedFiles(dirPath: string, files: readonly { fullPath?: string }[]): Promise<void> {
    const used = new Set(files.map((file) => file.fullPath));
    const contents = (await ignoreErrors(this.getDirectoryContents(dirPath))) ?? [];
    const unused = contents.filter((entry) => !used.has(entry.fullPath));
    await ignoreErrors(Promise.all(unused.map((entry) => this.removeFileByFileEntry(entry))));
  }

  /** Never fails. */
  async clearTmpFolder(): Promise<void> {
    await ignoreErrors(this.removeDir(CoreFileProvider.TMPFOLDER));
  }

  // Reading and writing

  /** Fails with `FORMATJSON` when the file holds no JSON, or only "null". */
  async readFile(path: string, format: typeof FileFormat.ARRAYBUFFER): Promise<ArrayBuffer>;
  async readFile<T = unknown>(path: string, format: typeof FileFormat.JSON): Promise<T>;
  async readFile(path: string, format?: number): Promise<string>;
  async readFile(path: string, format: number = FileFormat.TEXT): Promise<unknown> {
    const relative = this.makeRelative(path);
    this.logger.debug(`Read file ${relative} with format ${format}`);

    switch (format) {
      case FileFormat.DATAURL:
        return File.instance.readAsDataURL(this.basePath, relative);
      case FileFormat.BINARYSTRING:
        return File.instance.readAsBinaryString(this.basePath, relative);
      case FileFormat.ARRAYBUFFER:
        return File.instance.readAsArrayBuffer(this.basePath, relative);
      case FileFormat.JSON: {
        const parsed = parseJSON<unknown>(await File.instance.readAsText(this.basePath, relative), null);
        if (parsed === null) {
          throw new CoreError(`Error parsing JSON file: ${relative}`);
        }
        return parsed;
      }
      default:
        return File.instance.readAsText(this.basePath, relative);
    }
  }

  /** Reads data that the platform hands over, such as a file that the user picked. */
  async readFileData(fileData: Blob, format: number = FileFormat.TEXT): Promise<unknown> {
    this.logger.debug(`Read file from file data with format ${format}`);
    return readFileData(fileData, format);
  }

  /** Creates missing folders. The data becomes the whole content, or is added to it with `append`. */
  async writeFile(path: string, data: string | ArrayBuffer | Blob, append = false): Promise<DeviceFileEntry> {
    return this.write(path, data, append);
  }

  /**
   * Writes with progress.
   *
   * @param offset Where in the data to begin, in bytes.
   */
  async writeFileDataInFile(
    file: Blob,
    path: string,
    onProgress?: (progress: CoreFileProgress) => void,
    offset = 0,
    append = false,
  ): Promise<DeviceFileEntry> {
    return this.write(path, offset ? file.slice(offset) : file, append, (written) =>
      onProgress?.({ lengthComputable: true, loaded: offset + written, total: file.size }),
    );
  }

  protected async write(
    path: string,
    data: string | ArrayBuffer | Blob,
    append: boolean,
    onProgress?: (written: number) => void,
  ): Promise<DeviceFileEntry> {
    await this.init();
    const relative = this.makeRelative(path);
    this.logger.debug(`Write file: ${relative}`);
    if (append) {
      await this.createFile(relative);
    } else {
      await this.createFolderOf(relative);
    }

    const content = this.isHTMLAPI && !(data instanceof Blob) ? new Blob([data], { type: this.typeOf(path) }) : data;
    return File.instance.writeFile(this.basePath, relative, content, { replace: !append, append, onProgress });
  }

  protected typeOf(path: string): string {
    const extension = CoreMimetypeUtils.instance.getFileExtension(path);
    return (extension && CoreMimetypeUtils.instance.getMimeType(extension)) || 'text/plain';
  }

  /** Replaces the first place where the text stands, or what the pattern matches. Without a match nothing is written. */
  async replaceInFile(path: string, search: string | RegExp, newValue: string): Promise<void> {
    const content = await this.readFile(path);
    if (typeof content !== 'string') {
      throw new CoreError(`Error reading file ${path}`);
    }
    // A function, because "$&" in a replacement text has a meaning of its own.
    const replaced = content.replace(search, () => newValue);
    if (replaced !== content) {
      await this.writeFile(path, replaced);
    }
  }

  // Copying and moving

  /** `destDirExists` spares the creation of the target's folders. A source outside the base folder is fine. */
  async copyFile(from: string, to: string, destDirExists?: boolean): Promise<DeviceFileEntry> {
    return (await this.copyOrMoveFileOrDir(from, to, false, true, destDirExists)) as DeviceFileEntry;
  }

  async copyDir(from: string, to: string, destDirExists?: boolean): Promise<DeviceDirectoryEntry> {
    return (await this.copyOrMoveFileOrDir(from, to, true, true, destDirExists)) as DeviceDirectoryEntry;
  }

  async moveFile(originalPath: string, newPath: string, destDirExists?: boolean): Promise<DeviceFileEntry> {
    return (await this.copyOrMoveFileOrDir(originalPath, newPath, false, false, destDirExists)) as DeviceFileEntry;
  }

  async moveDir(originalPath: string, newPath: string, destDirExists?: boolean): Promise<DeviceDirectoryEntry> {
    return (await this.copyOrMoveFileOrDir(originalPath, newPath, true, false, destDirExists)) as DeviceDirectoryEntry;
  }

  async copyExternalFile(from: string, to: string): Promise<DeviceFileEntry> {
    return (await this.copyOrMoveExternalFile(from, to, true)) as DeviceFileEntry;
  }

  async moveExternalFile(from: string, to: string): Promise<DeviceFileEntry> {
    return (await this.copyOrMoveExternalFile(from, to, false)) as DeviceFileEntry;
  }

  protected async copyOrMoveFileOrDir(
    from: string,
    to: string,
    isDir: boolean,
    copy: boolean,
    destDirExists?: boolean,
  ): Promise<DeviceEntry> {
    await this.init();
    if (!this.isPathInAppFolder(from)) {
      return this.copyOrMoveExternalFile(from, to, copy);
    }

    const target = this.makeRelative(to);
    if (!destDirExists) {
      await this.createFolderOf(target);
    }

    return this.withDecodedPaths([this.makeRelative(from), target], ([source, destination]) => {
      const ends = [this.basePath, source, this.basePath, destination] as const;
      if (isDir) {
        return copy ? File.instance.copyDir(...ends) : File.instance.moveDir(...ends);
      }
      return copy ? File.instance.copyFile(...ends) : File.instance.moveFile(...ends);
    });
  }

  protected async copyOrMoveExternalFile(from: string, to: string, copy: boolean): Promise<DeviceEntry> {
    const source = await this.getExternalFile(from);
    const { directory, name } = splitDirectoryAndName(this.makeRelative(to));
    const folder = await (directory ? this.createDir(directory) : this.getDir(this.basePath));
    return copy ? source.copyTo(folder, name) : source.moveTo(folder, name);
  }

  /** Callers may hold a name as it stands in an address, so a failure gets one more attempt with decoded paths. */
  protected async withDecodedPaths<Result>(
    paths: string[],
    operation: (paths: string[]) => Promise<Result>,
  ): Promise<Result> {
    try {
      return await operation(paths);
    } catch (error) {
      const decoded = paths.map(safeDecodeURI);
      if (decoded.every((path, index) => path === paths[index])) {
        throw error;
      }
      return operation(decoded);
    }
  }

  // Archives

  /**
   * Unpacks into a folder; without one, into a folder of the archive's name beside it.
   *
   * @param recreateDir Empty the given folder first.
   */
  async unzipFile(
    path: string,
    destFolder?: string,
    onProgress?: (progress: ZipProgress) => void,
    recreateDir = true,
  ): Promise<void> {
    const archive = await this.getFile(path);

    if (destFolder && recreateDir) {
      await ignoreErrors(this.removeDir(destFolder));
      await this.createDir(destFolder);
    }

    const target = this.addBasePathIfNeeded(destFolder || CoreMimetypeUtils.instance.removeExtension(path));
    if ((await Zip.instance.unzip(archive.toURL(), target, onProgress)) === -1) {
      throw new CoreError('Unzip failed.');
    }
  }

  // Names

  /** A clean file name that nothing in the folder bears yet, whatever the case of its letters. */
  async getUniqueNameInFolder(dirPath: string, fileName: string, defaultExt?: string): Promise<string> {
    const clean = (name: string): string => removeSpecialCharactersForFiles(safeDecodeURIComponent(name));

    const entries = await ignoreErrors(this.getDirectoryContents(dirPath));
    if (!entries) {
      return clean(fileName);
    }

    const baseName = clean(CoreMimetypeUtils.instance.removeExtension(fileName));
    const extension = CoreMimetypeUtils.instance.getFileExtension(fileName) || defaultExt;
    return freeName(
      baseName,
      extension,
      entries.map(({ name }) => name),
    );
  }
}
