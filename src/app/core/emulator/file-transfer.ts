import { type DeviceFileEntry, FileError } from '@/device/file';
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
import { splitDirectoryAndName } from '@/services/file/paths';
import { CoreFile, CoreMimetypeUtils } from '@/singletons/companions';
import { File } from '@/singletons/platform';
import type { FileMock } from './file';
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
    const { directory, name } = splitDirectoryAndName(target);
    const content = this.fetchFile(source, target, options.headers);
    content.catch(() => undefined);
    try {
      // The file is opened while the site answers: for a small one both take as long.
      return await (File.instance as FileMock).writeFile(directory, decodeURIComponent(name), content, {
        replace: true,
      });
    } catch (error) {
      // Nobody wants the rest.
      this.fetching.abort();
      if (isFileError(error, FileError.QUOTA_EXCEEDED_ERR)) {
        // The name by which a device tells that its storage is full.
        throw new FileTransferErrorMock(UNKNOWN_ERR, source, target, 0, '', 'EDQUOT');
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

  /** What belongs in the file. Fails for everything else that a site may answer. */
  private async fetchFile(
    source: string,
    target: string,
    givenHeaders?: Record<string, string>,
  ): Promise<Download['content']> {
    const { url, headers } = takeOutCredentials(source, givenHeaders);
    this.source = source;
    this.target = target;
    let answer: Response;
    let reply: Download;
    try {
      // Not by way of the browser's cache: it keeps addresses too, with the user's key in them, beyond signing out.
      answer = await fetch(url, { headers, cache: 'no-store', signal: this.fetching.signal });
      reply = await readInPieces(answer, (progress) => this.progressListener?.(progress));
    } catch {
      throw this.isAborted ? this.abortError() : new FileTransferErrorMock(UNKNOWN_ERR, source, target, 0, '', '');
    }
    if (!answer.ok || (await isRefusal(source, reply))) {
      const body = (await parseResponse(reply)) || answer.statusText;
      throw new FileTransferErrorMock(UNKNOWN_ERR, source, target, answer.status, body, '');
    }
    return reply.content;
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
  type: string;
  size: number;
  content: Blob | Uint8Array<ArrayBuffer>;
}

/** In bytes. Browsers move what is handed over as a blob to the disk. */
const PIECE = 4_000_000;

/** A large reply never lies in memory whole. One that comes in one piece is given as it came: a blob of it takes time. */
async function readInPieces(
  { body, headers }: Response,
  listener: (progress: DeviceTransferProgress) => void,
): Promise<Download> {
  const total = Number(headers.get('content-length'));
  const type = headers.get('content-type') ?? '';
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
  if (!pieces.length && chunks.length === 1) {
    return { type, size: loaded, content: chunks[0] };
  }
  keep();
  return { type, size: loaded, content: new Blob(pieces) };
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
async function isRefusal(source: string, reply: Download): Promise<boolean> {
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
async function parseResponse({ content }: Download): Promise<unknown> {
  return parseJSON<unknown>(await new Response(content).text(), '');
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
