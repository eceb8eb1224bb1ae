import { translatedError } from '@/classes/translated-error';
import { CoreApp, CoreFile, CoreMimetypeUtils, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { maskSecrets } from '@/singletons/mask';
import { FileOpener, WebIntent } from '@/singletons/platform';
import { safeDecodeURIComponent } from '../text/uri';
import { ignoreErrors } from './promises';

const logger = CoreLogger.getInstance('CoreUtilsProvider');

/** Opens a file of the device in another app. */
export async function openFile(path: string): Promise<void> {
  const nativePath = CoreFile.instance.unconvertFileSrc(path);
  const extension = CoreMimetypeUtils.instance.getFileExtension(nativePath);
  const mimetype = CoreMimetypeUtils.instance.getMimeType(extension) ?? '';

  if (mimetype === 'text/html' && CoreApp.instance.isAndroid()) {
    // Other apps would show the page without the files that it embeds.
    CoreUtils.instance.openInApp(nativePath);
    return;
  }

  try {
    // The opener finds no file under an escaped name.
    await FileOpener.instance.open(safeDecodeURIComponent(nativePath), mimetype);
  } catch (error) {
    logger.error(`Error opening file ${maskSecrets(nativePath)} with mimetype ${mimetype}`, describe(error));
    throw translatedError(
      !extension || /[/\\]/.test(extension) ? 'core.erroropenfilenoextension' : 'core.erroropenfilenoapp',
    );
  }
}

/** Opens a file of a site while it is being read, without storing it. */
export async function openOnlineFile(url: string): Promise<void> {
  if (!CoreApp.instance.isAndroid()) {
    CoreUtils.instance.openInApp(url);
    return;
  }

  const type = await ignoreErrors(getMimeTypeFromUrl(url));
  if (!type) {
    throw translatedError('core.erroropenfilenoextension');
  }
  try {
    await WebIntent.instance.startActivity({ action: WebIntent.instance.ACTION_VIEW, url, type });
  } catch (error) {
    logger.error(`Error opening online file ${maskSecrets(url)} with mimetype ${type}`, describe(error));
    throw translatedError('core.erroropenfilenoapp');
  }
}

/** The platform's errors repeat the address, with its token. */
function describe(error: unknown): string {
  return maskSecrets(error instanceof Error ? error.message : String(JSON.stringify(error)));
}

/** From the ending of the address, else from the site; empty when neither tells. Never fails. */
export async function getMimeTypeFromUrl(url: string): Promise<string> {
  // The ending first: sites report wrong types for some files.
  const extension = CoreMimetypeUtils.instance.guessExtensionFromUrl(url);
  const type = CoreMimetypeUtils.instance.getMimeType(extension);
  return type ?? (await ignoreErrors(CoreWS.instance.getRemoteFileMimeType(url))) ?? '';
}
