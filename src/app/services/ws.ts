import { Injectable } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import { CoreApp } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { NativeHttp, Platform } from '@/singletons/platform';
import { performAjax } from './ws/ajax';
import { sendHTTPRequest } from './ws/http';
import { CoreWSOngoingCalls } from './ws/ongoing-calls';
import { CoreWSRemoteFiles } from './ws/remote-files';
import { CoreWSRest } from './ws/rest';
import { requestTimeout } from './ws/timeout';
import type { CoreWSTransfers } from './ws/transfers';
import type {
  CoreWSCallPreSets,
  CoreWSDownloadResult,
  CoreWSHttpOptions,
  CoreWSHttpResponse,
  CoreWSProgressCallback,
  CoreWSUploadOptions,
  CoreWSUploadedFile,
} from './ws/types';
import { convertValuesToString } from './ws/values';

export type * from './ws/types';

/** Talks to the web services of sites. It knows no site: each call brings the address and the token. */
@Injectable({ providedIn: 'root' })
export class CoreWSProvider {
  protected readonly logger = CoreLogger.getInstance('CoreWSProvider');
  protected readonly rest = new CoreWSRest(this.logger);
  protected readonly ongoingCalls = new CoreWSOngoingCalls();
  protected readonly remoteFiles = new CoreWSRemoteFiles(this.ongoingCalls);

  /**
   * A copy of the arguments with every value as text, as sites expect them. With `stripUnicode` the texts lose the
   * characters that the site cannot store; null when that leaves one of them blank.
   */
  readonly convertValuesToString = convertValuesToString;

  /** The time-out, in milliseconds, of a request that starts now. */
  readonly getRequestTimeout = requestTimeout;

  constructor() {
    void this.init();
  }

  protected async init(): Promise<void> {
    await Platform.instance.ready();
    if (CoreApp.instance.isIOS()) {
      NativeHttp.instance.setHeader('*', 'User-Agent', navigator.userAgent);
    }
  }

  /** Calls one function of a site with the token of a user. The arguments are those of `convertValuesToString`. */
  call<Reply = unknown>(method: string, data: object | undefined, preSets: CoreWSCallPreSets): Promise<Reply> {
    return this.rest.call(method, data, preSets) as Promise<Reply>;
  }

  /** Like `call`, but takes plain values, and nothing else runs until the reply is there. */
  syncCall<Reply = unknown>(method: string, data: object | undefined, preSets: CoreWSCallPreSets): Reply {
    return this.rest.syncCall(method, data, preSets) as Reply;
  }

  /** Calls one of the functions that a site offers before anyone has signed in. Takes plain values. */
  callAjax<Reply = unknown>(method: string, data: object, preSets: CoreWSCallPreSets): Promise<Reply> {
    const params = { methodname: method, args: data };
    return this.ongoingCalls.share('ajax', preSets?.siteUrl, params, () =>
      performAjax(method, data, preSets),
    ) as Promise<Reply>;
  }

  /** New code makes the CoreError itself. */
  createFakeWSError(message: string, needsTranslate?: boolean, translateParams?: object): CoreError {
    return needsTranslate ? translatedError(message, translateParams) : new CoreError(message);
  }

  /** Any HTTP request. A status outside 2xx fails, with the status in the error. */
  sendHTTPRequest<Body = unknown>(url: string, options: CoreWSHttpOptions): Promise<CoreWSHttpResponse<Body>> {
    return sendHTTPRequest(url, options) as Promise<CoreWSHttpResponse<Body>>;
  }

  performHead(url: string): Promise<CoreWSHttpResponse> {
    return this.remoteFiles.performHead(url);
  }

  /** Empty when the server doesn't tell. Never fails. */
  getRemoteFileMimeType(url: string, ignoreCache?: boolean): Promise<string> {
    return this.remoteFiles.getRemoteFileMimeType(url, ignoreCache);
  }

  /** In bytes; -1 when the server doesn't tell. Never fails. */
  getRemoteFileSize(url: string): Promise<number> {
    return this.remoteFiles.getRemoteFileSize(url);
  }

  /** Whether a HEAD request succeeds. Never fails. */
  urlWorks(url: string): Promise<boolean> {
    return this.remoteFiles.urlWorks(url);
  }

  async getText(url: string): Promise<string> {
    const { body } = await sendHTTPRequest(url, { method: 'get', responseType: 'text' });
    if (typeof body !== 'string') {
      throw new Error('Error reading content');
    }
    return body;
  }

  /**
   * Downloads into the file area. A file that is already there stays until the new one is complete.
   *
   * @param path Relative to the file area.
   * @param addExtension Mend the extension by what the server says the file is.
   */
  async downloadFile(
    url: string,
    path: string,
    addExtension?: boolean,
    onProgress?: CoreWSProgressCallback,
    onArrival?: () => void,
  ): Promise<CoreWSDownloadResult> {
    return (await this.transfers()).downloadFile(url, path, addExtension, onProgress, onArrival);
  }

  /** Uploads one file into a draft area of the user. */
  async uploadFile(
    filePath: string,
    options: CoreWSUploadOptions,
    preSets: CoreWSCallPreSets,
    onProgress?: CoreWSProgressCallback,
  ): Promise<CoreWSUploadedFile> {
    return (await this.transfers()).uploadFile(filePath, options, preSets, onProgress);
  }

  /** No first screen waits for them. */
  protected async transfers(): Promise<CoreWSTransfers> {
    const { CoreWSTransfers } = await import('./ws/transfers');
    return new CoreWSTransfers(this.remoteFiles, this.logger);
  }
}
