import { Injectable } from '@angular/core';
import type { DeviceEntry, DeviceFileEntry } from '@/device/file';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreEvents } from '@/singletons/events';
import { CoreFile, CoreMimetypeUtils, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

const FOLDER = 'sharedfiles';

/** The files that other apps handed over, each for an account. */
@Injectable({ providedIn: 'root' })
export class CoreSharedFilesProvider {
  /**
   * The files and folders of a folder: folders first, each by name. None when nothing was ever shared.
   *
   * @param path From the account's folder on.
   * @param mimetypes Of files; folders are always there.
   */
  async getSiteSharedFiles(
    siteId = CoreSites.instance.getCurrentSiteId(),
    path = '',
    mimetypes: readonly string[] = [],
  ): Promise<DeviceEntry[]> {
    const contents = CoreFile.instance.getDirectoryContents(folderOf(siteId, path));
    const entries = (await ignoreErrors(contents)) ?? [];
    return entries
      .filter((entry) => entry.isDirectory || !mimetypes.length || mimetypes.includes(typeOf(entry.name)))
      .sort((a, b) => Number(a.isFile) - Number(b.isFile) || a.name.localeCompare(b.name));
  }

  /** The name under which a file can be stored without replacing one: its own if that is free. */
  async getNames(name: string, siteId: string): Promise<{ own: string; free: string }> {
    const own = CoreTextUtils.instance.removeSpecialCharactersForFiles(name).replace(/^\.+$/, '_');
    const names = (await this.getSiteSharedFiles(siteId)).map((entry) => entry.name.toLowerCase());
    const free = names.includes(own.toLowerCase())
      ? await CoreFile.instance.getUniqueNameInFolder(folderOf(siteId), own)
      : own;
    return { own, free };
  }

  /** Stores a file. One that has its name already is replaced. */
  async storeFileInSite(content: Blob, name: string, siteId: string): Promise<DeviceFileEntry> {
    const file = await CoreFile.instance.writeFile(`${folderOf(siteId)}/${name}`, content);
    CoreEvents.trigger(CoreEvents.FILE_SHARED, { name }, siteId);
    return file;
  }
}

export class CoreSharedFiles extends makeSingleton(CoreSharedFilesProvider) {}

/** Account and path may come from the address of a page: they must not lead out of the folder. */
function folderOf(siteId: string, path = ''): string {
  const parts = path.split('/').filter((part) => part && !/^\.+$/.test(part));
  return [CoreFile.instance.getSiteFolder(siteId.replace(/\W/g, '')), FOLDER, ...parts].join('/');
}

function typeOf(name: string): string {
  const types = CoreMimetypeUtils.instance;
  return types.getMimeType(types.getFileExtension(name)) ?? '';
}
