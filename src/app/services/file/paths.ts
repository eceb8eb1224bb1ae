import { safeDecodeURIComponent } from '@/services/utils/text/uri';

/**
 * What stands behind the folder's address, as a plain path: names are escaped in addresses and plain everywhere else.
 * Nothing when the address lies elsewhere.
 */
export function pathBelow(folderAddress: string, address: string): string | undefined {
  if (!folderAddress || !`${address}/`.startsWith(folderAddress)) {
    return undefined;
  }
  return address.slice(folderAddress.length).split('/').map(safeDecodeURIComponent).join('/');
}

/** A path without "/" is all name. */
export function splitDirectoryAndName(path: string): { directory: string; name: string } {
  const slash = path.lastIndexOf('/');
  return { directory: path.slice(0, Math.max(slash, 0)), name: path.slice(slash + 1) };
}

export function removeStartingSlash(path: string): string {
  return path.startsWith('/') ? path.slice(1) : path;
}

export function hasScheme(path: string): boolean {
  return /^[a-z0-9]+:\/\//i.test(path);
}

/** The name itself, or with a number before its ending when it is taken, whatever the case of the letters. */
export function freeName(baseName: string, extension: string | undefined, takenNames: readonly string[]): string {
  const ending = extension ? `.${extension}` : '';
  const taken = new Set(takenNames.map((name) => name.toLowerCase()));
  let name = baseName + ending;
  for (let number = 1; taken.has(name.toLowerCase()); number++) {
    name = `${baseName}(${number})${ending}`;
  }
  return name;
}
