import { Injectable } from '@angular/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceFileEntry } from '@/device/file';
import { CoreFile, CoreMimetypeUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { isFileEntry } from './utils/utils/files';

/** A file of the site, or one of the device that is to be sent. `offline` ones wait on the device for the network. */
export type CoreFileUploaderFile = (CoreWSFileRecord | DeviceFileEntry) & { offline?: boolean };

/** The file types that a site accepts, for people and for file pickers. */
export interface CoreFileUploaderTypeList {
  info: { name?: string; extlist: string }[];
  mimetypes: string[];
}

/** The files that a user attaches, until they are sent. */
@Injectable({ providedIn: 'root' })
export class CoreFileUploaderProvider {
  /** Whether files were added, removed or renamed. */
  areFileListDifferent(
    first: readonly CoreFileUploaderFile[] = [],
    second: readonly CoreFileUploaderFile[] = [],
  ): boolean {
    return first.length !== second.length || first.some((file, index) => nameOf(file) !== nameOf(second[index]));
  }

  /** Deletes the copies that were made when the user picked files. Files that wait for the network stay. */
  async clearTmpFiles(files: readonly CoreFileUploaderFile[]): Promise<void> {
    const copies = files.filter((file): file is DeviceFileEntry => isFileEntry(file) && !file.offline);
    await Promise.allSettled(copies.map((copy) => CoreFile.instance.removeFileByFileEntry(copy)));
  }

  /** Reads what a site accepts: extensions, MIME types and names of groups, in any mixture. */
  prepareFiletypeList(acceptedTypes = ''): CoreFileUploaderTypeList {
    const info: CoreFileUploaderTypeList['info'] = [];
    const mimetypes = new Set<string>();
    const extlist = (extensions: readonly string[]): string => extensions.map((extension) => `.${extension}`).join(' ');
    const types = CoreMimetypeUtils.instance;

    for (const type of acceptedTypes
      .toLowerCase()
      .split(/[\s,;:"']+/)
      .filter((part) => part && part !== '*')) {
      if (type.includes('/')) {
        info.push({ name: types.getMimetypeDescription(type), extlist: extlist(types.getExtensions(type)) });
        mimetypes.add(type);
        continue;
      }
      const group = type.startsWith('.') ? undefined : types.getGroupMimeInfo(type);
      if (group?.mimetypes.length) {
        info.push({ name: types.getTranslatedGroupName(type), extlist: extlist(group.extensions) });
        group.mimetypes.forEach((mimetype) => mimetypes.add(mimetype));
        continue;
      }
      const extension = type.replace(/^[.*]+/, '');
      const mimetype = types.getMimeType(extension);
      info.push({ name: mimetype && types.getMimetypeDescription(mimetype), extlist: extlist([extension]) });
      if (mimetype) {
        mimetypes.add(mimetype);
      }
    }
    return { info, mimetypes: [...mimetypes] };
  }
}

export class CoreFileUploader extends makeSingleton(CoreFileUploaderProvider) {}

function nameOf(file: CoreFileUploaderFile): string | undefined {
  return isFileEntry(file) ? file.name : file.filename;
}
