import type { DeviceFileEntry } from '@/device/file';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreSites } from '@/singletons/companions';
import { CoreOutbox, CoreOutboxEntry } from './outbox';
import { OUTBOX_TABLE } from './outbox-table';

/** Something that the site refused, and what of it only the user can say again. */
export interface CoreRefusedWork {
  readonly outbox: CoreOutbox<object>;
  readonly entry: CoreOutboxEntry<object>;
  readonly courseId?: number;
  readonly cmId?: number;
  /** HTML */
  readonly texts: readonly string[];
  readonly files: readonly (CoreWSFileRecord | DeviceFileEntry)[];
}

/** Under these names the features keep in their changes what somebody wrote. */
const WRITTEN = ['subject', 'message', 'text', 'add', 'assignfeedbackcomments_editor[text]'];

/** The refused work of all features that has words or files, whether or not its place can still be opened. */
export async function getRefusedWork(siteId = CoreSites.instance.getCurrentSiteId()): Promise<CoreRefusedWork[]> {
  const db = await CoreSites.instance.getSiteDb(siteId);
  const rows = await db.getRecords<{ outbox: string; refusal: string | null }>(OUTBOX_TABLE);
  const names = new Set(rows.filter(({ refusal }) => refusal !== null).map(({ outbox }) => outbox));
  const lists = [...names].map(async (name) => {
    const outbox = new CoreOutbox<object>(name);
    const refused = (await outbox.list(undefined, siteId)).filter(({ refusal }) => refusal !== undefined);
    return Promise.all(
      refused.map(async (entry) => ({
        outbox,
        entry,
        files: await outbox.getFiles(entry, siteId),
        ...describe(entry.data),
      })),
    );
  });
  return (await Promise.all(lists)).flat().filter(({ texts, files }) => texts.length || files.length);
}

function describe(data: object): Pick<CoreRefusedWork, 'texts' | 'courseId' | 'cmId'> {
  const texts: string[] = [];
  const place: { courseId?: number; cmId?: number } = {};
  const look = (part: object): void => {
    for (const [name, value] of Object.entries(part) as [string, unknown][]) {
      if (typeof value === 'object' && value !== null) {
        look(value);
      } else if (typeof value === 'string' && value && WRITTEN.includes(name)) {
        texts.push(value);
      } else if (typeof value === 'number' && (name === 'courseId' || name === 'cmId')) {
        place[name] = value;
      }
    }
  };
  look(data);
  return { ...place, texts };
}
