/*
 * Reads a database activity for use without a network, and works out which files belong to it.
 * Both the download and its size start from the database and walk its entries by group and page;
 * the download also reads fields, details of entries and users. Several answers are dropped here,
 * since those reads are made for what the screens need later. The files come from one function for
 * both, so the size told matches what is fetched.
 */
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { introFilesOf } from '@/core/courses/services/activity-records';
import { CoreComments } from '@/features/comments';
import { CoreUser } from '@/features/user';
import { CoreFilepool } from '@/services/filepool';
import { CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import type { CoreFileSizeSum } from '@/services/utils/dom';
import { isFileEntry } from '@/services/utils/utils/files';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CorePluginFile } from '@/singletons/companions';
import { AddonModData, AddonModDataProvider } from './data';
import type { AddonModDataRecord, AddonModDataSiteEntry } from './data-records';

/** So many entries are read at a time. */
const AT_ONCE = 20;

/** Reads all that the screens of a database need, and gives the files in it. */
export async function downloadDatabase(
  cmId: number,
  courseId: number,
  options: Required<CoreReadOptions>,
): Promise<CoreWSFileRecord[]> {
  const database = await AddonModData.instance.getDatabase(courseId, cmId, options);
  const [entries] = await Promise.all([
    readEntries(database, options),
    AddonModData.instance.getFields(database.id, { cmId, ...options }),
  ]);
  // Has to wait for the entries, as it asks by their ids. Unlike the profiles below, an entry that
  // can't be read makes the whole download fail.
  await readDetails(database, entries, options);
  // The same people write in other activities: their profiles stay when this one is removed.
  await ignoreErrors(
    CoreUser.instance.findUsers(
      entries.map(({ userid }) => userid),
      courseId,
      options,
    ),
  );
  return filesOf(database, entries);
}

/** What a download would fetch beside texts. Only the entries themselves tell. */
export async function getDownloadSize(cmId: number, courseId: number): Promise<CoreFileSizeSum> {
  const database = await AddonModData.instance.getDatabase(courseId, cmId);
  return CorePluginFile.instance.getFilesDownloadSize(filesOf(database, await readEntries(database)));
}

/** All pages of each group that the user can choose, as the list asks for them. */
async function readEntries(
  { id, coursemodule: cmId }: AddonModDataRecord,
  options: CoreReadOptions = {},
): Promise<AddonModDataSiteEntry[]> {
  const { groups, defaultGroupId } = await CoreGroups.instance.getActivityGroupInfo(cmId, options);
  const perPage = AddonModDataProvider.PER_PAGE;
  const found = new Map<number, AddonModDataSiteEntry>();
  // The default group comes first, and the Set keeps it from being read twice: default 5 with
  // groups 3 and 5 gives 5, then 3.
  for (const groupId of new Set([defaultGroupId, ...groups.map((group) => group.id)])) {
    const where = { cmId, groupId, sort: 0, order: 'DESC', perPage, ...options } as const;
    await AddonModData.instance.getAccessInformation(id, where);
    // A total of 1 lets the first page through before the site has told its count. With 25 a page
    // and 60 entries, pages 0 to 2 are read and 75 < 60 ends the loop; a count of 0 ends it after
    // page 0.
    for (let page = 0, total = 1; page * perPage < total; page++) {
      const { entries, totalcount } = await AddonModData.instance.getEntries(id, { ...where, page });
      // An entry may turn up in the lists of several groups; by its id it is kept once.
      entries.forEach((entry) => found.set(entry.id, entry));
      total = totalcount;
    }
  }
  return [...found.values()];
}

/** What only the page of an entry shows: ratings and comments. */
async function readDetails(
  { coursemodule: cmId, comments }: AddonModDataRecord,
  entries: readonly AddonModDataSiteEntry[],
  options: CoreReadOptions,
): Promise<void> {
  const place = { contextLevel: 'module', instanceId: cmId, component: 'mod_data', area: 'database_entry' };
  const withComments = comments && CoreComments.instance.areCommentsAvailable();
  // Each batch waits for the one before: 45 entries go as 20, 20 and 5. Comments that can't be
  // read are passed over.
  for (let first = 0; first < entries.length; first += AT_ONCE) {
    await Promise.all(
      entries
        .slice(first, first + AT_ONCE)
        .flatMap((entry) => [
          AddonModData.instance.getEntry(entry.id, { cmId, ...options }),
          withComments && ignoreErrors(CoreComments.instance.getComments({ ...place, itemId: entry.id }, 0, options)),
        ]),
    );
  }
}

function filesOf(database: AddonModDataRecord, entries: readonly AddonModDataSiteEntry[]): CoreWSFileRecord[] {
  const files = entries.flatMap(({ contents = [] }) =>
    contents.flatMap((content) => (content.files ?? []).flatMap((file) => (isFileEntry(file) ? [] : file))),
  );
  // A template that is null or undefined adds nothing, as `join` turns it into an empty text.
  const templates = [database.listtemplateheader, database.listtemplate, database.singletemplate];
  const inTemplates = CoreFilepool.instance.extractDownloadableFilesFromHtmlAsFakeFileObjects(templates.join(''));
  return [
    ...new Map([...introFilesOf(database), ...inTemplates, ...files].map((file) => [file.fileurl, file])).values(),
  ];
}
