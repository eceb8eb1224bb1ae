/**
 * The address below which a browser keeps the app's files; the service worker (public/sw.js) answers for it. Packages of
 * other people's pages are served from here too, so this is the place to give them an origin of their own.
 */
export function fileAreaAddress(): string {
  return new URL('device/', document.baseURI).href;
}
