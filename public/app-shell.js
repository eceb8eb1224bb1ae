// Keeps the app's own files in the browser, so that it opens without a network too. Part of the service worker (sw.js).
// The build writes their names into app-files.json; without that file (in development) nothing is kept.

const SHELL = 'app-shell';
/** Sites may name any of thousands of icons for their own entries: each is kept once it was shown. */
const SHOWN_ICONS = 'shown-icons';
const scope = self.registration.scope;
/** Each build has a list of its own: the digests of its code depend on its time. Kept once all that it names is kept. */
const LIST = new URL('app-files.json', scope).href;

/** Hundreds of small files, one after the other, would take minutes on a slow network. The page needs connections too. */
const FETCHES_AT_ONCE = 4;

/** A connection can be dead without the device knowing. */
const fromNetworkInTime = patience(3000);
/** Where a page was killed at the wrong moment, browsers leave the cache silent until they are closed themselves. */
const fromCacheInTime = patience(2000);

/** Whether the page that was opened last is the kept one. Its other files are kept too then, and need no network. */
let isKeptPage = false;

addEventListener('message', (event) => {
  if (event.data?.keepApp) {
    event.waitUntil(keepApp(event.data.keepApp));
  }
});

/**
 * Fetches what is missing, and later drops what the newest build no longer has.
 *
 * @param more The texts in the user's language: of nearly fifty only those are kept.
 */
async function keepApp(more) {
  const reply = await fetch(LIST, { cache: 'no-cache' }).catch(() => undefined);
  if (!reply?.ok || !/json/.test(reply.headers.get('content-type') ?? '')) {
    return;
  }
  const list = await reply.text();
  const wanted = new Set([...JSON.parse(list), ...more].map((name) => new URL(name, scope).href));
  const cache = await caches.open(SHELL);
  const kept = new Set((await cache.keys()).map((request) => request.url));

  const isNewVersion = list !== (await (await cache.match(LIST))?.text());
  // A name with a digest never changes its content; the others are fetched again for each version.
  const isMissing = (url) => !kept.has(url) || (isNewVersion && !hasDigest(url));
  const waiting = [...wanted].filter((url) => url !== scope && isMissing(url));
  const keep = (url) => cache.add(new Request(url, { cache: 'no-cache' }));
  const keepWaiting = async () => {
    while (waiting.length) {
      await keep(waiting.pop());
    }
  };
  await Promise.all(Array.from({ length: FETCHES_AT_ONCE }, keepWaiting));
  // The page last: it names the files of its own version, and must not be kept without them.
  if (isMissing(scope)) {
    await keep(scope);
  }
  if (isNewVersion) {
    await cache.put(LIST, new Response(list));
  } else {
    // Only at the next start: on a slow network the page that is open can be the older one, and still needs its files.
    await Promise.all([...kept].filter((url) => !wanted.has(url) && url !== LIST).map((url) => cache.delete(url)));
  }
}

function hasDigest(url) {
  return /-[\w-]{8}\.(js|css)$/.test(url);
}

/** The answer for one of the app's own addresses; nothing for any other. */
function serveApp(request) {
  const path = request.url.startsWith(scope) ? request.url.slice(scope.length) : undefined;
  if (request.method !== 'GET' || path === undefined) {
    return undefined;
  }
  if (request.mode === 'navigate') {
    return servePage(request);
  }
  if (hasDigest(request.url)) {
    return fromCacheFirst(request);
  }
  if (/^assets\/(icons|fonts\/font-awesome)\/.+\.svg$/.test(path)) {
    return showIcon(request);
  }
  return /^(assets|sqlite)\//.test(path) ? serveAsset(request) : undefined;
}

async function servePage(request) {
  const [page, kept] = await Promise.all([fromNetworkFirst(request, scope), fromCacheInTime(fromCache(scope))]);
  const version = page.headers.get('etag');
  isKeptPage = !!version && version === kept?.headers.get('etag');
  return page;
}

function serveAsset(request) {
  return isKeptPage ? fromCacheFirst(request) : fromNetworkFirst(request, request.url);
}

async function showIcon(request) {
  const answer = await serveAsset(request);
  if (answer.ok) {
    void keepIcon(request.url, answer.clone());
  }
  return answer;
}

async function keepIcon(url, answer) {
  if (!(await fromCache(url))) {
    await (await caches.open(SHOWN_ICONS)).put(url, answer);
  }
}

async function fromCacheFirst(request) {
  const kept = fromCache(request.url);
  const inTime = await fromCacheInTime(kept);
  try {
    return inTime ?? (await fetch(request));
  } catch (error) {
    return (await kept) ?? Promise.reject(error);
  }
}

/** The newest version when there is a network, the kept one when there is none or when it doesn't answer as it should. */
async function fromNetworkFirst(request, keptAs) {
  const answer = fetch(request);
  try {
    const inTime = await fromNetworkInTime(answer);
    // A host in trouble is as good as none.
    return inTime?.status < 500 ? inTime : ((await fromCacheInTime(fromCache(keptAs))) ?? (await answer));
  } catch (error) {
    return (await fromCache(keptAs)) ?? Promise.reject(error);
  }
}

/** Where the browser's store is broken there is nothing in it, and the network can still answer. */
function fromCache(url) {
  return caches.match(url).catch(() => undefined);
}

/** Waits so long for an answer. After a silence the next ones are not waited for, until there is an answer again. */
function patience(limit) {
  const silence = Symbol();
  let left = limit;
  return async (answer) => {
    answer.then(
      () => (left = limit),
      () => undefined,
    );
    const first = await Promise.race([answer, new Promise((resolve) => setTimeout(resolve, left, silence))]);
    if (first === silence) {
      left = 0;
      return undefined;
    }
    return first;
  };
}
