import { addEndingSlash } from './paths';

function parseWebAddress(address: string): URL | null {
  const withScheme = /^[a-z][a-z\d+.-]*:/i.test(address) && !/^[^/]+:\d/.test(address) ? address : `https://${address}`;
  const url = URL.parse(withScheme);
  return url && /^https?:$/.test(url.protocol) ? url : null;
}

/** Whether an address may lead elsewhere than its text says: by "/../", which has many spellings. */
const mayMislead = /\/(?:\.|%2e)|[\\\s]/i;

/** Servers may read "..%2f" as the way up. */
const leadsUp = /(?:\.|%2e){2}(?:%2f|%5c)|(?:%2f|%5c)(?:\.|%2e){2}(?![^/?#&%])/i;

/**
 * Whether a page or file belongs to the site at an address. The scheme may differ, and so may a leading "www.". Compare
 * addresses only this way: texts that merely look alike would hand the site's secrets to a stranger.
 */
export function isPartOfSite(address: string, siteAddress: string): boolean {
  // Screens ask about a thousand files at once, so what the text alone can tell isn't parsed.
  const isBelow = /^https?:\/\/[^/]/.test(siteAddress) && address.startsWith(addEndingSlash(siteAddress));
  if (isBelow && !mayMislead.test(address) && !leadsUp.test(address)) {
    return true;
  }

  if (leadsUp.test(address)) {
    return false;
  }
  const page = parseWebAddress(address);
  const site = parseWebAddress(siteAddress);
  const host = (url: URL): string => url.host.replace(/^www\./, '');
  return (
    !!page &&
    !!site &&
    host(page) === host(site) &&
    addEndingSlash(page.pathname).startsWith(addEndingSlash(site.pathname))
  );
}
