// Fetches what has a key of the user in its address. Part of the service worker (sw.js).

/** With the key or the token in them, addresses of files work for anybody who finds them. */
const HAS_KEY = /\/tokenpluginfile\.php\/|[?&]token=/;

/**
 * The answer for what pages show of a site; nothing for any other request. The browser's own cache keeps addresses too,
 * beyond signing out, so nothing of these goes there. Players ask for parts of files, and only the browser itself may do
 * that for a page of another host. Downloads by the app say themselves that nothing is kept: handed on from here, one that
 * breaks off would leave the app waiting for good.
 */
function fetchWithoutTrace(request) {
  const isShown = !!request.destination && request.mode !== 'navigate' && !request.headers.has('range');
  return isShown && HAS_KEY.test(request.url) ? fetch(request, { cache: 'no-store' }) : undefined;
}
