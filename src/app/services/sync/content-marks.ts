import { CoreFile } from '@/singletons/companions';
import type { CoreFileUploaderFile } from '../file-uploader';
import { cleanTags } from '../utils/text/html';
import { isFileEntry } from '../utils/utils/files';

// These tell whether the site has what was sent, or something else. It is never the same to the letter: sites clean the
// markup, and filters change it.

/** The words of a text. */
export function wordsOf(html: string): string {
  return cleanTags(html, true).replace(/\s+/g, ' ').trim();
}

/** Names and sizes. A site sorts files itself. */
export async function markFiles(files: readonly CoreFileUploaderFile[]): Promise<string[]> {
  const marks = files.map(async (file) =>
    isFileEntry(file) ? `${file.name} ${await CoreFile.instance.getSize(file)}` : `${file.filename} ${file.filesize}`,
  );
  return (await Promise.all(marks)).sort();
}
