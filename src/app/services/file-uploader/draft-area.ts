import { CoreWSError } from '@/classes/errors';
import type { CoreSite } from '@/classes/site';
import { translatedError } from '@/classes/translated-error';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceFileEntry } from '@/device/file';
import { FileTransferError } from '@/device/file-transfer';
import type { CoreWSProgressCallback } from '@/services/ws/types';
import { getErrorMessageFromError } from '../utils/text/errors';
import { isFileEntry } from '../utils/utils/files';
import { isWebServiceError } from '../utils/utils/ws-errors';
import { CoreFileUploaderFile, keyOf, nameOf } from './files';

/** No upload ever gives this number, so this area is always empty. */
export const EMPTY_DRAFT = 1;

export interface CoreUploadOptions {
  /** The current site when absent. */
  siteId?: string;
  /** What the files belong to: those of the site are fetched first, and stay with its other downloads. */
  component?: string;
  componentId?: string | number;
  /** About the file that is on its way. */
  onProgress?: CoreWSProgressCallback;
  /** Called for a file of the device that the site doesn't take. The others are sent then; without it, nothing is. */
  onRefused?: (file: DeviceFileEntry, error: unknown) => void;
}

/**
 * The place of the site where the files of a form wait until the form is sent. It then replaces all files that were
 * there before, so the ones that stay have to be in it too.
 */
export class DraftArea {
  private readonly contents: Set<string>;

  /** @param itemId That of an area that the site made; 0 for a new one. */
  constructor(
    private readonly site: CoreSite,
    private itemId = 0,
    contents: readonly CoreFileUploaderFile[] = [],
  ) {
    this.contents = new Set(contents.map(keyOf));
  }

  /** Makes it hold exactly these files, and gives its number. */
  async fill(files: readonly CoreFileUploaderFile[], options: CoreUploadOptions): Promise<number> {
    const wanted = new Set(files.map(keyOf));
    if ([...this.contents].some((key) => !wanted.has(key))) {
      // Nothing can be taken out of an area.
      this.beginAnew();
    }
    for (const file of files) {
      const key = keyOf(file);
      if (!this.contents.has(key)) {
        try {
          this.itemId = await this.add(file, options);
        } catch (error) {
          if (options.onRefused && isFileEntry(file) && isWebServiceError(error)) {
            options.onRefused(file, error);
            continue;
          }
          // Perhaps only the reply was lost. The next attempt would leave the file there twice.
          this.beginAnew();
          throw error;
        }
        this.contents.add(key);
      }
    }
    return this.itemId || EMPTY_DRAFT;
  }

  private beginAnew(): void {
    this.itemId = 0;
    this.contents.clear();
  }

  private async add(file: CoreFileUploaderFile, options: CoreUploadOptions): Promise<number> {
    const url = isFileEntry(file) ? file.toURL() : await this.fetch(file, options);
    const folder = isFileEntry(file) ? undefined : file.filepath;
    const target = { itemId: this.itemId, fileName: nameOf(file), folder };
    return (await this.site.uploadFile(url, target, options.onProgress)).itemid;
  }

  /** A file that the site refuses won't come another time either: it refuses all that belongs together with it. */
  private async fetch(file: CoreWSFileRecord, { component, componentId }: CoreUploadOptions): Promise<string> {
    if (!this.site.canDownloadFiles()) {
      throw refusal(translatedError('core.cannotdownloadfiles').message);
    }
    const { CoreFilepool } = await import('../filepool');
    const { fileurl = '', timemodified } = file;
    try {
      const siteId = this.site.getId();
      return await CoreFilepool.instance.downloadUrl(siteId, fileurl, false, component, componentId, timemodified);
    } catch (error) {
      const reason = error instanceof FileTransferError ? error.body : undefined;
      throw isWebServiceError(reason) ? refusal(getErrorMessageFromError(reason)) : error;
    }
  }
}

/** With a code of its own: by that of the site, the place of the whole form would seem to be gone. */
function refusal(message?: string): CoreWSError {
  return new CoreWSError({ message, errorcode: 'filerefused' });
}
