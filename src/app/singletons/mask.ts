// The name may end a longer one ("wstoken", "privatetoken"); the text may be a query, JSON, or either of them encoded.
const tokenValue = /(?:token|privateaccesskey)(?:\\*"|%22)?(?:[=:|]|%3[ad])(?:\\*"|%22)?(\w+)/gi;
const keyInPath = /(tokenpluginfile\.php(?:\/|%2f))([^/?#&%\s"'<>]+)/gi;

/**
 * Hides every token and access key in a text that is logged or shown: the addresses of site files and the errors of
 * failed requests hold them. A value found once is hidden wherever else it stands.
 */
export function maskSecrets(text: string): string {
  const secrets = new Set<string>();
  for (const [, value] of text.matchAll(tokenValue)) {
    secrets.add(value);
  }
  for (const [, , key] of text.matchAll(keyInPath)) {
    secrets.add(key);
  }
  // The longest first: one value can begin another.
  const values = [...secrets].sort((a, b) => b.length - a.length);
  return values.reduce((masked, value) => masked.replaceAll(value, 'secret'), text);
}
