// Serves the files of the device area to pages and frames, under addresses relative to the app: device/<path>.
// The app asks for it in src/app/core/emulator/file-worker.ts. The app's own files come from app-shell.js.

importScripts('app-shell.js', 'notifications.js', 'shared-files.js');

const BASE = new URL('device/', self.registration.scope);

addEventListener('install', () => self.skipWaiting());
addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));
addEventListener('message', (event) => {
  // After a hard reload a page stays without its worker until the worker claims it.
  if (event.data === 'claim') {
    event.waitUntil(self.clients.claim());
  }
});

addEventListener('fetch', (event) => {
  const url = new URL(event.request.url);
  if (url.origin === BASE.origin && url.pathname.startsWith(BASE.pathname)) {
    event.respondWith(serve(url.pathname.slice(BASE.pathname.length), event.request));
    return;
  }
  const answer = receiveFiles(event.request) ?? serveApp(event.request);
  if (answer) {
    event.respondWith(answer);
  }
});

async function serve(path, request) {
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    return new Response(null, { status: 405, headers: { allow: 'GET, HEAD' } });
  }

  let file;
  try {
    file = await findFile(path.split('/').filter(Boolean));
  } catch {
    return new Response(null, { status: 404 });
  }

  const headers = {
    'accept-ranges': 'bytes',
    'content-type': await contentType(file),
    'x-content-type-options': 'nosniff',
  };
  // Whatever can run scripts gets no rights of the app, in a tab of its own and in a frame: it may be anybody's work.
  if (/html|xml/.test(headers['content-type'])) {
    headers['content-security-policy'] = 'sandbox allow-scripts allow-forms allow-popups';
  }

  const range = readRange(request.headers.get('range'), file.size);
  if (range === 'unsatisfiable') {
    return new Response(null, { status: 416, headers: { 'content-range': `bytes */${file.size}` } });
  }
  const body = range ? file.slice(range.start, range.end + 1, file.type) : file;
  headers['content-length'] = String(body.size);
  if (range) {
    headers['content-range'] = `bytes ${range.start}-${range.end}/${file.size}`;
  }

  return new Response(request.method === 'HEAD' ? null : body, { status: range ? 206 : 200, headers });
}

/** Browsers take a text for Western European unless they are told otherwise. */
async function contentType(file) {
  if (!file.type.startsWith('text/')) {
    return file.type || 'application/octet-stream';
  }
  const start = new Uint8Array(await file.slice(0, 65536).arrayBuffer());
  return start.some((byte) => byte > 127) && isUTF8(start) ? `${file.type}; charset=utf-8` : file.type;
}

function isUTF8(start) {
  try {
    // As a stream: the last letter may be cut.
    new TextDecoder('utf-8', { fatal: true }).decode(start, { stream: true });
    return true;
  } catch {
    return false;
  }
}

/** The app's files are the folder "files"; its databases lie beside it and are never served. */
async function findFile(elements) {
  let folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('files');
  const name = elements.pop();
  for (const element of elements) {
    folder = await either(element, (part) => folder.getDirectoryHandle(part));
  }
  return (await either(name, (part) => folder.getFileHandle(part))).getFile();
}

/** Looks for the decoded name, then for the name as written: "100%" is no escape. */
async function either(element, find) {
  let decoded = element;
  try {
    decoded = decodeURIComponent(element);
  } catch {
    return find(element);
  }
  try {
    return await find(decoded);
  } catch (error) {
    if (decoded === element) {
      throw error;
    }
    return find(element);
  }
}

/** The part that a player asks for. Only single ranges; anything else gets the whole file, as the standard allows. */
function readRange(header, size) {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from && !to) {
    return undefined;
  }
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return start > end ? 'unsatisfiable' : { start, end };
}
