/*
 * Reads type, size and existence of a remote file from the answer to a HEAD request. All three go
 * through `performHead`, so questions about one address that overlap share a request; only the
 * type is also cached.
 */
import { sendHTTPRequest } from './http';
import type { CoreWSOngoingCalls } from './ongoing-calls';
import type { CoreWSHttpResponse } from './types';

/** What a server tells about a file without sending it. */
export class CoreWSRemoteFiles {
  protected readonly mimeTypeCache = new Map<string, string>();

  constructor(protected readonly ongoingCalls: CoreWSOngoingCalls) {}

  performHead(url: string): Promise<CoreWSHttpResponse> {
    return this.ongoingCalls.share('head', url, undefined, () =>
      sendHTTPRequest(url, { method: 'head', responseType: 'text' }),
    );
  }

  async getRemoteFileMimeType(url: string, ignoreCache = false): Promise<string> {
    const known = this.mimeTypeCache.get(url);
    // An empty type is stored too but counts as unknown here, so the server is asked again.
    if (known && !ignoreCache) {
      return known;
    }
    try {
      const { headers } = await this.performHead(url);
      // 'text/html; charset=utf-8' gives 'text/html'.
      const mimeType = (headers.get('Content-Type') ?? '').split(';')[0];
      this.mimeTypeCache.set(url, mimeType);
      return mimeType;
    } catch {
      return '';
    }
  }

  async getRemoteFileSize(url: string): Promise<number> {
    try {
      const { headers } = await this.performHead(url);
      // A missing header parses to NaN, which turns into -1.
      return parseInt(headers.get('Content-Length') ?? '', 10) || -1;
    } catch {
      return -1;
    }
  }

  async urlWorks(url: string): Promise<boolean> {
    try {
      const { status } = await this.performHead(url);
      return status >= 200 && status < 300;
    } catch {
      return false;
    }
  }
}
