import { CoreError } from '@/classes/errors';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import type { CoreSavedForm } from '@/services/sync/page-block';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { hasSameFiles, isSameContent, markContent } from '../fields/rules';
import { AddonModDataProvider } from './data';
import {
  AddonModDataChange,
  AddonModDataOffline,
  AddonModDataPending,
  AddonModDataStoredContent,
  DATA_OUTBOX,
  toOutboxChange,
  toStoredContents,
} from './data-offline';
import type {
  AddonModDataContent,
  AddonModDataEntry,
  AddonModDataEntryChangedData,
  AddonModDataField,
  AddonModDataRecord,
} from './data-records';
import { AddonModDataSync } from './data-sync';

// What users do to entries, with and without a network.

/** Fails with the site's reason when it refuses. */
export async function deleteEntry(database: AddonModDataRecord, entry: AddonModDataEntry): Promise<void> {
  if (entry.id > 0) {
    await change(database, entry.id, { deleted: true });
    return;
  }
  if (!(await AddonModDataSync.instance.takeBack(database.id, entry.id))) {
    // It was sent since it was shown, or may have been: then it is looked for there.
    const currentId = AddonModDataSync.instance.getCurrentId(entry.id);
    const isWaiting = await AddonModDataOffline.instance.getChange(database.id, currentId);
    if (isWaiting || currentId > 0) {
      await change(database, currentId, { deleted: true });
    }
  }
  tellChange(database, entry.id, true);
}

/** The entry stays, with the changes that it had before. */
export async function undoDelete(database: AddonModDataRecord, entry: AddonModDataEntry): Promise<void> {
  await change(database, entry.id, { deleted: undefined });
}

export async function setApproved(
  database: AddonModDataRecord,
  entry: AddonModDataEntry,
  approve: boolean,
): Promise<void> {
  await change(database, entry.id, { approve });
}

/** What somebody has entered into the form of an entry. */
export interface AddonModDataEnteredEntry {
  /** The entry before, as the form showed it first. */
  entry: AddonModDataEntry;
  groupId: number;
  contents: Readonly<Record<number, AddonModDataContent>>;
  /** The fields that were filled in before somebody else changed them: the user hasn't seen that. */
  outdated?: ReadonlySet<number>;
}

/** The site wants some fields to be filled in differently: the form goes on. */
export class AddonModDataFieldsError extends CoreError {
  protected static override readonly kind: string = 'AddonModDataFieldsError';

  constructor(
    message: string,
    /** By the names of the fields. */
    readonly fields: ReadonlyMap<string, string>,
  ) {
    super(message);
  }
}

/**
 * Stores an entry, and sends it if that is possible. Gives what still waits, also when the site refuses it for good: it
 * stays on the device then, marked. Fails with an `AddonModDataFieldsError` when only the form can mend it.
 *
 * @param form Released as soon as the device has it.
 */
export async function saveEntry(
  database: AddonModDataRecord,
  fields: readonly AddonModDataField[],
  { entry, groupId, contents, outdated = new Set() }: AddonModDataEnteredEntry,
  form: CoreSavedForm,
): Promise<AddonModDataPending | undefined> {
  const siteId = CoreSites.instance.getCurrentSiteId();
  const former = await AddonModDataOffline.instance.getChange(database.id, entry.id, siteId);
  const hasNewFiles = (field: AddonModDataField): boolean =>
    entry.id < 0 ||
    !hasSameFiles(contents[field.id], entry.contents[field.id]) ||
    !!former?.data.contents?.some(({ fieldid, files }) => fieldid === field.id && files !== undefined);
  const { contents: stored, files } = toStoredContents(fields, contents, hasNewFiles);
  // Until the user was told of a change on the site, the own words stand on what was there before.
  const basis = (former?.refusal === undefined && former?.data) || undefined;
  const change = toOutboxChange(
    database.id,
    {
      ...placeOf(database, entry.id),
      ...former?.data,
      groupId,
      contents: entry.id > 0 ? stored.map((content) => withBasis(content, entry, basis, outdated)) : stored,
      basedOn: entry.id > 0 && !outdated.size ? (basis?.basedOn ?? entry.timemodified) : undefined,
      deleted: undefined,
    },
    files,
  );
  await DATA_OUTBOX.put(change, siteId);
  form.release();
  try {
    const sent = await AddonModDataSync.instance.sendNow(change, siteId);
    // Of an entry that somebody has deleted, the words stay under another number.
    const currentId = AddonModDataSync.instance.getCurrentId(entry.id, siteId);
    const waiting = sent ?? (await AddonModDataOffline.instance.getChange(database.id, currentId, siteId));
    const refused = AddonModDataSync.instance.takeRefusal(entry.id);
    if (waiting?.refusal !== undefined && refused) {
      await form.resume();
      await DATA_OUTBOX.giveBack(waiting, files, siteId);
      returnFiles(contents, stored, files);
      const reasons = refused.fieldnotifications?.map(
        ({ fieldname, notification }) => [fieldname, notification] as const,
      );
      throw new AddonModDataFieldsError(waiting.refusal, new Map(reasons));
    }
    return waiting;
  } finally {
    tellChange(database, entry.id);
  }
}

/** Others may change other fields meanwhile: only what the user has touched takes the place of what the site has then. */
function withBasis(
  content: AddonModDataStoredContent,
  { contents, contentsOnSite = contents }: AddonModDataEntry,
  basis: AddonModDataChange | undefined,
  outdated: ReadonlySet<number>,
): AddonModDataStoredContent {
  const { fieldid, type, files } = content;
  const onSite = contentsOnSite[fieldid] ?? { fieldid, content: null };
  const isUntouched =
    files === undefined && isSameContent({ id: fieldid, type }, { ...content, files: onSite.files }, onSite);
  const before = outdated.has(fieldid) ? '' : basis?.contents?.find((former) => former.fieldid === fieldid)?.before;
  return isUntouched ? { ...content, isTheirs: true } : { ...content, before: before ?? markContent(onSite) };
}

/** They have moved: the lists of the form get the new ones. */
function returnFiles(
  contents: AddonModDataEnteredEntry['contents'],
  stored: readonly AddonModDataStoredContent[],
  files: readonly CoreFileUploaderFile[],
): void {
  let first = 0;
  for (const { fieldid, files: count = 0 } of stored) {
    if (count) {
      contents[fieldid].files?.splice(0, Infinity, ...files.slice(first, (first += count)));
    }
  }
}

function placeOf({ course: courseId, coursemodule: cmId }: AddonModDataRecord, entryId: number): AddonModDataChange {
  return { courseId, cmId, entryId, groupId: 0 };
}

/** Adds something to what waits for an entry already. */
async function change(
  database: AddonModDataRecord,
  entryId: number,
  more: Pick<AddonModDataChange, 'deleted' | 'approve'>,
): Promise<void> {
  const siteId = CoreSites.instance.getCurrentSiteId();
  const former = await AddonModDataOffline.instance.getChange(database.id, entryId, siteId);
  const data = { ...placeOf(database, entryId), ...former?.data, ...more };
  const outboxChange = toOutboxChange(database.id, data);
  let isGone = false;
  try {
    if (!data.contents && !data.deleted && data.approve === undefined) {
      await AddonModDataOffline.instance.discard(database.id, entryId, siteId);
    } else if (data.contents) {
      // Words that wait must not go because of something else that the site refuses.
      await DATA_OUTBOX.put(outboxChange, siteId);
      await AddonModDataSync.instance.sendNow(outboxChange, siteId);
    } else {
      await AddonModDataSync.instance.save(outboxChange, siteId);
    }
    isGone = !!more.deleted;
  } finally {
    tellChange(database, entryId, isGone);
  }
}

function tellChange(database: AddonModDataRecord, entryId: number, isGone?: boolean): void {
  const data: AddonModDataEntryChangedData = { dataId: database.id, entryId, isGone };
  CoreEvents.trigger(AddonModDataProvider.ENTRY_CHANGED, data, CoreSites.instance.getCurrentSiteId());
}
