/*
 * Reads a wiki from the top down: the record, its subwikis, their page lists and files, then each
 * listed page for the files in its HTML. Reads aren't guarded here, so one that rejects makes the
 * whole download reject.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreFilepool } from '@/services/filepool';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { readSubwikiNames } from './subwiki-names';
import { AddonModWiki } from './wiki';

/** So many pages are read at a time. */
const AT_ONCE = 20;

/** Reads all pages of a wiki, with those of its groups and people that the user may see, and gives the files in them. */
export async function downloadWiki(
  cmId: number,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const wikis = AddonModWiki.instance;
  const wiki = await wikis.getWiki(courseId, cmId, options);
  const subwikis = await wikis.getSubwikis(wiki, options);
  const written = subwikis.filter(({ id }) => id > 0);
  // The names are read with the same options, but their result is dropped here.
  const [lists, files] = await Promise.all([
    Promise.all(written.map((subwiki) => wikis.getPages(wiki, subwiki, options))),
    Promise.all(written.map((subwiki) => wikis.getFiles(wiki, subwiki, options))),
    readSubwikiNames(wiki, subwikis, options),
  ]);
  // Entries without an id give an empty list and so vanish, as there is nothing to ask getPage
  // for.
  const ids = lists.flat().flatMap(({ id }) => id ?? []);
  const embedded: CoreWSFileRecord[] = [];
  // 45 ids make rounds of 20, 20 and 5, each awaited before the next.
  for (let first = 0; first < ids.length; first += AT_ONCE) {
    const some = ids.slice(first, first + AT_ONCE);
    const pages = await Promise.all(some.map((id) => wikis.getPage(id, { cmId, ...options })));
    embedded.push(
      ...pages.flatMap(({ cachedcontent }) =>
        CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(cachedcontent),
      ),
    );
  }
  const all = [...introFilesOf(wiki), ...files.flat(), ...embedded];
  // One file per address: of duplicates the last record stays, in the place of the first.
  return [...new Map(all.map((file) => [file.fileurl, file])).values()];
}
