import { Injectable } from '@angular/core';
import { CoreActivityOutboxSync } from '@/core/courses/services/activity-sync';
import type { CoreCourseModuleViewedData } from '@/core/courses/services/course';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { wordsOf } from '@/services/sync/content-marks';
import { CoreUnsendableError } from '@/services/sync/outbox';
import { isGone } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { isSameContent, markContent, rulesOf } from '../fields/rules';
import { AddonModData, AddonModDataProvider } from './data';
import {
  AddonModDataChange,
  AddonModDataOffline,
  AddonModDataPending,
  AddonModDataStoredContent,
  DATA_OUTBOX,
  toOutboxChange,
} from './data-offline';
import type {
  AddonModDataContent,
  AddonModDataRefusal,
  AddonModDataSiteEntry,
  AddonModDataValue,
} from './data-records';

/** The site has read the form of an entry, and doesn't take it. */
class RefusedEntryError extends CoreUnsendableError {
  constructor({ generalnotifications = [], fieldnotifications = [] }: AddonModDataRefusal) {
    const { escapeHTML } = CoreTextUtils.instance;
    const fields = fieldnotifications.map(({ fieldname, notification }) => `${escapeHTML(fieldname)}: ${notification}`);
    super([...generalnotifications, ...fields].join('<br>'));
  }
}

/** Sends what people do to entries. */
@Injectable({ providedIn: 'root' })
export class AddonModDataSyncProvider extends CoreActivityOutboxSync<AddonModDataChange> {
  /** Something was sent that nobody had asked for. Carries `{ dataId }`. */
  static readonly AUTO_SYNCED = 'addon_mod_data_auto_synced';

  /** The numbers of entries by those that they had before: they get another one when they are added, or deleted. */
  private readonly renumbered = new Map<string, number>();
  private readonly refused = new Map<number, AddonModDataRefusal>();

  constructor() {
    super(DATA_OUTBOX, AddonModDataProvider.COMPONENT, AddonModDataSyncProvider.AUTO_SYNCED);
  }

  /** The number that an entry has by now. */
  getCurrentId(entryId: number, siteId = CoreSites.instance.getCurrentSiteId()): number {
    const next = this.renumbered.get(`${siteId} ${entryId}`);
    return next === undefined ? entryId : this.getCurrentId(next, siteId);
  }

  /** The first number that an entry had here: what was written into it without saving is kept under that one. */
  getFirstId(entryId: number, siteId = CoreSites.instance.getCurrentSiteId()): number {
    const former = [...this.renumbered].find(([key, id]) => id === entryId && key.startsWith(`${siteId} `));
    return former ? this.getFirstId(Number(former[0].split(' ')[1]), siteId) : entryId;
  }

  /** What the site said last about the single fields of an entry that it refused. */
  takeRefusal(entryId: number): AddonModDataRefusal | undefined {
    const refusal = this.refused.get(entryId);
    this.refused.delete(entryId);
    return refusal;
  }

  protected getEventData(item: string): object {
    return { dataId: Number(item) };
  }

  protected placeOf({ data }: AddonModDataPending): CoreCourseModuleViewedData | undefined {
    return data.entryId < 0 ? data : undefined;
  }

  protected async send(entry: AddonModDataPending, siteId: string): Promise<string | void> {
    const { data } = entry;
    this.refused.delete(data.entryId);
    if (data.entryId < 0) {
      await (data.deleted ? this.deleteArrived(entry, siteId) : this.add(entry, siteId));
      return;
    }
    if (data.contents && !data.deleted) {
      const current = await this.readCurrent(entry, siteId);
      if (!current) {
        return this.keepAsNew(entry, siteId);
      }
      await this.update(entry, current, siteId);
    }
    try {
      if (data.deleted) {
        await AddonModData.instance.deleteEntry(data.entryId, siteId);
      } else if (data.approve !== undefined) {
        await AddonModData.instance.approveEntry(data.entryId, data.approve, siteId);
      }
    } catch (error) {
      // Somebody else has deleted it: nothing is left to be done.
      if (!isGone(error)) {
        throw error;
      }
    }
  }

  protected override async findSame(entry: AddonModDataPending, options: CoreReadOptions): Promise<number[]> {
    const { entryId, contents, deleted } = entry.data;
    return entryId < 0 && contents && !deleted ? findOwn(entry, contents, options) : [];
  }

  /** The user has given it up while nobody knew whether the site had it. */
  private async deleteArrived(entry: AddonModDataPending, siteId: string): Promise<void> {
    const arrived = await this.findEarlier(entry, siteId);
    if (arrived !== undefined) {
      await AddonModData.instance.deleteEntry(arrived, siteId);
    }
  }

  private async add(entry: AddonModDataPending, siteId: string): Promise<void> {
    const { entryId, groupId } = entry.data;
    const values = await this.getValues(entry, siteId);
    const arrived = await this.findEarlier(entry, siteId);
    if (arrived) {
      const answer = await AddonModData.instance.updateEntry(arrived, values, siteId);
      this.check(entryId, answer.updated, answer);
      this.renumbered.set(`${siteId} ${entryId}`, arrived);
      return;
    }
    const answer = await AddonModData.instance.addEntry(Number(entry.item), groupId, values, siteId);
    this.check(entryId, !!answer.newentryid, answer);
    this.renumbered.set(`${siteId} ${entryId}`, answer.newentryid);
  }

  /** The entry as the site has it at this moment; nothing when it has been deleted. */
  private async readCurrent(
    { data: { cmId, entryId } }: AddonModDataPending,
    siteId: string,
  ): Promise<AddonModDataSiteEntry | undefined> {
    const options = { cmId, siteId, readingStrategy: ReadingStrategy.OnlyNetwork };
    try {
      return (await AddonModData.instance.getEntry(entryId, options)).entry;
    } catch (error) {
      if (isGone(error)) {
        return undefined;
      }
      throw error;
    }
  }

  private async update(entry: AddonModDataPending, current: AddonModDataSiteEntry, siteId: string): Promise<void> {
    const { entryId, contents = [], basedOn } = entry.data;
    const own = contents.filter(({ isTheirs }) => !isTheirs);
    if (current.timemodified !== basedOn) {
      const changed = own.filter((content) => content.before !== markContent(contentOf(current, content)));
      // It has arrived, only the answer was lost; or somebody else has entered the same. Files don't tell that.
      const isMine = (content: AddonModDataStoredContent): boolean =>
        isLike(current, [content]) && (entry.maybeSent || !content.files);
      if (changed.length === own.length && changed.every(isMine)) {
        return;
      }
      const earlier = entry.earlier.flatMap(({ data }) => data.contents ?? []);
      const isOwn = (content: AddonModDataStoredContent): boolean =>
        isMine(content) || earlier.some((one) => one.fieldid === content.fieldid && isLike(current, [one]));
      if (!changed.every(isOwn)) {
        throw new CoreUnsendableError(Translate.instance.instant('addon.mod_data.changedonsite'));
      }
    }
    const merged = contents.map((content) => {
      const { content: text, content1 } = content.isTheirs ? contentOf(current, content) : content;
      return { ...content, content: text, content1 };
    });
    const values = await this.getValues({ ...entry, data: { ...entry.data, contents: merged } }, siteId);
    const answer = await AddonModData.instance.updateEntry(entryId, values, siteId);
    this.check(entryId, answer.updated, answer);
  }

  private check(entryId: number, isTaken: boolean, refusal: AddonModDataRefusal): void {
    if (!isTaken) {
      this.refused.set(entryId, refusal);
      throw new RefusedEntryError(refusal);
    }
  }

  /** Each field with files has a draft area of its own. */
  private async getValues(entry: AddonModDataPending, siteId: string): Promise<AddonModDataValue[]> {
    const values: AddonModDataValue[] = [];
    let first = 0;
    for (const { type, files, ...content } of entry.data.contents ?? []) {
      const rules = rulesOf({ type });
      const parts = rules.getValues(content);
      if (rules.filesPart) {
        const own = { ...entry, files: entry.files.slice(first, first + (files ?? 0)) };
        first += files ?? 0;
        parts[rules.filesPart] = (files !== undefined && (await this.outbox.uploadFiles(own, siteId))) || 0;
      }
      values.push(...Object.entries(parts).map(([subfield, value]) => ({ fieldid: content.fieldid, subfield, value })));
    }
    return values;
  }

  /** Somebody has deleted the entry. What the user wrote stays, as an entry that can be added anew. */
  private async keepAsNew(entry: AddonModDataPending, siteId: string): Promise<string> {
    const dataId = Number(entry.item);
    const entryId = AddonModDataOffline.instance.getFreeId();
    const contents = entry.data.contents?.map((content) => ({ ...content, isTheirs: undefined, before: undefined }));
    const data = { ...entry.data, entryId, contents, basedOn: undefined, approve: undefined };
    const files = await this.outbox.getFiles(entry, siteId);
    await this.outbox.put(toOutboxChange(dataId, data, files), siteId);
    const kept = await AddonModDataOffline.instance.getChange(dataId, entryId, siteId);
    this.renumbered.set(`${siteId} ${entry.data.entryId}`, entryId);
    const reason: string = Translate.instance.instant('addon.mod_data.entrygone');
    if (kept) {
      await this.outbox.markRefused(kept, reason, siteId);
    }
    return reason;
  }
}

export class AddonModDataSync extends makeSingleton(AddonModDataSyncProvider) {}

/** Where the ratings of a database belong. */
export function ratingsOf(cmId: number) {
  return { component: AddonModDataProvider.COMPONENT, ratingArea: 'entry', contextLevel: 'module', instanceId: cmId };
}

/** The numbers of the user's own entries that hold the same, among the latest. */
async function findOwn(
  { item, data }: AddonModDataPending,
  contents: readonly AddonModDataStoredContent[],
  options: CoreReadOptions,
): Promise<number[]> {
  const latest = { ...options, cmId: data.cmId, sort: 0, order: 'DESC' } as const;
  const { entries } = await AddonModData.instance.getEntries(Number(item), latest);
  const userId = (await CoreSites.instance.getSite(options.siteId)).getUserId();
  return entries.filter((entry) => entry.userid === userId && isLike(entry, contents)).map(({ id }) => id);
}

function contentOf(
  { contents = [] }: AddonModDataSiteEntry,
  { fieldid }: AddonModDataStoredContent,
): AddonModDataContent {
  return contents.find((content) => content.fieldid === fieldid) ?? { fieldid, content: null };
}

/** The site cleans markup and writes numbers in its own way. */
function isLike(entry: AddonModDataSiteEntry, wanted: readonly AddonModDataStoredContent[]): boolean {
  return wanted.every(({ type, files, ...content }) => {
    const own = contentOf(entry, { type, ...content });
    switch (type) {
      case 'textarea':
        return wordsOf(own.content ?? '') === wordsOf(content.content ?? '');
      case 'number':
        return Number(own.content ?? '') === Number(content.content ?? '');
      case 'file':
      case 'picture':
        return files === undefined || (own.content ?? '') === (content.content ?? '');
      default:
        return isSameContent({ id: content.fieldid, type }, own, content);
    }
  });
}
