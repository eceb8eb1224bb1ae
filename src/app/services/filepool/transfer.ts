import { FileError } from '@/device/file';
import { FileTransferError } from '@/device/file-transfer';

/** Whether a download failed because the device has no room for the file. */
export function isStorageFull(error: unknown): boolean {
  return error instanceof FileTransferError
    ? error.exception.includes('EDQUOT')
    : error instanceof FileError && error.code === FileError.QUOTA_EXCEEDED_ERR;
}
