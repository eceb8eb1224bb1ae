import { FileError } from '@/device/file';

// The browser tells its failures apart by name. Its old numbers mean other things than ours: its 8 is our 1.
const CODES = new Map([
  ['NotFoundError', FileError.NOT_FOUND_ERR],
  ['SecurityError', FileError.SECURITY_ERR],
  ['NotAllowedError', FileError.SECURITY_ERR],
  ['AbortError', FileError.ABORT_ERR],
  ['NotReadableError', FileError.NOT_READABLE_ERR],
  // A name that no file can have, such as "..".
  ['TypeError', FileError.ENCODING_ERR],
  ['NoModificationAllowedError', FileError.NO_MODIFICATION_ALLOWED_ERR],
  ['InvalidStateError', FileError.INVALID_STATE_ERR],
  ['SyntaxError', FileError.SYNTAX_ERR],
  ['InvalidModificationError', FileError.INVALID_MODIFICATION_ERR],
  ['QuotaExceededError', FileError.QUOTA_EXCEEDED_ERR],
  ['TypeMismatchError', FileError.TYPE_MISMATCH_ERR],
]);

const MESSAGES = new Map([
  [FileError.NOT_FOUND_ERR, 'The file or folder was not found.'],
  [FileError.SECURITY_ERR, 'The browser does not allow access to its storage.'],
  [FileError.ABORT_ERR, 'The operation was stopped.'],
  [FileError.NOT_READABLE_ERR, 'The file cannot be read.'],
  [FileError.ENCODING_ERR, 'The name or address of the file is not valid.'],
  [FileError.NO_MODIFICATION_ALLOWED_ERR, 'The file is in use and cannot be changed.'],
  [FileError.INVALID_STATE_ERR, 'The file has changed in the meantime.'],
  [FileError.SYNTAX_ERR, 'The file system did not understand the request.'],
  [FileError.INVALID_MODIFICATION_ERR, 'The file or folder cannot be changed in this way.'],
  [FileError.QUOTA_EXCEEDED_ERR, 'There is not enough free space.'],
  [FileError.TYPE_MISMATCH_ERR, 'There is a folder where a file is needed, or the other way round.'],
  [FileError.PATH_EXISTS_ERR, 'The file or folder exists already.'],
]);

/** An entry of the wrong kind; the code has no name of its own. */
const WRONG_KIND = 13;

export function fileError(code: number): FileError {
  return new FileError(code, MESSAGES.get(code) ?? '');
}

export function isFileError(error: unknown, code: number): boolean {
  return error instanceof FileError && error.code === code;
}

export function notADirectory(): FileError {
  return new FileError(WRONG_KIND, 'input is not a directory');
}

export function notAFile(): FileError {
  return new FileError(WRONG_KIND, 'input is not a file');
}

/** Runs work on the browser's file system; its failures become ours, and unknown ones pass unchanged. */
export async function withFileErrors<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    const code = error instanceof Error && !(error instanceof FileError) ? CODES.get(error.name) : undefined;
    throw code === undefined ? error : fileError(code);
  }
}
