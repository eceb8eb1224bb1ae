/*
 * Turns Node's raw HTTP messages into plain request values and writes plain reply values back to
 * the connection. A request is built once its whole body has arrived, so code that receives one
 * can read form fields and cookies from it without waiting. Replies are simple objects, built by
 * the small helpers here or by hand, and nothing reaches the client until `send` merges their
 * headers with the defaults and streams the body. The functions share no changing state.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Content } from './content.ts';
import { bytes } from './content.ts';
import { SiteError } from './errors.ts';

/** One HTTP request to a site, read whole. */
export interface SiteRequest {
  readonly method: string;
  /** Below the site's address, still encoded: "/login/token.php". */
  readonly path: string;
  readonly query: URLSearchParams;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Buffer;
  /** The site's address as the caller used it, without a slash at its end. */
  readonly root: string;
}

export interface Reply {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string | readonly string[]>>;
  readonly body?: string | Buffer | Content;
}

/**
 * 400 MiB; a body of exactly this size still passes.
 */
const MOST_BODY = 400 * 1024 * 1024;

export async function readRequest(message: IncomingMessage, root: string, address: string): Promise<SiteRequest> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of message as AsyncIterable<Buffer>) {
    // Counted before the chunk is kept, so an oversized upload stops here instead of filling
    // memory.
    size += chunk.length;
    if (size > MOST_BODY) throw new Error('The request is too large');
    chunks.push(chunk);
  }
  // "/a?b=1" is cut at 2: the path is "/a", and `URLSearchParams` drops the question mark that
  // leads "?b=1".
  const cut = address.indexOf('?');
  const headers = Object.entries(message.headers).map(([name, value]) => [name, String(value)] as const);
  return {
    method: message.method ?? 'GET',
    path: (cut < 0 ? address : address.slice(0, cut)) || '/',
    query: new URLSearchParams(cut < 0 ? '' : address.slice(cut)),
    headers: Object.fromEntries(headers),
    body: Buffer.concat(chunks),
    root,
  };
}

/**
 * `JSON.stringify` gives `undefined` for `undefined`, hence the fallback to the text "null".
 */
export function json(value: unknown, status = 200): Reply {
  return {
    status,
    headers: { 'content-type': 'application/json; charset=utf-8' },
    body: JSON.stringify(value) ?? 'null',
  };
}

export function redirect(location: string, headers: Reply['headers'] = {}): Reply {
  return { status: 303, headers: { ...headers, location, 'content-type': 'text/html; charset=utf-8' }, body: '' };
}

/** The arguments of a form: "ids[0]=4&user[name]=x" gives { ids: { 0: '4' }, user: { name: 'x' } }. */
export function readForm(body: string): Record<string, unknown> {
  // Without a prototype, a field called "constructor" or "__proto__" is an ordinary key.
  const result: Record<string, unknown> = Object.create(null);
  for (const [name, value] of new URLSearchParams(body)) {
    const parts = /^([^[\]]+)((?:\[[^[\]]*\])*)$/.exec(name);
    if (!parts) {
      throw new SiteError('invalidparameter', 'Invalid parameter value detected', { debuginfo: `Bad name ${name}` });
    }
    // "user[name]" gives the keys "user" and "name"; the last one takes the value, those before it
    // lead through nested groups.
    const keys = [parts[1], ...[...parts[2].matchAll(/\[([^[\]]*)\]/g)].map((match) => match[1])];
    const last = keys.pop()!;
    let place = result;
    for (const key of keys) {
      const inner = (place[key] ??= Object.create(null));
      // "a=1&a[b]=2" ends here, because `a` already holds the string "1".
      if (typeof inner !== 'object') throw new SiteError('invalidparameter', `${name} is both a value and a group`);
      place = inner as Record<string, unknown>;
    }
    place[last] = value;
  }
  return result;
}

export function cookies(request: SiteRequest): Map<string, string> {
  const pairs = (request.headers.cookie ?? '').split(/; */).map((pair) => {
    // Only the first "=" divides, so a value may contain more of them.
    const cut = pair.indexOf('=');
    return [pair.slice(0, cut), pair.slice(cut + 1)] as const;
  });
  return new Map(pairs);
}

/** Open to clients of every origin, as the platform's web services and files are. */
export const OPEN_TO_ALL = {
  'access-control-allow-origin': '*',
  'access-control-expose-headers':
    'Accept-Ranges, Content-Disposition, Content-Length, Content-Range, Content-Type, ETag, Last-Modified, Retry-After',
};

/**
 * The allowed origin is missing here because `send` adds it to every reply.
 */
export function preflight(): Reply {
  return {
    status: 204,
    headers: {
      'access-control-allow-methods': 'GET, POST, HEAD, OPTIONS',
      'access-control-allow-headers': 'Accept, Authorization, Content-Type, Range',
      'access-control-max-age': '600',
    },
  };
}

/** Sends a reply; with `cutAfter` the connection ends in its middle, after that share of the body. */
export async function send(
  request: SiteRequest,
  reply: Reply,
  response: ServerResponse,
  cutAfter?: number,
): Promise<void> {
  const { body = '' } = reply;
  const content = typeof body === 'string' || Buffer.isBuffer(body) ? bytes(body) : body;
  response.statusCode = reply.status ?? 200;
  // Later spreads win, so a reply can replace the length and the open headers with its own.
  const headers: Reply['headers'] = { 'content-length': String(content.size), ...OPEN_TO_ALL, ...reply.headers };
  for (const [name, value] of Object.entries(headers)) {
    // An empty value takes a header away, so that a file can come without its length.
    if (value !== '') response.setHeader(name, value as string | string[]);
  }
  if (request.method === 'HEAD' || response.statusCode === 204 || response.statusCode === 304) {
    // A HEAD reply with 200 or 206 keeps the length that the body would have had.
    if (response.statusCode !== 200 && response.statusCode !== 206) response.removeHeader('content-length');
    response.end();
    return;
  }
  // A share of 0.5 of 1001 bytes lets 500 through.
  let left = cutAfter === undefined ? Infinity : Math.floor(content.size * cutAfter);
  for (const chunk of content.read(0, content.size)) {
    if (response.destroyed) return;
    const part = chunk.length > left ? chunk.subarray(0, left) : chunk;
    left -= part.length;
    if (!response.write(part)) {
      // A full buffer pauses the loop until it drains. Waiting for "close" as well matters: a lost
      // connection never drains, and the promise would hang. Removing both listeners keeps them
      // from piling up over many chunks.
      await new Promise<void>((resolve) => {
        const go = () => {
          response.off('drain', go).off('close', go);
          resolve();
        };
        response.on('drain', go).on('close', go);
      });
    }
    if (left <= 0) {
      // Give what was written the time to leave before the line is cut.
      setTimeout(() => response.destroy(), 30);
      return;
    }
  }
  if (cutAfter === undefined) response.end();
  else response.destroy();
}
