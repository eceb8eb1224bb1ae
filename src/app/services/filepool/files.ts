import { CoreError } from '@/classes/errors';
import type { SQLiteDB, SQLiteDBStatement } from '@/classes/sqlitedb';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { DeviceFileEntry, isNotFound } from '@/device/file';
import { splitDirectoryAndName } from '@/services/file/paths';
import { allPromises, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreFile, CoreMimetypeUtils, CorePluginFile, CoreSites } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import {
  CoreFilepoolComponentRef,
  CoreFilepoolFileRecord,
  CoreFilepoolLinkRecord,
  FILES_TABLE_NAME,
  LINKS_TABLE_NAME,
} from './database';
import { getFileEventName, notifyFileDeleted } from './events';
import { fixComponentId, getFileArea, getFileIdByUrl, getOldPackageDirNameByUrl, getPackageDirNameByUrl } from './ids';
import { ONE_OF_FILES, RowReader } from './row-reader';

type ComponentId = number | string | null;

/** The folder of the pool inside that of a site. */
export const POOL_FOLDER = 'filepool';

/** In the place of a component: the folders of packages use a file too, each by a copy of its own. The id is its path. */
const COPY = 'CoreFilepoolCopy';

/** Files whose changes on the site can't be noticed. */
export const FILE_UPDATE_UNKNOWN_WHERE_CLAUSE =
  'isexternalfile = 1 OR ((revision IS NULL OR revision = 0) AND (timemodified IS NULL OR timemodified = 0))';

export function getFilepoolFolderPath(siteId: string): string {
  return `${CoreFile.instance.getSiteFolder(siteId)}/${POOL_FOLDER}`;
}

type CoreFilepoolFileVersion = Pick<CoreFilepoolFileRecord, 'fileId' | 'revision' | 'timemodified' | 'stale'>;

/** Whether a newer version is known, or the copy was marked as too old. */
export function isFileOutdated(entry: CoreFilepoolFileVersion, revision?: number, timemodified?: number): boolean {
  const isNewer = (known: number | undefined, stored: number | null | undefined): boolean =>
    known !== undefined && (stored === undefined || known > (stored ?? 0));
  return !!entry.stale || isNewer(revision, entry.revision) || isNewer(timemodified, entry.timemodified);
}

/**
 * Whether the row tells the version of the copy at a place. It tells that of the last download only: a copy that an
 * earlier one put elsewhere, such as into the folder of a package, may be older.
 */
export function isCopyOfRow(entry: CoreFilepoolFileRecord, filePath?: string | null): boolean {
  return !filePath || filePath === entry.path;
}

export function isFileUpdateUnknown(entry: CoreFilepoolFileRecord): boolean {
  return !!entry.isexternalfile || (!entry.revision && !entry.timemodified);
}

function checkFileArea(): void {
  if (!CoreFile.instance.isAvailable()) {
    throw new CoreError('File system cannot be used.');
  }
}

/** The stored files: their rows, who uses them, and where they lie. */
export class FilepoolFiles {
  protected readonly reader = new RowReader<CoreFilepoolFileRecord>((db, _, ids) =>
    db.getRecordsSelect(FILES_TABLE_NAME, ONE_OF_FILES, [JSON.stringify(ids)]),
  );

  /** Only what tells whether a copy is current: screens ask for it a thousand times at once. */
  protected readonly versionReader = new RowReader<CoreFilepoolFileVersion>((db, _, ids) =>
    db.getRecordsSelect(
      FILES_TABLE_NAME,
      ONE_OF_FILES,
      [JSON.stringify(ids)],
      '',
      'fileId, revision, timemodified, stale',
    ),
  );

  constructor(protected readonly logger: CoreLogger) {}

  protected async db(siteId: string): Promise<SQLiteDB> {
    return (await CoreSites.instance.getSite(siteId)).getDb();
  }

  // Addresses

  /** The file to use for an address, with what the site needs to hand it out. Fails for a file that nobody may have. */
  async fixPluginfileURL(
    siteId: string,
    fileUrl: string,
    timemodified = 0,
  ): Promise<CoreWSFileRecord & { fileurl: string }> {
    const file = await CorePluginFile.instance.getDownloadableFile({ fileurl: fileUrl, timemodified }, siteId);
    const site = await CoreSites.instance.getSite(siteId);
    return { ...file, fileurl: await site.checkAndFixPluginfileURL(file.fileurl ?? '') };
  }

  protected async idOfUrl(siteId: string, fileUrl: string): Promise<string> {
    return getFileIdByUrl((await this.fixPluginfileURL(siteId, fileUrl)).fileurl);
  }

  async getFileEventNameByUrl(siteId: string, fileUrl: string): Promise<string> {
    return getFileEventName(siteId, await this.idOfUrl(siteId, fileUrl));
  }

  // Rows

  /** The file's row; fails when there is none. It tells nothing about the disk. */
  async hasFileInPool(siteId: string, fileId: string): Promise<CoreFilepoolFileRecord> {
    return this.reader.get(await this.db(siteId), siteId, fileId);
  }

  /** The same for those who don't mind when there is none. */
  async findFileInPool(siteId: string, fileId: string): Promise<CoreFilepoolFileRecord | undefined> {
    const db = await ignoreErrors(this.db(siteId));
    return db && ignoreErrors(this.reader.find(db, siteId, fileId));
  }

  async findVersionInPool(siteId: string, fileId: string): Promise<CoreFilepoolFileVersion | undefined> {
    const db = await ignoreErrors(this.db(siteId));
    return db && ignoreErrors(this.versionReader.find(db, siteId, fileId));
  }

  async addFileToPool(siteId: string, fileId: string, data: Omit<CoreFilepoolFileRecord, 'fileId'>): Promise<void> {
    await (await this.db(siteId)).insertRecord(FILES_TABLE_NAME, { fileId, ...data });
  }

  /** Forgets all files of a site. They stay on the disk. */
  async clearFilepool(siteId: string): Promise<void> {
    await (
      await this.db(siteId)
    ).executeBatch([
      [`DELETE FROM ${FILES_TABLE_NAME}`, []],
      [`DELETE FROM ${LINKS_TABLE_NAME}`, []],
    ]);
  }

  /** Brings a row up to date that still has the extension in its id. */
  async fillExtensionInFile(entry: CoreFilepoolFileRecord, siteId: string): Promise<void> {
    if (entry.extension !== undefined) {
      return;
    }
    const db = await this.db(siteId);
    const oldId = entry.fileId;
    const extension = CoreMimetypeUtils.instance.getFileExtension(entry.path ?? '');
    if (!extension) {
      this.logger.debug(`File '${oldId}' has no extension: it will be downloaded again`);
      await db.updateRecords(FILES_TABLE_NAME, { stale: 1 }, { fileId: oldId });
      return;
    }

    entry.fileId = CoreMimetypeUtils.instance.removeExtension(oldId);
    entry.extension = extension;
    await db.updateRecords(FILES_TABLE_NAME, { ...entry }, { fileId: oldId });
    if (entry.fileId === oldId) {
      this.logger.debug(`The id of file '${oldId}' had no extension`);
    } else {
      await db.updateRecords(LINKS_TABLE_NAME, { fileId: entry.fileId }, { fileId: oldId });
    }
  }

  // Links to the components that use a file

  async addFileLink(siteId: string, fileId: string, component: string, componentId?: ComponentId): Promise<void> {
    if (!component) {
      throw new CoreError('Cannot add link because component is invalid.');
    }
    const link = { fileId, component, componentId: fixComponentId(componentId) };
    await (await this.db(siteId)).insertRecord(LINKS_TABLE_NAME, link);
  }

  async addFileLinkByUrl(siteId: string, fileUrl: string, component: string, componentId?: ComponentId): Promise<void> {
    await this.addFileLink(siteId, await this.idOfUrl(siteId, fileUrl), component, componentId);
  }

  async addFileLinks(siteId: string, fileId: string, links: readonly CoreFilepoolComponentRef[]): Promise<void> {
    await Promise.all(links.map((link) => this.addFileLink(siteId, fileId, link.component, link.componentId)));
  }

  async getFileLinks(siteId: string, fileId: string): Promise<CoreFilepoolLinkRecord[]> {
    const links = await (await this.db(siteId)).getRecords<CoreFilepoolLinkRecord>(LINKS_TABLE_NAME, { fileId });
    return fixLinks(links.filter(({ component }) => component !== COPY));
  }

  async getComponentFiles(
    db: SQLiteDB,
    component: string,
    componentId?: ComponentId,
  ): Promise<CoreFilepoolLinkRecord[]> {
    const { sql, params } = componentCondition(component, componentId);
    return db.getRecordsSelect<CoreFilepoolLinkRecord>(LINKS_TABLE_NAME, sql, params).then(fixLinks);
  }

  /** Fails when the component has none. */
  async componentHasFiles(siteId: string, component: string, componentId?: ComponentId): Promise<void> {
    const { sql, params } = componentCondition(component, componentId);
    if (!(await (await this.db(siteId)).countRecordsSelect(LINKS_TABLE_NAME, sql, params))) {
      throw new CoreError("Component doesn't have files");
    }
  }

  async getFilesByComponent(
    siteId: string,
    component: string,
    componentId?: ComponentId,
  ): Promise<CoreFilepoolFileRecord[]> {
    const links = await this.getComponentFiles(await this.db(siteId), component, componentId);
    const files = await Promise.all(links.map(({ fileId }) => this.findFileInPool(siteId, fileId)));
    return files.filter((file) => file !== undefined);
  }

  /** In bytes, as the files lie on the disk. */
  async getFilesSizeByComponent(siteId: string, component: string, componentId?: ComponentId): Promise<number> {
    const files = await this.getFilesByComponent(siteId, component, componentId);
    const sizes = await Promise.all(
      files.map(async ({ path }) => (path && (await ignoreErrors(CoreFile.instance.getFileSize(path)))) || 0),
    );
    return sizes.reduce((sum, size) => sum + size, 0);
  }

  // Places

  /**
   * The file's place in the pool folder, relative to the file area.
   *
   * @param extension Without it, the file's row tells; an empty one adds nothing.
   */
  async getFilePath(siteId: string, fileId: string, extension?: string): Promise<string> {
    const ending = extension ?? (await this.findFileInPool(siteId, fileId))?.extension;
    return `${getFilepoolFolderPath(siteId)}/${nameOnDisk(fileId)}${ending ? `.${ending}` : ''}`;
  }

  async getFilePathByUrl(siteId: string, fileUrl: string): Promise<string> {
    return this.getFilePath(siteId, await this.idOfUrl(siteId, fileUrl));
  }

  /** The file's row tells only its latest place; its removal needs all of them. */
  async addCopy(siteId: string, fileId: string, path: string): Promise<void> {
    await (await this.db(siteId)).insertRecord(LINKS_TABLE_NAME, { fileId, component: COPY, componentId: path });
  }

  /** Where a copy of the file may lie: the place it was downloaded to, then the pool folder. */
  protected async possiblePaths(siteId: string, fileId: string): Promise<string[]> {
    const row = await this.findFileInPool(siteId, fileId);
    // A file that was stored elsewhere later has no extension in its row.
    const extension = row && (row.extension || CoreMimetypeUtils.instance.guessExtensionFromUrl(row.url));
    const poolPath = await this.getFilePath(siteId, fileId, extension ?? '');
    return [...new Set([row?.path || poolPath, poolPath])];
  }

  /** The stored copy; fails when it is gone from the disk. */
  async getStoredFile(siteId: string, fileId: string): Promise<DeviceFileEntry> {
    checkFileArea();
    const [first, second] = await this.possiblePaths(siteId, fileId);
    try {
      return await CoreFile.instance.getFile(first);
    } catch (error) {
      if (!second || !isNotFound(error)) {
        throw error;
      }
      return CoreFile.instance.getFile(second);
    }
  }

  async getInternalUrlById(siteId: string, fileId: string): Promise<string> {
    return (await this.getStoredFile(siteId, fileId)).toURL();
  }

  /** In the form that images and players load. */
  async getInternalSrcById(siteId: string, fileId: string): Promise<string> {
    return CoreFile.instance.convertFileSrc(await this.getInternalUrlById(siteId, fileId));
  }

  async getInternalUrlByPath(filePath: string): Promise<string> {
    checkFileArea();
    return (await CoreFile.instance.getFile(filePath)).toURL();
  }

  async getInternalUrlByUrl(siteId: string, fileUrl: string): Promise<string> {
    checkFileArea();
    return this.getInternalUrlById(siteId, await this.idOfUrl(siteId, fileUrl));
  }

  async getDirectoryUrlByUrl(siteId: string, fileUrl: string): Promise<string> {
    checkFileArea();
    const path = await this.getFilePath(siteId, await this.idOfUrl(siteId, fileUrl), '');
    return (await CoreFile.instance.getDir(path)).toURL();
  }

  /** The folder for the files of a package, relative to the file area. */
  async getPackageDirPathByUrl(siteId: string, url: string): Promise<string> {
    const { fileurl } = await this.fixPluginfileURL(siteId, url);
    const path = await this.getFilePath(siteId, getPackageDirNameByUrl(fileurl), '');

    // A package that was stored when the access key counted for the name must still be found.
    const oldPath = await this.getFilePath(siteId, getOldPackageDirNameByUrl(fileurl), '');
    if (oldPath !== path && !(await folderExists(path)) && (await folderExists(oldPath))) {
      return oldPath;
    }
    return path;
  }

  async getPackageDirUrlByUrl(siteId: string, url: string): Promise<string> {
    checkFileArea();
    return (await CoreFile.instance.getDir(await this.getPackageDirPathByUrl(siteId, url))).toURL();
  }

  // Too old files are fetched again when they are asked for next. Without a network they still serve.

  /** @param onlyUnknown Only files whose changes can't be noticed. */
  async invalidateAllFiles(siteId: string, onlyUnknown = true): Promise<void> {
    const where = onlyUnknown ? FILE_UPDATE_UNKNOWN_WHERE_CLAUSE : undefined;
    await (await this.db(siteId)).updateRecordsWhere(FILES_TABLE_NAME, { stale: 1 }, where);
  }

  async invalidateFileByUrl(siteId: string, fileUrl: string): Promise<void> {
    const fileId = await this.idOfUrl(siteId, fileUrl);
    await (await this.db(siteId)).updateRecords(FILES_TABLE_NAME, { stale: 1 }, { fileId });
  }

  async invalidateFilesByComponent(
    siteId: string,
    component: string,
    componentId?: ComponentId,
    onlyUnknown = true,
  ): Promise<void> {
    const db = await this.db(siteId);
    const links = await this.getComponentFiles(db, component, componentId);
    if (!links.length) {
      return;
    }
    const { sql, params } = db.getInOrEqual(links.map((link) => link.fileId));
    const where = `fileId ${sql}${onlyUnknown ? ` AND (${FILE_UPDATE_UNKNOWN_WHERE_CLAUSE})` : ''}`;
    await db.updateRecordsWhere(FILES_TABLE_NAME, { stale: 1 }, where, params);
  }

  // Removal

  /** Removes the file, its row, and its links to all components. */
  async removeFileById(siteId: string, fileId: string): Promise<void> {
    const db = await this.db(siteId);
    const url = (await this.findFileInPool(siteId, fileId))?.url;
    const copies = await db.getRecords<{ componentId: string }>(LINKS_TABLE_NAME, { fileId, component: COPY });
    const known = await this.possiblePaths(siteId, fileId);
    const paths = [...new Set([...known, ...copies.map(({ componentId }) => componentId)])];
    const links = await this.getFileLinks(siteId, fileId);

    // Rows first: a file without a row wastes space until it is fetched again, a row without a file is a false promise.
    await db.executeBatch([
      [`DELETE FROM ${FILES_TABLE_NAME} WHERE fileId = ?`, [fileId]],
      [`DELETE FROM ${LINKS_TABLE_NAME} WHERE fileId = ?`, [fileId]],
    ]);
    if (CoreFile.instance.isAvailable()) {
      await allPromises(paths.map((path) => removeFromDisk(path, getFilepoolFolderPath(siteId))));
    }

    notifyFileDeleted(siteId, fileId, links);
    if (url) {
      await ignoreErrors(CorePluginFile.instance.fileDeleted(url, paths[0], siteId));
    }
  }

  async removeFilesByComponent(siteId: string, component: string, componentId?: ComponentId): Promise<void> {
    const links = await this.getComponentFiles(await this.db(siteId), component, componentId);
    await Promise.all(links.map(({ fileId }) => this.removeFileById(siteId, fileId)));
  }

  /**
   * Removes what the site no longer has: files of the component that lie in the same places of the site as these, but are
   * none of them.
   *
   * @param current All that the places hold now.
   */
  async removeFormerFiles(
    siteId: string,
    current: readonly CoreWSFileRecord[],
    component: string,
    componentId?: ComponentId,
  ): Promise<void> {
    const fixed = await Promise.all(current.map(({ fileurl = '' }) => this.fixPluginfileURL(siteId, fileurl)));
    const ids = new Set(fixed.map(({ fileurl }) => getFileIdByUrl(fileurl)));
    const areas = new Set(fixed.map(({ fileurl }) => getFileArea(fileurl)));
    const stored = await this.getFilesByComponent(siteId, component, componentId);
    const former = stored.filter(
      ({ fileId, url }) => !ids.has(fileId) && getFileArea(url) && areas.has(getFileArea(url)),
    );
    await Promise.all(former.map(({ fileId }) => this.removeFileById(siteId, fileId)));
  }

  async removeFileByUrl(siteId: string, fileUrl: string): Promise<void> {
    await this.removeFileById(siteId, await this.idOfUrl(siteId, fileUrl));
  }
}

/** Disks take names of 255 bytes, an ending included: fewer than 90 letters in many scripts. The digest tells them apart. */
function nameOnDisk(fileId: string): string {
  const bytes = new TextEncoder().encode(fileId);
  const isShort = bytes.length <= 230;
  return isShort ? fileId : new TextDecoder().decode(bytes.subarray(0, 190), { stream: true }) + fileId.slice(-33);
}

function fixLinks(links: CoreFilepoolLinkRecord[]): CoreFilepoolLinkRecord[] {
  return links.map((link) => ({ ...link, componentId: fixComponentId(link.componentId) }));
}

function componentCondition(component: string, componentId?: ComponentId): SQLiteDBStatement {
  const id = fixComponentId(componentId);
  // Older rows hold an empty text in place of the id 0.
  return id === 0
    ? { sql: 'component = ? AND componentId IN (?, ?)', params: [component, id, ''] }
    : { sql: 'component = ? AND componentId = ?', params: [component, id] };
}

async function folderExists(path: string): Promise<boolean> {
  return CoreFile.instance.isAvailable() && !!(await ignoreErrors(CoreFile.instance.getDir(path)));
}

/** Takes along the folders that it leaves empty, up to that of the pool. */
async function removeFromDisk(path: string, poolFolder: string): Promise<void> {
  try {
    await CoreFile.instance.removeFile(path);
  } catch (error) {
    if (!isNotFound(error)) {
      throw error;
    }
  }
  let { directory } = splitDirectoryAndName(path);
  while (directory.startsWith(`${poolFolder}/`)) {
    const removal = CoreFile.instance.getDir(directory).then((folder) => folder.remove());
    // A folder that isn't empty refuses.
    if (!(await removal.then(() => true).catch(() => false))) {
      return;
    }
    directory = splitDirectoryAndName(directory).directory;
  }
}
