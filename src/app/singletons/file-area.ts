import { CONFIG } from './config';

/**
 * The address below which a browser keeps the app's files; the service worker (public/sw.js) answers for it. Pages of
 * other people don't run from here, but on the host of `contentAddress`.
 */
export function fileAreaAddress(): string {
  return new URL('device/', document.baseURI).href;
}

/**
 * The address of this same build under its second name, where the pages and packages of other people run without the
 * rights of the app. Empty when the deployment has none.
 */
export function contentAddress(): string {
  const address = new URL('content/', CONFIG.contentorigin || document.baseURI);
  if (!CONFIG.contentorigin) {
    if (!/(^|\.)localhost$/.test(address.hostname)) {
      return '';
    }
    address.hostname = `packages.${address.hostname}`;
  }
  return address.href;
}

/** Whether this page was opened under the second name. What the app stored there, any package could read. */
export function isContentHost(): boolean {
  return CONFIG.contentorigin
    ? location.hostname === new URL(CONFIG.contentorigin).hostname
    : /^packages\..*localhost$/.test(location.hostname);
}

/** Whether it is a page of a package, see `CoreContentHost`: it comes from this device. */
export function isContentUrl(url: string): boolean {
  const address = contentAddress();
  return !!address && url.startsWith(address);
}
