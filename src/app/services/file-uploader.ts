import { Injectable } from '@angular/core';
import type { DeviceFileEntry } from '@/device/file';
import { CoreFile, CoreMimetypeUtils, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { CoreUploadOptions, DraftArea } from './file-uploader/draft-area';
import { CoreFileUploaderFile, isTemporary, keyOf, nameOf, pathOf } from './file-uploader/files';
import { CoreUnsentFile, CoreUnsentItem, UnsentFiles } from './file-uploader/unsent-files';
import { freeName, splitDirectoryAndName } from './file/paths';
import { isFileEntry } from './utils/utils/files';
import { KeyedLock } from './utils/utils/promises';

export type { CoreUploadOptions } from './file-uploader/draft-area';
export type { CoreFileUploaderFile } from './file-uploader/files';
export type { CoreUnsentFile, CoreUnsentItem } from './file-uploader/unsent-files';

/** The file types that a site accepts, for people and for file pickers. */
export interface CoreFileUploaderTypeList {
  info: { name?: string; extlist: string }[];
  mimetypes: string[];
}

/** The files that a user attaches, until they are sent. */
@Injectable({ providedIn: 'root' })
export class CoreFileUploaderProvider {
  private readonly unsent = new UnsentFiles();
  /** By site and number: areas that came with a form, and what they hold by now. */
  private readonly drafts = new Map<string, DraftArea>();
  private readonly draftLock = new KeyedLock();

  /** Whether files were added, removed, renamed or replaced. Their order doesn't count: a site sorts them itself. */
  areFileListDifferent(
    first: readonly CoreFileUploaderFile[] = [],
    second: readonly CoreFileUploaderFile[] = [],
  ): boolean {
    const keys = new Set(first.map(keyOf));
    return first.length !== second.length || second.some((file) => !keys.has(keyOf(file)));
  }

  /**
   * Deletes the copies that were made when the user picked files. Those of the site and those that wait for the network
   * stay.
   */
  async clearTmpFiles(files: readonly CoreFileUploaderFile[]): Promise<void> {
    const copies = files.filter((file): file is DeviceFileEntry => isFileEntry(file) && isTemporary(file));
    await Promise.allSettled(copies.map((copy) => CoreFile.instance.removeFileByFileEntry(copy)));
  }

  /** Renames a picked file when another of the form has its name: a site would rename one without a word. */
  async giveFreeName(file: DeviceFileEntry, others: readonly CoreFileUploaderFile[]): Promise<DeviceFileEntry> {
    const types = CoreMimetypeUtils.instance;
    const name = freeName(types.removeExtension(file.name), types.getFileExtension(file.name), others.map(nameOf));
    const path = pathOf(file);
    return name.toLowerCase() === file.name.toLowerCase()
      ? file
      : CoreFile.instance.moveFile(path, `${splitDirectoryAndName(path).directory}/${name}`);
  }

  // To the site

  /**
   * Uploads all files of a form into a new draft area and gives its number, which the site takes with the form. Those
   * of the site are uploaded again: the area replaces everything that was there.
   */
  async uploadFiles(files: readonly CoreFileUploaderFile[], options: CoreUploadOptions = {}): Promise<number> {
    return new DraftArea(await CoreSites.instance.getSite(options.siteId)).fill(files, options);
  }

  /** Gives nothing when the files are the original ones: without a draft area they stay as they are on the site. */
  async uploadChangedFiles(
    files: readonly CoreFileUploaderFile[],
    original: readonly CoreFileUploaderFile[],
    options: CoreUploadOptions = {},
  ): Promise<number | undefined> {
    return this.areFileListDifferent(files, original) ? this.uploadFiles(files, options) : undefined;
  }

  /**
   * For forms that came with a draft area: gives the area to send, which is another one when a file was removed. Can be
   * called again and again while the user edits; only what is new is uploaded.
   *
   * @param original What the area held when the form came.
   */
  async updateDraft(
    itemId: number,
    files: readonly CoreFileUploaderFile[],
    original: readonly CoreFileUploaderFile[],
    options: CoreUploadOptions = {},
  ): Promise<number> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const key = `${site.getId()}/${itemId}`;
    const area = this.drafts.get(key) ?? new DraftArea(site, itemId, original);
    this.drafts.set(key, area);
    return this.draftLock.run(key, () => area.fill(files, options));
  }

  // On the device, until there is a network

  /**
   * Keeps the files of a change on the device, in place of those that it had before.
   *
   * @param files The list of the form. From now on it holds the kept files, marked as `offline`.
   * @param store Stores the row of the change; what it is given can be written as JSON.
   */
  keepFiles<Result>(
    item: CoreUnsentItem,
    files: CoreFileUploaderFile[],
    store: (files: CoreUnsentFile[]) => Promise<Result>,
  ): Promise<Result> {
    return this.unsent.keep(item, files, store);
  }

  /** Moves kept files of a form back to where it had them before they were kept, and puts those into its list. */
  giveBackFiles(item: CoreUnsentItem, files: CoreFileUploaderFile[]): Promise<void> {
    return this.unsent.giveBack(item, files);
  }

  /** The files of a stored row, for a form or a list. */
  getKeptFiles(item: CoreUnsentItem, row: readonly CoreUnsentFile[] = []): Promise<CoreFileUploaderFile[]> {
    return this.unsent.find(item, row);
  }

  /** Uploads the files of a stored row as `uploadFiles` does. Remove them when the site has taken the whole change. */
  async uploadKeptFiles(
    item: CoreUnsentItem,
    row: readonly CoreUnsentFile[],
    options: CoreUploadOptions = {},
  ): Promise<number> {
    return this.uploadFiles(await this.unsent.findAll(item, row), { siteId: item.siteId, ...options });
  }

  /** For a change that was sent or given up. Call it after the row is gone. */
  removeKeptFiles(item: CoreUnsentItem): Promise<void> {
    return this.unsent.remove(item);
  }

  // Which files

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
