import { CoreError, CoreWSError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import type { DeviceFileEntry } from '@/device/file';
import { DeviceTransfer, FileTransferError } from '@/device/file-transfer';
import { CoreApp, CoreFile, CoreMimetypeUtils } from '@/singletons/companions';
import type { CoreLogger } from '@/singletons/logger';
import { maskSecrets } from '@/singletons/mask';
import { FileTransfer } from '@/singletons/platform';
import { splitDirectoryAndName } from '../file/paths';
import { parseJSON } from '../utils/text/json';
import { ignoreErrors } from '../utils/utils/promises';
import type { CoreWSRemoteFiles } from './remote-files';
import { isRecord } from './reply';
import type {
  CoreWSCallPreSets,
  CoreWSDownloadResult,
  CoreWSProgressCallback,
  CoreWSUploadOptions,
  CoreWSUploadedFile,
} from './types';

/** Names with one of these say little about the file: online documents are converted on their way out. */
const DOUBTFUL_EXTENSIONS = ['gdoc', 'gsheet', 'gslides', 'gdraw', 'php'];
/** A transfer without a sign of life for so many ms counts as cut: a dead connection would hold it up for ever. */
const SILENCE_LIMIT = 120_000;

/** By these a site says that it doesn't know the type: then the file's own name tells more. */
const TYPES_OF_ANYTHING = [
  'document/unknown',
  'application/octet-stream',
  'application/x-forcedownload',
  'application/forcedownload',
];

/** Moves files between sites and the device. */
export class CoreWSTransfers {
  constructor(
    protected readonly remoteFiles: CoreWSRemoteFiles,
    protected readonly logger: CoreLogger,
  ) {}

  async downloadFile(
    url: string,
    path: string,
    addExtension?: boolean,
    onProgress?: CoreWSProgressCallback,
    onArrival?: () => void,
  ): Promise<CoreWSDownloadResult> {
    this.logger.debug('Downloading file', maskSecrets(url), path, addExtension);
    if (!CoreApp.instance.isOnline()) {
      throw translatedError('core.networkerrormsg');
    }

    try {
      // A failed transfer leaves half a file behind. Here it cannot harm a copy that is stored already.
      const temporaryPath = `${path}.tmp`;
      const { directory, name } = splitDirectoryAndName(temporaryPath);
      const folder = await (directory ? CoreFile.instance.createDir(directory) : CoreFile.instance.getDir(''));
      // The transfer makes the file; to make it before would take as long as a small one itself.
      const temporaryUrl = folder.toURL().replace(/\/?$/, '/') + encodeURIComponent(name);
      let file: DeviceFileEntry;
      try {
        file = await runTransfer((transfer) => transfer.download(url, temporaryUrl), onProgress);
      } catch (error) {
        await ignoreErrors(CoreFile.instance.removeFile(temporaryPath));
        throw error;
      }
      onArrival?.();

      const target = addExtension ? await this.fixExtension(url, path) : { path, extension: '' };
      const entry = await file.moveTo(folder, splitDirectoryAndName(target.path).name);
      this.logger.debug(
        `Success downloading file ${maskSecrets(url)} to ${target.path} with extension ${target.extension}`,
      );
      return Object.assign(entry, target) as CoreWSDownloadResult;
    } catch (error) {
      this.logger.error(`Error downloading ${maskSecrets(url)} to ${path}`, describeFailure(error));
      throw error;
    }
  }

  protected async fixExtension(url: string, path: string): Promise<{ path: string; extension: string }> {
    const mimetypes = CoreMimetypeUtils.instance;
    const extension = mimetypes.getFileExtension(path) ?? '';
    if (extension && !DOUBTFUL_EXTENSIONS.includes(extension)) {
      return { path, extension };
    }

    const mimetype = await this.remoteFiles.getRemoteFileMimeType(url);
    const remoteExtension = TYPES_OF_ANYTHING.includes(mimetype)
      ? endingOf(url)
      : mimetypes.getExtension(mimetype, url);
    if (!remoteExtension || (extension && mimetype === 'application/json')) {
      return { path, extension };
    }
    const name = extension ? mimetypes.removeExtension(path) : path;
    // An earlier copy of the file may have told the path, with its ending.
    const isComplete = name.endsWith(`.${remoteExtension}`);
    return { path: isComplete ? name : `${name}.${remoteExtension}`, extension: remoteExtension };
  }

  async uploadFile(
    filePath: string,
    options: CoreWSUploadOptions,
    preSets: CoreWSCallPreSets,
    onProgress?: CoreWSProgressCallback,
  ): Promise<CoreWSUploadedFile> {
    this.logger.debug(`Trying to upload file: ${filePath}`);
    if (!filePath || !options || !preSets) {
      throw new CoreError('Invalid options passed to upload file.');
    }
    if (!CoreApp.instance.isOnline()) {
      throw translatedError('core.networkerrormsg');
    }

    const { fileArea, itemId, folder = '/', ...fileOptions } = options;
    const place = folder === '/' ? {} : { filepath: folder };
    const uploadOptions = {
      ...fileOptions,
      httpMethod: 'POST',
      params: { token: preSets.wsToken, filearea: fileArea || 'draft', itemid: itemId || 0, ...place },
      chunkedMode: false,
      headers: { Connection: 'close' },
    };

    try {
      const { response, responseCode } = await runTransfer(
        (transfer) => transfer.upload(filePath, `${preSets.siteUrl}/webservice/upload.php`, uploadOptions),
        onProgress,
      );
      if (responseCode >= 400 && responseCode < 500 && !parseJSON(response, null)) {
        // The server itself refuses it, before the site could say why: mostly since it is too large.
        throw new CoreWSError({
          errorcode: 'uploadrefused',
          message: translatedError('core.fileuploader.refused').message,
        });
      }
      const file = this.checkUploadReply(response);
      this.logger.debug('Successfully uploaded file', filePath);
      return file;
    } catch (error) {
      this.logger.error('Error while uploading file', filePath, describeFailure(error));
      throw error instanceof CoreError ? error : translatedError('core.serverconnection');
    }
  }

  protected checkUploadReply(text: string): CoreWSUploadedFile {
    const reply = parseJSON<unknown>(text, null, () =>
      this.logger.error('Error parsing response from upload', maskSecrets(text)),
    );
    if (reply === null) {
      throw translatedError('core.errorinvalidresponse');
    }
    if (!reply) {
      throw translatedError('core.serverconnection');
    }
    if (!isRecord(reply)) {
      this.logger.warn(`Upload file: Response of type "${typeof reply}" received, expecting "object"`);
      throw translatedError('core.errorinvalidresponse');
    }
    if ('exception' in reply) {
      throw new CoreWSError(reply);
    }

    const first = Array.isArray(reply) ? (reply as unknown[])[0] : reply;
    if (isRecord(first) && 'error' in first) {
      throw new CoreWSError({ errorcode: String(first.errortype), message: String(first.error) });
    }
    // Without a stored file there was no upload, whatever the status said.
    if (!Array.isArray(reply) || !isRecord(first)) {
      throw translatedError('core.errorinvalidresponse');
    }
    return first as unknown as CoreWSUploadedFile;
  }
}

async function runTransfer<Result>(
  start: (transfer: DeviceTransfer) => Promise<Result>,
  onProgress?: CoreWSProgressCallback,
): Promise<Result> {
  const transfer = FileTransfer.instance.create();
  let isCut = false;
  const giveUp = (): void => {
    isCut = true;
    transfer.abort();
  };
  let silence = setTimeout(giveUp, SILENCE_LIMIT);
  transfer.onProgress((progress) => {
    clearTimeout(silence);
    silence = setTimeout(giveUp, SILENCE_LIMIT);
    onProgress?.(progress);
  });

  try {
    return await start(transfer);
  } catch (error) {
    throw isCut ? new FileTransferError(FileTransferError.CONNECTION_ERR, '', '', 0, '', '') : error;
  } finally {
    clearTimeout(silence);
  }
}

/** Of the file's name, in lower case; also one that no table knows. */
function endingOf(url: string): string | undefined {
  const { pathname, searchParams } = new URL(url);
  return /\.([a-z0-9]{1,10})$/i.exec(searchParams.get('file') ?? pathname)?.[1].toLowerCase();
}

/** Failed transfers carry the whole address, with its token. Only their code and status may be written down. */
function describeFailure(error: unknown): unknown {
  if (isRecord(error) && 'http_status' in error) {
    return { code: error.code, status: error.http_status };
  }
  return error instanceof Error ? maskSecrets(error.message) : undefined;
}
