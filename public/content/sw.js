// Serves the pages of packages on their own host: content/p/<key>/<path>. It keeps none of their files. Each request
// becomes a question to the player page with that key, which hands it on to the app.

importScripts('../file-answer.js', 'archive.js', 'player.js');

const SCOPE = self.registration.scope;
const PLAYER = `${SCOPE}player.html`;
/** From the worker's own scripts, which no package can change. So packages open without a network too. */
const PLAYER_PAGE = `<!doctype html><html><head><meta charset="utf-8"><title></title></head><body><script>(${playPackages})()</script></body></html>`;
/** The player pages by their keys, and what their packages lie in. Browsers end a worker with all this at any time. */
const players = new Map();
const archives = new Map();

addEventListener('install', () => self.skipWaiting());
addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));
addEventListener('message', (event) => {
  if (event.data === 'claim') {
    // After a hard reload a page stays without its worker until the worker claims it.
    event.waitUntil(self.clients.claim());
  } else {
    players.set(event.data, event.source);
  }
});

addEventListener('fetch', (event) => {
  const { origin, pathname } = new URL(event.request.url);
  const address = origin + pathname;
  if (address === PLAYER) {
    event.respondWith(new Response(PLAYER_PAGE, { headers: { 'content-type': 'text/html' } }));
    return;
  }
  const [, key, path] = /^p\/([^/]+)\/(.*)$/.exec(address.startsWith(SCOPE) ? address.slice(SCOPE.length) : '') ?? [];
  if (key) {
    event.respondWith(serve(event.request, key, path));
  }
});

async function serve(request, key, path) {
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    return new Response(null, { status: 405, headers: { allow: 'GET, HEAD' } });
  }
  const found = await findInArchive(key, path);
  if (found && !request.headers.has('range')) {
    // Straight from memory: every detour counts where a page has hundreds of files.
    const headers = { 'content-type': typeOfText(found.type, found.content.subarray(0, 65536)) };
    return new Response(request.method === 'HEAD' ? null : found.content, { headers });
  }
  const file = found ? new Blob([found.content], { type: found.type }) : await ask(key, path);
  return file ? answerWithFile(request, file) : new Response(null, { status: 404 });
}

/** A package that is one archive is asked for once. */
async function findInArchive(key, path) {
  if (!archives.has(key)) {
    archives.set(
      key,
      ask(key, '').then((archive) => archive && openArchive(archive)),
    );
  }
  try {
    return await (
      await archives.get(key)
    )?.(decodeURIComponent(path));
  } catch {
    // The app may know better.
    return undefined;
  }
}

async function ask(key, path) {
  const player = players.get(key) ?? (await findPlayer(key));
  if (!player) {
    return undefined;
  }
  const { port1, port2 } = new MessageChannel();
  const answer = new Promise((resolve) => (port1.onmessage = ({ data }) => resolve(data)));
  player.postMessage(path, [port2]);
  const file = await answer;
  port1.close();
  return file;
}

async function findPlayer(key) {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const player = windows.find(({ url }) => url.split('#')[0] === `${PLAYER}?${key}`);
  players.set(key, player);
  return player;
}
