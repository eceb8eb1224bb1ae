function decodeWith(decode: (text: string) => string, text: string): string {
  try {
    return decode(text);
  } catch (error) {
    if (error instanceof URIError) {
      return text;
    }
    throw error;
  }
}

/** Escapes of reserved characters stay. A malformed text comes back as it is. */
export function safeDecodeURI(uri: string): string {
  return decodeWith(decodeURI, uri);
}

/** A malformed text comes back as it is. */
export function safeDecodeURIComponent(uri: string): string {
  return decodeWith(decodeURIComponent, uri);
}
