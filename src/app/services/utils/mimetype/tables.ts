/** What is known about an extension. */
export interface ExtensionRecord {
  type: string;
  /** Name of its picture. */
  icon?: string;
  /** What kind of thing it is, in a word: "image". */
  string?: string;
  groups?: string[];
  defaulticon?: boolean;
}

/** Both are made by tools/file-types.mjs. They are maps because names come from outside, "constructor" included. */
export interface FileTypeTables {
  extToMime: ReadonlyMap<string, ExtensionRecord>;
  mimeToExt: ReadonlyMap<string, readonly string[]>;
}

/** Kept out of the first download: nothing on the first screen needs them. */
export async function loadFileTypeTables(): Promise<FileTypeTables> {
  const [extensions, types] = await Promise.all([import('@assets/exttomime.json'), import('@assets/mimetoext.json')]);
  return {
    extToMime: new Map<string, ExtensionRecord>(Object.entries(extensions.default)),
    mimeToExt: new Map(Object.entries(types.default)),
  };
}
