/** An extension without what an address, or the pool of downloaded files, puts around it. */
export function cleanExtension(extension: string): string;
export function cleanExtension(extension: string | undefined): string | undefined;
export function cleanExtension(extension: string | undefined): string | undefined {
  return extension
    ?.replace(/[?#][\s\S]*$/, '')
    .replace(/_.{32}$/, '')
    .replace(/^\./, '');
}

/** A MIME type without its parameters. */
export function withoutParameters(mimetype: string | undefined): string {
  return (mimetype ?? '').split(';', 1)[0];
}

/** What follows the last dot, in lower case. */
export function lastPiece(name: string): string | undefined {
  const dot = name.lastIndexOf('.');
  return dot === -1 ? undefined : name.slice(dot + 1).toLowerCase();
}

export function iconPath(name: string): string {
  return `assets/img/files/${name}-64.png`;
}
