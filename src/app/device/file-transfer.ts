import type { DeviceFileEntry } from './file';

/** How far a transfer is. */
export interface DeviceTransferProgress {
  lengthComputable: boolean;
  /** Bytes so far. */
  loaded: number;
  /** Bytes expected; 0 when not known. */
  total: number;
}

export interface DeviceTransferOptions {
  headers?: Record<string, string>;
}

export interface DeviceUploadOptions extends DeviceTransferOptions {
  /** The form field that holds the file. */
  fileKey?: string;
  fileName?: string;
  mimeType?: string;
  httpMethod?: string;
  /** Further form fields. */
  params?: Record<string, unknown>;
  chunkedMode?: boolean;
}

export interface DeviceUploadResult {
  /** The size of the file. */
  bytesSent: number;
  responseCode: number;
  response: string;
  headers: Record<string, string>;
}

/** One transfer, made by `DeviceFileTransfer.create`. */
export interface DeviceTransfer {
  /** A second listener replaces the first. */
  onProgress(listener: (progress: DeviceTransferProgress) => void): void;

  /** Writes what the address gives into the file at `target`, an address inside the file system. */
  download(
    source: string,
    target: string,
    trustAllHosts?: boolean,
    options?: DeviceTransferOptions,
  ): Promise<DeviceFileEntry>;

  /** Completes for every HTTP status: the caller judges the answer. */
  upload(fileUrl: string, url: string, options?: DeviceUploadOptions): Promise<DeviceUploadResult>;

  abort(): void;
}

/** Downloads and uploads with progress. */
export abstract class DeviceFileTransfer {
  abstract create(): DeviceTransfer;
}

/** Why a transfer failed. */
export class FileTransferError {
  static readonly FILE_NOT_FOUND_ERR = 1;
  static readonly INVALID_URL_ERR = 2;
  static readonly CONNECTION_ERR = 3;
  static readonly ABORT_ERR = 4;
  static readonly NOT_MODIFIED_ERR = 5;

  constructor(
    readonly code: number,
    /** Where the bytes come from. It may hold a token: never log it. */
    readonly source: string,
    readonly target: string,
    /** 0 when there was no answer. */
    readonly http_status: number,
    /** The site's answer, parsed when it is JSON. */
    readonly body: unknown,
    readonly exception: string,
  ) {}
}
