import { translatedError } from '@/classes/translated-error';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceFileEntry } from '@/device/file';
import { isNotFound } from '@/device/file';
import { CoreFile, CoreSites } from '@/singletons/companions';
import { CoreFileProvider } from '../file';
import { splitDirectoryAndName } from '../file/paths';
import { isFileEntry } from '../utils/utils/files';
import { KeyedLock, ignoreErrors } from '../utils/utils/promises';
import { CoreFileUploaderFile, folderOfItsOwn, isTemporary, pathOf } from './files';

/** The change that files belong to. */
export interface CoreUnsentItem {
  component: string;
  /** Tells the changes of the component apart. */
  id: string | number;
  /** The current site when absent. */
  siteId?: string;
}

/** A file as the row of an unsent change names it: one of the site, or one that lies in the change's own folder. */
export type CoreUnsentFile = CoreWSFileRecord | { path: string };

/** In bytes. */
const LARGE = 20_000_000;

/** Files that wait on the device until the change that they belong to is sent. */
export class UnsentFiles {
  private readonly lock = new KeyedLock();

  /**
   * Keeps the files of a change in place of those that it had before. At every moment the stored row names files that
   * are there.
   *
   * @param files From now on it holds the kept files, marked as `offline`.
   * @param store Stores the row with these files.
   */
  keep<Result>(
    item: CoreUnsentItem,
    files: CoreFileUploaderFile[],
    store: (files: CoreUnsentFile[]) => Promise<Result>,
  ): Promise<Result> {
    const folder = folderOf(item);
    return this.lock.run(folder, async () => {
      const taken = new Map<DeviceFileEntry, DeviceFileEntry>();
      const row: CoreUnsentFile[] = [];
      let result: Result;
      try {
        for (const file of [...files]) {
          if (!isFileEntry(file)) {
            row.push({ ...file });
            continue;
          }
          let path = pathOf(file);
          if (!path.startsWith(`${folder}/`)) {
            const kept = await take(file, folderOfItsOwn(folder));
            taken.set(file, Object.assign(kept, { offline: true }));
            path = pathOf(kept);
          }
          row.push({ path: path.slice(folder.length + 1) });
        }
        result = await store(row);
      } catch (error) {
        await giveBack(taken);
        throw error;
      }

      // The user may have changed the list meanwhile.
      files.forEach((file, index) => (files[index] = taken.get(file as DeviceFileEntry) ?? file));
      await Promise.all([...taken.keys()].filter(isTemporary).map(removeFormer));
      await removeOthers(folder, row);
      return result;
    });
  }

  /** The files of a stored row, for a form or a list. Leaves out what is no longer on the device. */
  async find(item: CoreUnsentItem, row: readonly CoreUnsentFile[]): Promise<CoreFileUploaderFile[]> {
    const files = row.map((file) =>
      find(item, file).catch((error: unknown) => {
        if (!isNotFound(error)) {
          throw error;
        }
        return undefined;
      }),
    );
    return (await Promise.all(files)).filter((file) => file !== undefined);
  }

  /** The same, but fails when one is missing: what is sent must be all that the user handed in. */
  findAll(item: CoreUnsentItem, row: readonly CoreUnsentFile[]): Promise<CoreFileUploaderFile[]> {
    return Promise.all(
      row.map((file) =>
        find(item, file).catch((error: unknown) => {
          if (!isNotFound(error)) {
            throw error;
          }
          const { name } = splitDirectoryAndName('path' in file ? file.path : '');
          throw translatedError('core.fileuploader.filemissing', { name });
        }),
      ),
    );
  }

  /** The change is gone, but its form goes on with the files in this list. */
  giveBack(item: CoreUnsentItem, files: CoreFileUploaderFile[]): Promise<void> {
    const folder = folderOf(item);
    return this.lock.run(folder, async () => {
      for (const [index, file] of files.entries()) {
        if (isFileEntry(file) && pathOf(file).startsWith(`${folder}/`)) {
          const place = folderOfItsOwn(`${CoreFileProvider.TMPFOLDER}/uploads`);
          files[index] = await CoreFile.instance.moveFile(pathOf(file), `${place}/${file.name}`);
        }
      }
    });
  }

  /** For a change that was sent or given up. Never fails. */
  async remove(item: CoreUnsentItem): Promise<void> {
    const folder = folderOf(item);
    await this.lock.run(folder, () => ignoreErrors(CoreFile.instance.removeDir(folder)));
  }
}

/** Where the files of a change lie. */
export function folderOf({ component, id, siteId = CoreSites.instance.getCurrentSiteId() }: CoreUnsentItem): string {
  // Ids can come from a site, and must not lead to another folder.
  const names = [component, String(id)].map((name) => name.replace(/[^\w-]/g, '_'));
  return [CoreFile.instance.getUnsentFolder(siteId), ...names].join('/');
}

async function find(item: CoreUnsentItem, file: CoreUnsentFile): Promise<CoreFileUploaderFile> {
  if (!('path' in file)) {
    return file;
  }
  return Object.assign(await CoreFile.instance.getFile(`${folderOf(item)}/${file.path}`), { offline: true });
}

/** Should the app be closed before the row is stored, the form still has its files. */
async function take(file: DeviceFileEntry, folder: string): Promise<DeviceFileEntry> {
  const target = `${folder}/${file.name}`;
  const copy = (): Promise<DeviceFileEntry> => CoreFile.instance.copyFile(pathOf(file), target);
  if (!isTemporary(file)) {
    return copy();
  }
  // The app's own copy moves where there is no room for both: a film would not fit on a full device twice.
  const isLarge = (await CoreFile.instance.getSize(file)) > LARGE;
  return (isLarge ? undefined : await ignoreErrors(copy())) ?? CoreFile.instance.moveFile(pathOf(file), target);
}

/** One that has moved is gone already. */
async function removeFormer(file: DeviceFileEntry): Promise<void> {
  await ignoreErrors(CoreFile.instance.removeFile(pathOf(file)));
}

/** The form still has them, and the user will try again. */
async function giveBack(taken: ReadonlyMap<DeviceFileEntry, DeviceFileEntry>): Promise<void> {
  for (const [file, kept] of taken) {
    const [from, to] = [pathOf(kept), pathOf(file)];
    await ignoreErrors<unknown>(
      isTemporary(file) ? CoreFile.instance.moveFile(from, to) : CoreFile.instance.removeFile(from),
    );
  }
}

async function removeOthers(folder: string, row: readonly CoreUnsentFile[]): Promise<void> {
  const used = new Set(row.map((file) => ('path' in file ? file.path.split('/')[0] : '')));
  const folders = (await ignoreErrors(CoreFile.instance.getDirectoryContents(folder))) ?? [];
  const others = folders.filter(({ name }) => !used.has(name));
  await Promise.all(others.map(({ name }) => ignoreErrors(CoreFile.instance.removeDir(`${folder}/${name}`))));
}
