// The halves of characters that take four bytes in UTF-8: emoji above all. Some sites can't store those.
const surrogates = /[\ud800-\udfff]/;

export function hasUnicode(text: string): boolean {
  return surrogates.test(text);
}

/** Whether a text anywhere in the data has such characters. */
export function hasUnicodeData(data: unknown): boolean {
  if (typeof data === 'string') {
    return hasUnicode(data);
  }
  return typeof data === 'object' && data !== null && Object.values(data).some(hasUnicodeData);
}

export function stripUnicode(text: string): string {
  return text.replace(new RegExp(surrogates, 'g'), '');
}
