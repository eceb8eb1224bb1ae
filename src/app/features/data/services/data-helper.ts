/*
 * Lays the changes that wait on the device over what the site gives, for a list of entries and for
 * a single one. An entry of the site is merged with its change, while one that exists just on the
 * device is built from the change alone; an id below 0 marks the latter. A refused change isn't
 * merged: the entry keeps the site's contents and carries the reason. For a single entry, lists
 * that were read earlier step in when the site can't be reached or when they hold a newer version.
 */
import { Injectable } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import { CoreGroups } from '@/services/groups';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModData, AddonModDataProvider } from './data';
import { AddonModDataOffline, AddonModDataPending } from './data-offline';
import type {
  AddonModDataEntry,
  AddonModDataRecord,
  AddonModDataSearch,
  AddonModDataSingleEntry,
  AddonModDataSiteEntries,
  AddonModDataSiteEntry,
} from './data-records';
import { AddonModDataSync } from './data-sync';

/** Which entries, and in which order. */
export interface AddonModDataListOptions extends CoreReadOptions {
  /** 0 for everybody. */
  groupId?: number;
  sort?: number;
  order?: 'ASC' | 'DESC';
  /**
   * Counted from 0.
   */
  page?: number;
  perPage?: number;
  /** Only what fits. */
  search?: AddonModDataSearch;
}

export interface AddonModDataEntries extends Omit<AddonModDataSiteEntries, 'entries'> {
  entries: AddonModDataEntry[];
  /** Those that the site doesn't have, the newest first. */
  offlineEntries: AddonModDataEntry[];
}

/** Entries as the screens show them: those of the site, with what the user has done since. */
@Injectable({ providedIn: 'root' })
export class AddonModDataHelperProvider {
  async fetchEntries(
    database: AddonModDataRecord,
    { search, groupId = 0, ...options }: AddonModDataListOptions = {},
  ): Promise<AddonModDataEntries> {
    const siteId = options.siteId ?? CoreSites.instance.getCurrentSiteId();
    const where = { cmId: database.coursemodule, groupId, perPage: AddonModDataProvider.PER_PAGE, ...options };
    const [{ entries, ...counts }, changes] = await Promise.all([
      search?.searching
        ? AddonModData.instance.searchEntries(database.id, search, where)
        : AddonModData.instance.getEntries(database.id, where),
      AddonModDataOffline.instance.getChanges(database.id, siteId),
    ]);
    // New entries that belong in this list. A deleted one stays if it was refused, so that the
    // reason can be seen. The list of group 3 takes changes of group 3 and of group 0, but not of
    // group 5. Neither the search nor the page narrows them.
    const added = [...changes.values()].filter(
      ({ data, refusal }) =>
        data.entryId < 0 &&
        (!data.deleted || refusal !== undefined) &&
        (!groupId || !data.groupId || data.groupId === groupId),
    );
    const [shown, offline] = await Promise.all([
      Promise.all(entries.map((entry) => this.applyChange(entry, changes.get(entry.id), siteId))),
      Promise.all(added.reverse().map((change) => this.toEntry(change, siteId))),
    ]);
    // In other orders one can't walk from entry to entry.
    const isWhole = !search?.searching && options.sort === 0 && options.order === 'DESC';
    const first = (options.page ?? 0) * where.perPage;
    // Offsets run on from the device's entries to the site's: three new ones get -3, -2 and -1,
    // and the site's first is 0. With 25 a page, page 2 starts at 50.
    const place = (entry: AddonModDataEntry, offset: number) => (isWhole ? { ...entry, offset } : entry);
    return {
      ...counts,
      entries: shown.map((entry, index) => place(entry, first + index)),
      offlineEntries: offline.map((entry, index) => place(entry, index - offline.length)),
    };
  }

  /** One entry, also one that the site doesn't have yet. */
  async fetchEntry(
    database: AddonModDataRecord,
    formerId: number,
    options: CoreReadOptions = {},
  ): Promise<AddonModDataSingleEntry> {
    const siteId = options.siteId ?? CoreSites.instance.getCurrentSiteId();
    // It may have been sent since it was opened.
    const currentId = AddonModDataSync.instance.getCurrentId(formerId, siteId);
    // Looked up by the current id, since what still waits after sending is kept under that one.
    const change = await AddonModDataOffline.instance.getChange(database.id, currentId, siteId);
    if (currentId < 0 && change) {
      return { entry: await this.toEntry(change, siteId) };
    }
    // Of an entry that somebody has deleted, the user may have given up the own words too: the site says that it is gone.
    const entryId = Math.max(formerId, currentId);
    // An entry opened as -5 and sent as 12 is read as 12, and one opened as 12 whose words moved
    // to -7 is also read as 12. If both ids are below 0 and no change waits, there is nothing left
    // to show.
    if (entryId < 0) {
      throw translatedError('addon.mod_data.alreadysent');
    }
    const { entry, ratinginfo } = await this.readEntry(database, entryId, options);
    // The entry itself then shows the site's contents with the reason. Taking the refusal out of a
    // copy makes `applyChange` merge the user's words, so both versions can be given.
    const isRefused = change?.refusal !== undefined && !!change.data.contents;
    return {
      entry: await this.applyChange(entry, change, siteId),
      own: isRefused ? await this.applyChange(entry, { ...change, refusal: undefined }, siteId) : undefined,
      ratinginfo,
    };
  }

  /**
   * Lists have no ratings. Without a network they may be all that the device has of an entry, or have a newer version of
   * it.
   */
  private async readEntry(
    { id: dataId, coursemodule: cmId }: AddonModDataRecord,
    entryId: number,
    options: CoreReadOptions,
  ): Promise<AddonModDataSingleEntry<AddonModDataSiteEntry>> {
    // Started before the site is asked, so that both run at once. Failed reads in it count as not
    // found.
    const listed = findInLists(dataId, cmId, entryId, options.siteId);
    try {
      const { entry, ratinginfo } = await AddonModData.instance.getEntry(entryId, { ...options, cmId });
      const other = await listed;
      // The newer time wins, and the site's answer for the entry wins a tie. Ratings come from
      // that answer in either case.
      return { entry: other && other.timemodified > entry.timemodified ? other : entry, ratinginfo };
    } catch (error) {
      // With a web service error the site itself has answered, for instance that the entry is
      // gone, and an old list must not hide that. After other failures the listed entry will do,
      // without ratings; if there is none, the first error goes on.
      const entry = isWebServiceError(error) ? undefined : await listed;
      if (!entry) {
        throw error;
      }
      return { entry };
    }
  }

  private async applyChange(
    { contents = [], ...entry }: AddonModDataSiteEntry,
    change: AddonModDataPending | undefined,
    siteId: string,
  ): Promise<AddonModDataEntry> {
    // The site gives contents as a list, the screens take them by the id of the field.
    const shown = { ...entry, contents: Object.fromEntries(contents.map((content) => [content.fieldid, content])) };
    if (!change) {
      return shown;
    }
    const { deleted = false, approve = shown.approved } = change.data;
    const changed = { ...shown, deleted, hasOffline: true, refusal: change.refusal };
    // Compared with undefined, because a refusal with an empty reason is still a refusal. The
    // contents and the approval stay the site's here.
    if (change.refusal !== undefined) {
      return changed;
    }
    // Leaves out the fields that the user hasn't touched, so the site's contents show through the
    // merge below. `contentsOnSite` keeps what was there before, which saving needs to tell
    // touched fields from untouched ones.
    const own = await AddonModDataOffline.instance.getContents(change, shown, siteId);
    return {
      ...changed,
      approved: approve,
      contents: { ...shown.contents, ...own },
      contentsOnSite: shown.contents,
    };
  }

  private async toEntry(change: AddonModDataPending, siteId: string): Promise<AddonModDataEntry> {
    const { userid = 0, fullname = '' } = (await CoreSites.instance.getSite(siteId)).getInfo() ?? {};
    // The outbox counts in milliseconds, entries in seconds: 5999 becomes 5.
    const time = Math.floor(change.time / 1000);
    return {
      id: change.data.entryId,
      userid,
      fullname,
      groupid: change.data.groupId,
      timecreated: time,
      timemodified: time,
      approved: true,
      canmanageentry: true,
      contents: await AddonModDataOffline.instance.getContents(change, undefined, siteId),
      hasOffline: true,
      refusal: change.refusal,
    };
  }
}

export class AddonModDataHelper extends makeSingleton(AddonModDataHelperProvider) {}

/** Looks through the pages that were shown before, of each group. */
async function findInLists(
  dataId: number,
  cmId: number,
  entryId: number,
  siteId = CoreSites.instance.getCurrentSiteId(),
): Promise<AddonModDataSiteEntry | undefined> {
  // Reads from the cache alone, so this search never waits for the network.
  const known = { cmId, siteId, readingStrategy: ReadingStrategy.OnlyCache, sort: 0, order: 'DESC' } as const;
  const info = await ignoreErrors(
    CoreGroups.instance.getActivityGroupInfo(cmId, { siteId, readingStrategy: known.readingStrategy }),
  );
  // Group 0 is looked through first, and it is the single one if the groups aren't known.
  for (const groupId of new Set([0, ...(info?.groups ?? []).map(({ id }) => id)])) {
    // Goes on while pages have entries. If pages 0 and 1 are cached and 2 isn't, the read of 2
    // gives undefined and the next group follows; pages after such a gap aren't looked at.
    for (let page = 0, entries: AddonModDataSiteEntry[] | undefined; page === 0 || entries?.length; page++) {
      entries = (await ignoreErrors(AddonModData.instance.getEntries(dataId, { ...known, groupId, page })))?.entries;
      const found = entries?.find(({ id }) => id === entryId);
      if (found) {
        return found;
      }
    }
  }
  return undefined;
}
