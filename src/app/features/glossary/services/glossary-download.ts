import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreComments } from '@/features/comments';
import { CoreFilepool } from '@/services/filepool';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreFileSizeSum } from '@/services/utils/dom';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CorePluginFile } from '@/singletons/companions';
import { AddonModGlossary } from './glossary';
import type { AddonModGlossaryEntry, AddonModGlossaryRecord } from './glossary-records';

/** So many entries are read at a time. */
const AT_ONCE = 20;
/** What is said about an entry takes requests of its own. A dictionary would never be done with them. */
const MOST_WITH_DETAILS = 500;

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
  if (entries.length <= MOST_WITH_DETAILS) {
    await readDetails(glossary, entries, options);
  }

  // The same faces look out of many activities, so they belong to none: they stay when this one is deleted.
  const faces = new Set(entries.flatMap(({ userpictureurl }) => userpictureurl ?? []));
  const pictures = [...faces].filter((url) => url.includes('/pluginfile.php/')).map((fileurl) => ({ fileurl }));
  await ignoreErrors(CoreFilepool.instance.addFilesToQueue(options.siteId, pictures));
  return filesOf(glossary, entries);
}

/** How entries are rated, and their comments. */
async function readDetails(
  { assessed, allowcomments, course: courseId, coursemodule: cmId }: AddonModGlossaryRecord,
  entries: readonly AddonModGlossaryEntry[],
  options: CoreReadOptions,
): Promise<void> {
  const place = { contextLevel: 'module', instanceId: cmId, component: 'mod_glossary', area: 'glossary_entry' };
  const withComments = allowcomments && CoreComments.instance.areCommentsAvailable();
  for (let first = 0; first < entries.length; first += AT_ONCE) {
    await Promise.all(
      entries
        .slice(first, first + AT_ONCE)
        .flatMap(({ id }) => [
          assessed && ignoreErrors(AddonModGlossary.instance.getEntry(id, { courseId, cmId }, options)),
          withComments && ignoreErrors(CoreComments.instance.getComments({ ...place, itemId: id }, 0, options)),
        ]),
    );
  }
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
