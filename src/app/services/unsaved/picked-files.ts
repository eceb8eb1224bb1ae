import type { DeviceFileEntry } from '@/device/file';
import { CoreFile } from '@/singletons/companions';
import { PICKED, folderOfItsOwn, pathOf } from '../file-uploader/files';
import { folderOf } from '../file-uploader/unsent-files';
import { isFileEntry } from '../utils/utils/files';
import { ignoreErrors } from '../utils/utils/promises';

/** What the user has picked for a form and not saved yet. Like the form's texts it outlives the app. */
export class CorePickedFiles {
  private readonly folder: string;

  /** @param form Tells the form from all others of the site. */
  constructor(siteId: string, form: string) {
    this.folder = folderOf({ component: PICKED, id: form, siteId });
  }

  /** Gives the file where it lies from now on; on a full device where it was. */
  async keep(file: DeviceFileEntry): Promise<DeviceFileEntry> {
    if (pathOf(file).startsWith(`${this.folder}/`)) {
      return file;
    }
    const target = `${folderOfItsOwn(this.folder)}/${file.name}`;
    return (await ignoreErrors(CoreFile.instance.moveFile(pathOf(file), target))) ?? file;
  }

  /** What is left of a form that was never saved, in the order in which it was picked. */
  async find(): Promise<DeviceFileEntry[]> {
    const folders = (await ignoreErrors(CoreFile.instance.getDirectoryContents(this.folder))) ?? [];
    const found = folders
      .sort((a, b) => (a.name < b.name ? -1 : 1))
      .map(({ name }) => ignoreErrors(CoreFile.instance.getDirectoryContents(`${this.folder}/${name}`)));
    return (await Promise.all(found)).flatMap((entries) => entries ?? []).filter(isFileEntry) as DeviceFileEntry[];
  }

  /** The form was saved or given up. */
  async remove(): Promise<void> {
    await ignoreErrors(CoreFile.instance.removeDir(this.folder));
  }
}
