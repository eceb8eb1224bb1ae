import type { DeviceFileEntry } from '@/device/file';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreSites } from '@/singletons/companions';
import { CoreOutbox, CoreOutboxEntry } from './outbox';
import { OUTBOX_TABLE } from './outbox-table';

/** Something that the site refused, with what only the user can say again. */
export interface CoreRefusedWork {
  readonly outbox: CoreOutbox<object>;
  readonly entry: CoreOutboxEntry<object>;
  readonly files: readonly (CoreWSFileRecord | DeviceFileEntry)[];
}

/**
 * The refused work of all features, whether or not its place can still be opened. Without words, files or `isWhole` it is
 * a part of something, such as a save of a package: to discard that alone would spoil the rest.
 */
export async function getRefusedWork(siteId = CoreSites.instance.getCurrentSiteId()): Promise<CoreRefusedWork[]> {
  const db = await CoreSites.instance.getSiteDb(siteId);
  const rows = await db.getRecords<{ outbox: string; refusal: string | null }>(OUTBOX_TABLE);
  const names = new Set(rows.filter(({ refusal }) => refusal !== null).map(({ outbox }) => outbox));
  const lists = [...names].map(async (name) => {
    const outbox = new CoreOutbox<object>(name);
    const refused = (await outbox.list(undefined, siteId)).filter(({ refusal }) => refusal !== undefined);
    return Promise.all(refused.map(async (entry) => ({ outbox, entry, files: await outbox.getFiles(entry, siteId) })));
  });
  return (await Promise.all(lists))
    .flat()
    .filter(({ entry: { about }, files }) => about.isWhole || about.written.length || files.length);
}
