/*
 * Gets a file from the user, out of the browser's picker, a capture screen or a registered source,
 * and hands back an entry on the device. `selectFile` first settles the source, then fetches the
 * file and checks its size; `selectAndUploadFile` builds on it, sends the result and removes the
 * local copy. Picked files and those of other sources pass through `copy`, which checks size and
 * type before writing, while captures are opened where they were saved. A user who backs out is
 * reported as a `CoreCanceledError`, so callers can tell that from a failure.
 */
import { Injectable } from '@angular/core';
import { CoreCanceledError, CoreError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import type { DeviceFileEntry } from '@/device/file';
import { CoreApp, CoreDomUtils, CoreFile, CoreMimetypeUtils, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { ActionSheetController, Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { CoreCaptureFunction, captureScreen } from './capture';
import { CoreFileProvider } from './file';
import { CoreFileSource, fileSources } from './file-sources';
import { folderOfItsOwn } from './file-uploader/files';
import { isStorageFull } from './filepool/transfer';
import { ignoreErrors } from './utils/utils/promises';
import type { CoreWSUploadedFile } from './ws/types';

type CaptureType = Parameters<CoreCaptureFunction>[0];

/**
 * Either the word for the browser's picker, a kind of capture, or the registered source itself.
 * `getFile` tells them apart in that order.
 */
type Source = 'file' | CaptureType | CoreFileSource;

/**
 * `accepts` is compared with the beginning of the wanted types, and `text` is a translation key.
 */
const captureSources = [
  { capture: 'captureimage', accepts: 'image/', text: 'core.fileuploader.camera', icon: 'camera' },
  { capture: 'audio', accepts: 'audio/', text: 'core.fileuploader.audio', icon: 'mic' },
  { capture: 'video', accepts: 'video/', text: 'core.fileuploader.video', icon: 'videocam' },
] as const;

/** Lets the user choose or make a file to attach. */
@Injectable({ providedIn: 'root' })
export class CoreFileUploaderHelperProvider {
  /** The user is being asked where the file comes from. */
  private isAsking = false;

  /**
   * Completes with a copy that is the app's own.
   *
   * @param maxSize In bytes; absent, 0 or negative for any.
   * @param allowOffline Whether the file may wait for the network.
   */
  async selectFile(
    maxSize?: number,
    allowOffline?: boolean,
    mimetypes: readonly string[] = [],
  ): Promise<DeviceFileEntry> {
    if (!allowOffline && !CoreApp.instance.isOnline()) {
      throw new CoreError(Translate.instance.instant('core.fileuploader.errormustbeonlinetoupload'));
    }

    const limit = this.getMaxSize(maxSize);
    if (this.isAsking) {
      // A second tap, before there was something to see.
      throw new CoreCanceledError();
    }
    // Nothing is awaited between the check and this line, so two calls can't both get past it.
    this.isAsking = true;
    // Cleared after a cancel or an error as well, or else no further file could be chosen. It
    // covers the question about the source, not the picking that follows.
    const source = await this.chooseSource(mimetypes).finally(() => (this.isAsking = false));
    const entry = await this.getFile(source, limit, mimetypes);
    // Captures have not been measured before this point, unlike files that went through `copy`.
    // What is too large is deleted, since the caller gets no entry with which to do it.
    const { size } = await CoreFile.instance.getMetadata(entry);
    if (isTooLarge(size, limit)) {
      await CoreFile.instance.removeFileByFileEntry(entry);
      throw tooLarge(entry.name, limit);
    }
    return entry;
  }

  /**
   * Lets the user choose a file and sends it at once.
   *
   * @param use Puts it where it belongs: it lies in a draft area of its own, whose number is in `itemid`.
   */
  async selectAndUploadFile<Result>(
    use: (uploaded: CoreWSUploadedFile) => Promise<Result>,
    maxSize?: number,
    mimetypes: readonly string[] = [],
  ): Promise<Result> {
    // Fetched before the user chooses, so the file goes to the site where the action began.
    const site = await CoreSites.instance.getSite();
    const file = await this.selectFile(maxSize, false, mimetypes);
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      // Without `await`, the `finally` block would run while `use` is still busy, and the loading
      // message would go too early.
      return await use(await site.uploadFile(file.toURL(), { fileName: file.name }));
    } finally {
      void loading.dismiss();
      // Runs after a failure too. It is not waited for, and its errors are dropped, so they can't
      // hide the outcome of the upload.
      void ignoreErrors(CoreFile.instance.removeFileByFileEntry(file));
    }
  }

  /** The smaller one of an activity's limit and the site's, in bytes; 0 without any. */
  getMaxSize(maxSize = 0): number {
    const siteLimit = CoreSites.instance.getCurrentSite()?.getInfo()?.usermaxuploadfilesize ?? 0;
    // A limit of 0 or less means none and must not win as the smallest: 0 and 100 give 100. With
    // nothing left, `Math.min` would return Infinity, hence the explicit 0.
    const limits = [maxSize, siteLimit].filter((limit) => limit > 0);
    return limits.length ? Math.min(...limits) : 0;
  }

  private async getFile(source: Source, limit: number, mimetypes: readonly string[]): Promise<DeviceFileEntry> {
    if (source === 'file') {
      return this.copy(await pickFile(mimetypes), limit, mimetypes);
    }
    if (typeof source === 'object') {
      return this.copy(await (await source.pickFile(mimetypes)).file(), limit, mimetypes);
    }
    // `open` is set here because `chooseSource` offers captures only when it is.
    return CoreFile.instance.getExternalFile((await captureScreen.open!(source)).fullPath);
  }

  /**
   * Asks nothing when the picker is the sole possibility. Otherwise it shows a sheet whose buttons
   * carry the source as their `data`.
   */
  protected async chooseSource(mimetypes: readonly string[]): Promise<Source> {
    // With `image/png` wanted, the prefix `image/` matches and `video/` doesn't. An empty list
    // accepts all three.
    const accepted = (prefix: string): boolean =>
      !mimetypes.length || mimetypes.some((type) => type.startsWith(prefix));
    const captures = captureScreen.open
      ? captureSources.filter(({ capture, accepts }) => accepted(accepts) && this.canCapture(capture))
      : [];
    // The sources are asked at the same time. Each gives a list of one or none, and flattening
    // these keeps the order of registration.
    const offers = await Promise.all(
      Array.from(fileSources.values(), async (source) => ((await source.hasFiles(mimetypes)) ? [source] : [])),
    );
    const others = offers.flat();
    if (!captures.length && !others.length) {
      return 'file';
    }

    const translate = (key: string): string => Translate.instance.instant(key);
    const sheet = await ActionSheetController.instance.create({
      header: translate('core.fileuploader.uploadafile'),
      buttons: [
        { text: translate('core.fileuploader.file'), icon: 'folder', data: 'file' },
        ...captures.map(({ capture, text, icon }) => ({ text: translate(text), icon, data: capture })),
        ...others.map((source) => ({ text: translate(source.title), icon: source.icon, data: source })),
        { text: translate('core.cancel'), role: 'cancel' },
      ],
    });
    await sheet.present();
    const { data } = await sheet.onWillDismiss<Source>();
    // The cancel button carries no data, and neither does a sheet that is closed without a choice.
    if (!data) {
      throw new CoreCanceledError();
    }
    return data;
  }

  private canCapture(capture: CaptureType): boolean {
    return capture === 'captureimage' ? CoreApp.instance.canGetUserMedia() : CoreApp.instance.canRecordMedia();
  }

  /** The original may change or go before it is sent. */
  private async copy(file: File, maxSize: number | undefined, mimetypes: readonly string[]): Promise<DeviceFileEntry> {
    // Checked before the copy is written, so that an oversized file takes up no storage.
    if (isTooLarge(file.size, maxSize)) {
      throw tooLarge(file.name, maxSize);
    }
    // The extension decides; what the browser reports counts only when the extension gives no
    // type.
    const type =
      CoreMimetypeUtils.instance.getMimeType(CoreMimetypeUtils.instance.getFileExtension(file.name)) ?? file.type;
    if (mimetypes.length && !mimetypes.includes(type)) {
      throw new CoreError(Translate.instance.instant('core.fileuploader.invalidfiletype', { name: file.name }));
    }
    // It keeps its name, whatever was picked before.
    const folder = folderOfItsOwn(`${CoreFileProvider.TMPFOLDER}/uploads`);
    const name = await CoreFile.instance.getUniqueNameInFolder(folder, file.name);
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      // The `await` is what lets the `catch` below see a failed write.
      return await CoreFile.instance.writeFile(`${folder}/${name}`, file);
    } catch (error) {
      throw isStorageFull(error) ? translatedError('core.databases.noroom') : error;
    } finally {
      void loading.dismiss();
    }
  }
}

export class CoreFileUploaderHelper extends makeSingleton(CoreFileUploaderHelperProvider) {}

/**
 * A file of exactly the limit passes: with 100, a size of 100 is accepted and 101 is not.
 */
function isTooLarge(size: number, maxSize = 0): boolean {
  return maxSize > 0 && size > maxSize;
}

function tooLarge(name: string, maxSize?: number): CoreError {
  const size = CoreTextUtils.instance.bytesToSize(maxSize);
  return new CoreError(Translate.instance.instant('core.fileuploader.maxbytesfile', { name, size }));
}

function pickFile(mimetypes: readonly string[]): Promise<File> {
  const input = document.createElement('input');
  input.type = 'file';
  // This is a hint to the browser, which may still let the user pick something else, so `copy`
  // checks the type again.
  input.accept = mimetypes.join();
  return new Promise((resolve, reject) => {
    // The listeners are in place before the click, because an answer may arrive while `click` is
    // still running.
    input.addEventListener('change', () =>
      input.files?.[0] ? resolve(input.files[0]) : reject(new CoreCanceledError()),
    );
    input.addEventListener('cancel', () => reject(new CoreCanceledError()));
    input.click();
  });
}
