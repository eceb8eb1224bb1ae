import { Injectable } from '@angular/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceEntry } from '@/device/file';
import { CoreFile } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { describeType, translateGroupName } from './mimetype/description';
import { embedMarkup } from './mimetype/embed';
import { cleanExtension, iconPath, lastPiece, withoutParameters } from './mimetype/names';
import { FileTypeTables, loadFileTypeTables } from './mimetype/tables';
import { ucFirst } from './text/format';
import { isFileEntry } from './utils/files';

/** The MIME types and the extensions of a family of files. */
export interface CoreMimetypeGroupInfo {
  mimetypes: string[];
  extensions: string[];
}

/** `getEmbeddedHtml` writes into the file what it found out. */
export type CoreEmbeddableFile = (CoreWSFileRecord | DeviceEntry) & { mimetype?: string; embedType?: string };

/** Shown by the web view's own elements. */
const embeddableGroups = ['web_image', 'web_video', 'web_audio'];

/** Kinds of MIME types that have a picture of their own. */
const typesWithIcon = ['video', 'text', 'image', 'document', 'audio'];

/** File extensions and MIME types. */
@Injectable({ providedIn: 'root' })
export class CoreMimetypeUtilsProvider {
  /** Until then no type is known. The start of the client waits for it. */
  readonly ready: Promise<void>;

  protected tables: FileTypeTables = { extToMime: new Map(), mimeToExt: new Map() };
  protected readonly groupsMimeInfo = new Map<string, CoreMimetypeGroupInfo>();
  protected readonly logger = CoreLogger.getInstance('CoreMimetypeUtilsProvider');

  readonly cleanExtension = cleanExtension;

  constructor() {
    this.ready = loadFileTypeTables().then((tables) => {
      this.tables = tables;
    });
  }

  // Extensions of names

  /** The known extension of a file's name or path, in lower case. */
  getFileExtension(filename: string): string | undefined {
    const piece = lastPiece(filename);
    return piece === undefined ? undefined : this.onlyKnown(cleanExtension(piece), 'Get');
  }

  /** The known extension at the end of an address, in lower case. */
  guessExtensionFromUrl(fileUrl: string): string | undefined {
    const candidate = lastPiece(fileUrl)?.split('?', 1)[0];
    return candidate && /^[a-z0-9]+$/.test(candidate) ? this.onlyKnown(candidate, 'Guess') : undefined;
  }

  protected onlyKnown(extension: string, asked: 'Get' | 'Guess'): string | undefined {
    if (this.getMimeType(extension)) {
      return extension;
    }
    this.logger.warn(`${asked} file extension: Not valid extension ${extension}`);
    return undefined;
  }

  /** The path without its last extension, and without all that stands behind it; unknown extensions stay. */
  removeExtension(path: string): string {
    const extension = lastPiece(path);
    return extension !== undefined && this.getMimeType(extension) ? path.slice(0, path.lastIndexOf('.')) : path;
  }

  // Types

  getMimeType(extension: string | undefined): string | undefined {
    return this.recordOf(extension)?.type;
  }

  protected recordOf(extension: string | undefined): ReturnType<FileTypeTables['extToMime']['get']> {
    return this.tables.extToMime.get(cleanExtension(extension) ?? '');
  }

  /** The extension for a new file of this type: the one in its address when the type allows that. */
  getExtension(mimetype: string | undefined, url?: string): string | undefined {
    const type = withoutParameters(mimetype);
    if (type === 'application/x-forcedownload' || type === 'application/forcedownload') {
      return url ? this.guessExtensionFromUrl(url) : undefined;
    }
    const extensions = this.getExtensions(type);
    if (extensions.length > 1 && url) {
      const guessed = this.guessExtensionFromUrl(url);
      if (guessed && extensions.includes(guessed)) {
        return guessed;
      }
    }
    return extensions[0];
  }

  getExtensions(mimetype: string | undefined): readonly string[] {
    return this.tables.mimeToExt.get(withoutParameters(mimetype)) ?? [];
  }

  /** What kind of thing it is: "archive", "audio", "image", "math" or "video". */
  getExtensionType(extension: string): string | undefined {
    return this.recordOf(extension)?.string;
  }

  /** The kind of the first extension of this type that has one. */
  getMimetypeType(mimetype: string): string | undefined {
    return this.getExtensions(mimetype)
      .map((extension) => this.getExtensionType(extension))
      .find((type) => type);
  }

  // Groups

  isExtensionInGroup(extension: string | undefined, groups: readonly string[]): boolean {
    return !!this.recordOf(extension)?.groups?.some((group) => groups.includes(group));
  }

  /** Whether the web view's own elements show such a file, without a frame. */
  canBeEmbedded(extension: string | undefined): boolean {
    return this.isExtensionInGroup(extension, embeddableGroups);
  }

  /** Collects what belongs to a group, for `getGroupMimeInfo`. */
  fillGroupMimeInfo(group: string): void {
    const members = [...this.tables.extToMime].filter(([, record]) => record.groups?.includes(group));
    this.groupsMimeInfo.set(group, {
      mimetypes: [...new Set(members.map(([, record]) => record.type))],
      extensions: members.map(([extension]) => extension),
    });
  }

  getGroupMimeInfo(group: string): CoreMimetypeGroupInfo;
  getGroupMimeInfo(group: string, field: keyof CoreMimetypeGroupInfo): string[];
  getGroupMimeInfo(group: string, field?: keyof CoreMimetypeGroupInfo): CoreMimetypeGroupInfo | string[] {
    if (!this.groupsMimeInfo.has(group)) {
      this.fillGroupMimeInfo(group);
    }
    const info = this.groupsMimeInfo.get(group) as CoreMimetypeGroupInfo;
    return field ? info[field] : info;
  }

  getTranslatedGroupName(name: string): string {
    return translateGroupName(name);
  }

  // Pictures

  /** Looks the extension up as it is: clean it first. */
  getExtensionIconName(extension: string): string | undefined {
    const record = this.tables.extToMime.get(extension);
    const kind = record?.type.split('/', 1)[0];
    return record?.icon ?? typesWithIcon.find((type) => type === kind);
  }

  getExtensionIcon(extension: string): string {
    return iconPath(this.getExtensionIconName(extension) ?? 'unknown');
  }

  getFileIcon(filename: string): string {
    return this.getExtensionIcon(this.getFileExtension(filename) ?? '');
  }

  getMimetypeIcon(mimetype: string): string {
    const name = this.getExtensions(mimetype)
      .map((extension) => this.getExtensionIconName(extension))
      .find((icon) => icon);
    return iconPath(name ?? 'unknown');
  }

  getFileIconForType(type: string): string {
    return iconPath(type);
  }

  getFolderIcon(): string {
    return iconPath('folder');
  }

  // What the user sees

  /** The name of a file's type in the user's language. A text is a MIME type. */
  getMimetypeDescription(obj: DeviceEntry | CoreWSFileRecord | string, capitalise?: boolean): string {
    const filename = typeof obj === 'string' ? '' : nameOf(obj);
    const ownExtension = filename ? this.getFileExtension(filename) : undefined;
    const given = typeof obj === 'string' ? obj : isFileEntry(obj) ? '' : obj.mimetype;
    const mimetype = given || this.getMimeType(ownExtension);
    if (!mimetype) {
      return '';
    }
    const extension = ownExtension ?? this.getExtension(mimetype);
    const description = describeType(mimetype, extension, this.getMimetypeType(mimetype));
    return capitalise ? ucFirst(description) : description;
  }

  /** HTML that shows the file itself; empty for a type that can't be shown like this. */
  getEmbeddedHtml(file: CoreEmbeddableFile, path?: string): string {
    const filename = nameOf(file);
    const isEntry = isFileEntry(file);
    const given = isEntry ? undefined : file.mimetype;
    const extension = given ? this.getExtension(given) : this.getFileExtension(filename);
    file.mimetype = given || this.getMimeType(extension);

    if (!extension || !file.mimetype || !this.canBeEmbedded(extension)) {
      return '';
    }
    file.embedType = this.getExtensionType(extension);
    const source = path || (isEntry ? file.toURL() : file.fileurl);
    return embedMarkup(file.embedType, source ? CoreFile.instance.convertFileSrc(source) : '', filename, file.mimetype);
  }
}

function nameOf(file: DeviceEntry | CoreWSFileRecord): string {
  return (isFileEntry(file) ? file.name : file.filename) ?? '';
}
