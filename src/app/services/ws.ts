import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import type {
  CoreWSArguments,
  CoreWSCallPreSets,
  CoreWSHttpOptions,
  CoreWSHttpResponse,
  CoreWSProgressCallback,
  CoreWSUploadOptions,
  CoreWSUploadedFile,
} from './ws/types';

export type * from './ws/types';

/** A stored file, and what its extension turned out to be. */
export interface CoreWSDownloadResult {
  /** Relative to the app's file area. */
  path: string;
  extension: string;
  toURL(): string;
}

/** Talks to the web services of sites. It knows no site: each call brings the address and the token. */
@Injectable({ providedIn: 'root' })
export class CoreWSProvider {
  /** Calls one function of a site with the token of a user. The arguments are those of `convertValuesToString`. */
  call<Reply = unknown>(_method: string, _data: CoreWSArguments, _preSets: CoreWSCallPreSets): Promise<Reply> {
    throw new Error('not written yet');
  }

  /** Calls one of the functions that a site offers before anyone has signed in. Takes plain values. */
  callAjax<Reply = unknown>(_method: string, _data: CoreWSArguments, _preSets: CoreWSCallPreSets): Promise<Reply> {
    throw new Error('not written yet');
  }

  /** Like `call`, but nothing else runs until the reply is there. Only for callers that cannot wait. */
  syncCall<Reply = unknown>(_method: string, _data: CoreWSArguments, _preSets: CoreWSCallPreSets): Reply {
    throw new Error('not written yet');
  }

  /** A copy with every leaf as text, as sites expect it; nothing when stripping leaves a text blank. */
  convertValuesToString<Data extends object>(_data: Data, _stripUnicode?: boolean): Data | null {
    throw new Error('not written yet');
  }

  /** The time-out, in milliseconds, of a request that starts now. */
  getRequestTimeout(): number {
    throw new Error('not written yet');
  }

  /** New code makes the CoreError itself. */
  createFakeWSError(_message: string, _needsTranslate?: boolean, _translateParams?: object): CoreError {
    throw new Error('not written yet');
  }

  /** Any HTTP request. A status outside 2xx fails, with the status in the error. */
  sendHTTPRequest<Body = unknown>(_url: string, _options: CoreWSHttpOptions): Promise<CoreWSHttpResponse<Body>> {
    throw new Error('not written yet');
  }

  performHead(_url: string): Promise<CoreWSHttpResponse<string>> {
    throw new Error('not written yet');
  }

  /** Empty when the server doesn't tell. Never fails. */
  getRemoteFileMimeType(_url: string, _ignoreCache?: boolean): Promise<string> {
    throw new Error('not written yet');
  }

  /** In bytes; -1 when the server doesn't tell. Never fails. */
  getRemoteFileSize(_url: string): Promise<number> {
    throw new Error('not written yet');
  }

  /** Whether a HEAD request succeeds. Never fails. */
  urlWorks(_url: string): Promise<boolean> {
    throw new Error('not written yet');
  }

  getText(_url: string): Promise<string> {
    throw new Error('not written yet');
  }

  /**
   * Downloads into the file area. A file that is already there stays until the new one is complete.
   *
   * @param path Relative to the file area.
   * @param addExtension Mend the extension by what the server says the file is.
   * @param signal Aborts the transfer.
   */
  downloadFile(
    _url: string,
    _path: string,
    _addExtension?: boolean,
    _onProgress?: CoreWSProgressCallback,
    _signal?: AbortSignal,
  ): Promise<CoreWSDownloadResult> {
    throw new Error('not written yet');
  }

  /** Uploads one file into a draft area of the user. */
  uploadFile(
    _filePath: string,
    _options: CoreWSUploadOptions,
    _preSets: CoreWSCallPreSets,
    _onProgress?: CoreWSProgressCallback,
    _signal?: AbortSignal,
  ): Promise<CoreWSUploadedFile> {
    throw new Error('not written yet');
  }
}
