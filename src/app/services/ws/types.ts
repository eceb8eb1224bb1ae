import type { DeviceFileEntry } from '@/device/file';
import type { DeviceTransferProgress } from '@/device/file-transfer';

/** The arguments of a web-service function. */
export type CoreWSArguments = object;

export type CoreWSReplyType = 'object' | 'number' | 'boolean' | 'string';

/** The options of one web-service call. Give each call a record of its own: the defaults are written into it. */
export interface CoreWSCallPreSets {
  siteUrl: string;
  wsToken?: string;
  /** The kind of value that the function answers with; "object" when absent, which includes lists. */
  typeExpected?: CoreWSReplyType;
  /** False when the function may answer with nothing. */
  responseExpected?: boolean;
  /** Strip the characters that the site cannot store. */
  cleanUnicode?: boolean;
  /** AJAX calls: use the script for callers that are not signed in. */
  noLogin?: boolean;
  /** AJAX calls with `noLogin`: send a GET. */
  useGet?: boolean;
}

export interface CoreWSHttpOptions {
  method: 'get' | 'post' | 'head';
  /** The body of a POST: a record, or any JSON value with the serializer "json". */
  data?: unknown;
  /** The query of a GET. */
  params?: Record<string, string | number | boolean>;
  headers?: Record<string, string>;
  serializer?: 'json';
  /** "json" when absent. */
  responseType?: 'json' | 'text';
  /** Milliseconds; 0 waits without end. */
  timeout?: number;
}

/** Headers of a reply, found whatever the case of their names. */
export interface CoreWSHttpHeaders {
  get(name: string): string | null;
}

export interface CoreWSHttpResponse<Body = unknown> {
  body: Body;
  headers: CoreWSHttpHeaders;
  status: number;
  statusText: string;
  url: string;
}

export type CoreWSProgressCallback = (progress: DeviceTransferProgress) => void;

/** A stored file, and where and with which extension it was stored in the end. */
export type CoreWSDownloadResult = DeviceFileEntry & {
  /** Relative to the app's file area. */
  path: string;
  extension: string;
};

export interface CoreWSUploadOptions {
  /** "draft" when absent. */
  fileArea?: string;
  /** The draft area to add to; 0 makes a new one. */
  itemId?: number;
  /** The file's folder inside the area, with a slash at both ends; "/" when absent. */
  folder?: string;
  fileKey?: string;
  fileName?: string;
  mimeType?: string;
}

/** The site's record of a file that was uploaded. */
export interface CoreWSUploadedFile {
  itemid: number;
  filename: string;
  filepath?: string;
  filearea?: string;
  component?: string;
  contextid?: number;
  userid?: number;
  author?: string;
  license?: string;
  url?: string;
}
