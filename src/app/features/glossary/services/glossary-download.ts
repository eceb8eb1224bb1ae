import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreFilepool } from '@/services/filepool';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreFileSizeSum } from '@/services/utils/dom';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CorePluginFile } from '@/singletons/companions';
import { AddonModGlossary } from './glossary';
import type { AddonModGlossaryEntry, AddonModGlossaryRecord } from './glossary-records';

/** So many entries are read at a time. */
const AT_ONCE = 20;

/** Reads all that the screens of a glossary need, and gives the files in it. */
export async function downloadGlossary(
  cmId: number,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const glossaries = AddonModGlossary.instance;
  const glossary = await glossaries.getGlossary(courseId, cmId, options);
  const [entries] = await Promise.all([
    glossaries.getAllEntries(glossary, 'letter', options),
    // The other lists can be made of the first. Which entry has which category stands only in this one.
    glossary.browsemodes.includes('cat') && glossaries.getAllEntries(glossary, 'cat', options),
    // A link to an entry doesn't say where that stands.
    ignoreErrors(glossaries.getGlossaries(undefined, options)),
    glossary.canaddentry && ignoreErrors(glossaries.getAllCategories(glossary.id, { cmId, ...options })),
  ]);
  if (glossary.assessed) {
    // Only with the entry itself comes how it is rated.
    for (let first = 0; first < entries.length; first += AT_ONCE) {
      const some = entries.slice(first, first + AT_ONCE);
      await Promise.all(some.map(({ id }) => ignoreErrors(glossaries.getEntry(id, { courseId, cmId }, options))));
    }
  }

  // The same faces look out of many activities, so they belong to none: they stay when this one is deleted.
  const faces = new Set(entries.flatMap(({ userpictureurl }) => userpictureurl ?? []));
  const pictures = [...faces].filter((url) => url.includes('/pluginfile.php/')).map((fileurl) => ({ fileurl }));
  await ignoreErrors(CoreFilepool.instance.addFilesToQueue(options.siteId, pictures));
  return filesOf(glossary, entries);
}

/** What a download would fetch beside texts. Only the entries themselves tell. */
export async function getDownloadSize(cmId: number, courseId: number): Promise<CoreFileSizeSum> {
  const glossary = await AddonModGlossary.instance.getGlossary(courseId, cmId);
  const entries = await AddonModGlossary.instance.getAllEntries(glossary, 'letter');
  return CorePluginFile.instance.getFilesDownloadSize(filesOf(glossary, entries));
}

function filesOf(glossary: AddonModGlossaryRecord, entries: readonly AddonModGlossaryEntry[]): CoreWSFileRecord[] {
  const files = entries.flatMap(({ definition, attachments = [] }) => [
    ...CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(definition),
    ...attachments,
  ]);
  return [...new Map([...introFilesOf(glossary), ...files].map((file) => [file.fileurl, file])).values()];
}
