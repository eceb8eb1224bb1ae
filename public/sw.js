// Serves the files of the device area to pages and frames, under addresses relative to the app: device/<path>.
// The app asks for it in src/app/core/emulator/file-worker.ts. The app's own files come from app-shell.js.

importScripts('file-answer.js', 'app-shell.js', 'notifications.js', 'shared-files.js', 'site-files.js');

const BASE = new URL('device/', self.registration.scope);

addEventListener('install', () => self.skipWaiting());
addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));
addEventListener('message', (event) => {
  // After a hard reload a page stays without its worker until the worker claims it.
  if (event.data === 'claim') {
    event.waitUntil(self.clients.claim());
  }
});

/** A package on its own host can register this file too, for a part of it: there it answers for nothing. */
const isWhole = self.registration.scope === new URL('./', self.location.href).href;

addEventListener('fetch', (event) => {
  if (!isWhole) {
    return;
  }
  const url = new URL(event.request.url);
  if (url.origin === BASE.origin && url.pathname.startsWith(BASE.pathname)) {
    event.respondWith(serve(url.pathname.slice(BASE.pathname.length), event.request));
    return;
  }
  const answer = receiveFiles(event.request) ?? serveApp(event.request) ?? fetchWithoutTrace(event.request);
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

  return answerWithFile(request, file, (type) => {
    // Whatever can run scripts gets no rights of the app, in a tab of its own and in a frame: it may be anybody's work.
    const sandbox = { 'content-security-policy': 'sandbox allow-scripts allow-forms allow-popups' };
    return { 'content-disposition': nameToSave(file.name), ...(/html|xml/.test(type) ? sandbox : {}) };
  });
}

/** Files of sites are stored with a digest behind their name, which means nothing to who saves one. */
function nameToSave(name) {
  const [, start = name, ending = ''] = /^(.+)_[0-9a-f]{32}(\.\w+)?$/.exec(name) ?? [];
  const own = start.toLowerCase().endsWith(ending) ? start : start + ending;
  return `inline; filename*=UTF-8''${encodeURIComponent(own).replace(/['()]/g, escape)}`;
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
