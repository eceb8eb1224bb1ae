import { DeviceFileEntry, FileError } from '@/device/file';
import {
  DeviceFileTransfer,
  DeviceTransfer,
  DeviceTransferOptions,
  DeviceTransferProgress,
  DeviceUploadOptions,
  DeviceUploadResult,
  FileTransferError,
} from '@/device/file-transfer';
import { parseJSON } from '@/services/utils/text/json';
import { CoreFile, CoreMimetypeUtils } from '@/singletons/companions';
import { isFileError } from './file-errors';

/** What every failure but an abort gets in a browser, which doesn't tell them apart. */
const UNKNOWN_ERR = -1;

/** Why a transfer failed in a browser. */
export class FileTransferErrorMock extends FileTransferError {}

/** Downloads and uploads as requests of the browser. */
export class FileTransferMock extends DeviceFileTransfer {
  create(): FileTransferObjectMock {
    return new FileTransferObjectMock();
  }
}

/** One transfer. */
export class FileTransferObjectMock implements DeviceTransfer {
  protected request?: XMLHttpRequest;
  protected source = '';
  protected target = '';
  protected fail?: (reason: unknown) => void;
  protected isAborted = false;
  protected readonly fetching = new AbortController();
  protected progressListener?: (progress: DeviceTransferProgress) => void;

  onProgress(listener: (progress: DeviceTransferProgress) => void): void {
    this.progressListener = listener;
  }

  /** `trustAllHosts` changes nothing: the address carries a token, so certificates are always checked. */
  async download(
    source: string,
    target: string,
    _trustAllHosts?: boolean,
    options: DeviceTransferOptions = {},
  ): Promise<DeviceFileEntry> {
    const { url, headers } = takeOutCredentials(source, options.headers);
    const { status, statusText, reply } = await this.fetch(url, headers, source, target);
    if (status < 200 || status >= 300 || (await isRefusal(source, reply))) {
      const body = await parseResponse(reply);
      throw new FileTransferErrorMock(UNKNOWN_ERR, source, target, status, body || statusText, '');
    }

    try {
      return await CoreFile.instance.writeFile(CoreFile.instance.removeBasePath(target), reply);
    } catch (error) {
      if (isFileError(error, FileError.QUOTA_EXCEEDED_ERR)) {
        // The name by which a device tells that its storage is full.
        throw new FileTransferErrorMock(UNKNOWN_ERR, source, target, status, '', 'EDQUOT');
      }
      throw error;
    }
  }

  async upload(fileUrl: string, address: string, options: DeviceUploadOptions = {}): Promise<DeviceUploadResult> {
    const { url, headers } = takeOutCredentials(address, options.headers);
    const entry = await CoreFile.instance.getFile(fileUrl);
    const file = await CoreFile.instance.getFileObjectFromFileEntry(entry);

    const form = new FormData();
    for (const [name, value] of Object.entries(options.params ?? {})) {
      form.append(name, String(value));
    }
    form.append('file', file, options.fileName || file.name);

    const request = new XMLHttpRequest();
    request.open(options.httpMethod?.toUpperCase() === 'PUT' ? 'PUT' : 'POST', url);
    setHeaders(request, uploadHeaders(headers));
    request.upload.onprogress = (event) => this.progressListener?.(event);

    await this.run(request, fileUrl, address, form);
    return {
      bytesSent: file.size,
      responseCode: request.status,
      response: request.responseText,
      headers: getHeadersAsObject(request),
    };
  }

  abort(): void {
    // An upload reads its file first. It must not begin after that.
    this.isAborted = true;
    this.request?.abort();
    this.fetching.abort();
    this.fail?.(this.abortError());
  }

  /** Not by way of the browser's cache: it keeps addresses too, with the user's key in them, beyond signing out. */
  private async fetch(url: string, headers: Record<string, string>, source: string, target: string): Promise<Download> {
    this.source = source;
    this.target = target;
    try {
      const answer = await fetch(url, { headers, cache: 'no-store', signal: this.fetching.signal });
      const reply = await readInPieces(answer, (progress) => this.progressListener?.(progress));
      return { status: answer.status, statusText: answer.statusText, reply };
    } catch {
      throw this.isAborted ? this.abortError() : new FileTransferErrorMock(UNKNOWN_ERR, source, target, 0, '', '');
    }
  }

  private abortError(): FileTransferErrorMock {
    return new FileTransferErrorMock(FileTransferError.ABORT_ERR, this.source, this.target, 0, '', '');
  }

  /** Sends the request and waits for the whole reply, whatever its status. */
  protected run(request: XMLHttpRequest, source: string, target: string, body?: FormData): Promise<void> {
    return new Promise((resolve, reject) => {
      this.request = request;
      this.source = source;
      this.target = target;
      this.fail = reject;
      if (this.isAborted) {
        reject(this.abortError());
        return;
      }
      request.onload = () => resolve();
      request.onerror = () =>
        reject(new FileTransferErrorMock(UNKNOWN_ERR, source, target, request.status, request.statusText, ''));
      request.send(body);
    });
  }
}

interface Download {
  status: number;
  statusText: string;
  reply: Blob;
}

/** In bytes. Browsers move what is handed over as a blob to the disk. */
const PIECE = 4_000_000;

/** A large reply never lies in memory whole. */
async function readInPieces(
  { body, headers }: Response,
  listener: (progress: DeviceTransferProgress) => void,
): Promise<Blob> {
  const total = Number(headers.get('content-length'));
  const pieces: Blob[] = [];
  let chunks: Uint8Array<ArrayBuffer>[] = [];
  let [loaded, kept] = [0, 0];
  const keep = (): void => {
    pieces.push(new Blob(chunks));
    chunks = [];
    kept = loaded;
  };
  for (let reader = body?.getReader(), next = await reader?.read(); reader && next?.value; next = await reader.read()) {
    chunks.push(next.value);
    loaded += next.value.length;
    listener({ lengthComputable: total >= loaded, loaded, total });
    if (loaded - kept > PIECE) {
      keep();
    }
  }
  keep();
  return new Blob(pieces, { type: headers.get('content-type') ?? '' });
}

/** Browsers refuse addresses with a user name and password in them; the site gets these as a header. */
function takeOutCredentials(
  url: string,
  headers: Record<string, string> = {},
): { url: string; headers: Record<string, string> } {
  const credentials = /^https?:\/\/([^:@/]+(?::[^@/]*)?)@/.exec(url)?.[1];
  return credentials
    ? { url: url.replace(`${credentials}@`, ''), headers: { ...headers, Authorization: `Basic ${btoa(credentials)}` } }
    : { url, headers };
}

/**
 * The browser names the multipart type itself; with any other the site doesn't find the token among the fields. And sites
 * let other origins send only the usual headers: a single one more, and nothing can be uploaded.
 */
function uploadHeaders(headers: Record<string, string>): Record<string, string> {
  const ownOfBrowser = ['content-type', 'content-disposition', 'connection'];
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !ownOfBrowser.includes(name.toLowerCase())));
}

function setHeaders(request: XMLHttpRequest, headers: Record<string, string>): void {
  for (const [name, value] of Object.entries(headers)) {
    request.setRequestHeader(name, value);
  }
}

/** Some sites refuse a file with the status of a success. The reason must not be stored in the file's place. */
async function isRefusal(source: string, reply: Blob): Promise<boolean> {
  if (!source.includes('pluginfile.php')) {
    return false;
  }
  if (reply.type.startsWith('text/html')) {
    const expected = CoreMimetypeUtils.instance.getMimeType(CoreMimetypeUtils.instance.guessExtensionFromUrl(source));
    // Online documents are converted on their way out, perhaps to a page.
    return !!expected && !/^text|html|google-apps/.test(expected);
  }
  if (!reply.type.startsWith('application/json') || reply.size > 10_000) {
    return false;
  }
  const body = await parseResponse(reply);
  return typeof body === 'object' && body !== null && 'errorcode' in body && 'error' in body;
}

/** What a site says in JSON; empty for anything else. */
async function parseResponse(reply: Blob): Promise<unknown> {
  return parseJSON<unknown>(await reply.text(), '');
}

function getHeadersAsObject(request: XMLHttpRequest): Record<string, string> {
  const headers: Record<string, string> = {};
  for (const line of request.getAllResponseHeaders().split('\n')) {
    const colon = line.indexOf(':');
    if (colon !== -1) {
      headers[line.slice(0, colon)] = line.slice(colon + 1).trim();
    }
  }
  return headers;
}
