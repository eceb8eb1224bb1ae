import { FileError } from '@/device/file';
import { FileTransferError } from '@/device/file-transfer';
import type { CoreWSDownloadResult, CoreWSProgressCallback } from '@/services/ws/types';
import { CoreWS } from '@/singletons/companions';

/** A transfer without a sign of life for so many ms counts as cut: a dead server would hold up the queue for ever. */
const SILENCE_LIMIT = 60000;

/** Fetches a file into the file area. */
export async function transferFile(
  url: string,
  path: string,
  addExtension: boolean,
  onProgress?: CoreWSProgressCallback,
  silenceLimit = SILENCE_LIMIT,
): Promise<CoreWSDownloadResult> {
  const silence = new AbortController();
  let timer = setTimeout(() => silence.abort(), silenceLimit);
  const watchedProgress: CoreWSProgressCallback = (event) => {
    clearTimeout(timer);
    timer = setTimeout(() => silence.abort(), silenceLimit);
    onProgress?.(event);
  };

  try {
    return await CoreWS.instance.downloadFile(url, path, addExtension, watchedProgress, silence.signal);
  } catch (error) {
    throw silence.signal.aborted
      ? new FileTransferError(FileTransferError.CONNECTION_ERR, url, path, 0, '', '')
      : error;
  } finally {
    clearTimeout(timer);
  }
}

/** Whether a download failed because the device has no room for the file. */
export function isStorageFull(error: unknown): boolean {
  return error instanceof FileTransferError
    ? error.exception.includes('EDQUOT')
    : error instanceof FileError && error.code === FileError.QUOTA_EXCEEDED_ERR;
}
