/** A typed site address in the form that the client keeps: with a scheme, without a slash at the end. */
export function formatURL(url: string): string {
  const typed = url.trim();
  const address = /^https?:\/\//i.test(typed) ? typed : `https://${typed}`;
  return address.replace(/^https?/i, (scheme) => scheme.toLowerCase()).replace(/\/$/, '');
}

/** The other form of a site address, to try when the first one fails. */
export function addOrRemoveWWW(url: string): string {
  if (/https?:\/\/www\./.test(url)) {
    return url.replace('www.', '');
  }
  return url.replace('https://', 'https://www.').replace('http://', 'http://www.');
}

/** For comparing addresses. Only what stands at the start goes: an address in a parameter may be another site's. */
export function removeProtocolAndWWW(url: string): string {
  return url.replace(/^[a-z][a-z0-9+.-]*:\/\//i, '').replace(/^www\./, '');
}

/** The user name before the host, if the address has one. */
export function getUsernameFromUrl(url: string): string | undefined {
  const [username, host] = url.replace(/^[^?@/]*:\/\//, '').split('@', 2);
  return host === undefined || /[/|?]/.test(username) ? undefined : username;
}

/** A link as HTML. Neither the address nor the text is escaped. */
export function buildLink(url: string, text: string): string {
  return `<a href="${url}">${text}</a>`;
}
