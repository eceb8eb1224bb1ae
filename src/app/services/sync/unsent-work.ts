import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { escapeHTML } from '@/singletons/escape';
import { Translate } from '@/singletons/platform';
import { siteSchemas } from '../sites/schemas';
import type { CoreOutboxAbout } from './outbox';
import { OUTBOX_TABLE } from './outbox-table';

/** So many pieces are quoted, and so much of each: enough to know them again. */
const QUOTED = 3;
const QUOTE_LENGTH = 60;

/** What an account has only on this device, for who is about to delete it: how much, and how it begins. HTML. */
export async function describeUnsentWork(siteId: string): Promise<string> {
  const db = await CoreSites.instance.getSiteDb(siteId);
  const rows = await db.getRecords<{ about: string | null }>(OUTBOX_TABLE, undefined, 'id DESC');
  const others = [...siteSchemas.values()].flatMap(({ unsentTables = [] }) => unsentTables);
  const counts = await Promise.all(others.map((table) => db.countRecords(table)));
  const count = counts.reduce((sum, one) => sum + one, rows.length);
  if (!count) {
    return '';
  }
  const quotes = rows
    .flatMap(({ about }) => (about ? (JSON.parse(about) as CoreOutboxAbout).written : []))
    .map((text) => CoreTextUtils.instance.cleanTags(text, true).trim())
    .filter(Boolean)
    .slice(0, QUOTED)
    .map((text) => CoreTextUtils.instance.shortenText(text, QUOTE_LENGTH).replace(/&hellip;$/, '…'))
    .map((text) => `<br>“${escapeHTML(text)}”`);
  const heading = Translate.instance.instant('core.notsent') + Translate.instance.instant('core.labelsep');
  return `<strong>${heading} ${count}</strong>${quotes.join('')}`;
}
