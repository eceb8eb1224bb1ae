import { plainName } from '@/pipes/plain-name';
import { CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import type { AddonModGlossaryEntry, AddonModGlossaryRecord } from './glossary-records';

/** A way to list the entries of a glossary. */
export interface AddonModGlossaryBrowseMode {
  key: 'letter' | 'cat' | 'newest' | 'updated' | 'author';
  /** The key of its name. */
  langkey: string;
}

interface Order extends AddonModGlossaryBrowseMode {
  /** Which of the site's modes allows it. */
  siteMode: string;
  /** The end of the site's function, and what it is asked. */
  read: readonly [by: string, args: Record<string, string | number>];
  /** What the divider above an entry says. Plain text. */
  divider(entry: AddonModGlossaryEntry): string;
  /** Makes the list of the one by letter, which the device may have; not every list can be made. */
  compare?(a: AddonModGlossaryEntry, b: AddonModGlossaryEntry): number;
}

const words = new Intl.Collator(undefined, { sensitivity: 'base' });

/** An "É" stands among the words with "E". */
function initialOf(concept: string): string {
  const [first = ''] = plainName(concept).trim().normalize('NFD');
  return first.toLocaleUpperCase();
}

function monthOf(time: number): string {
  return CoreTimeUtils.instance.userDate(time * 1000, 'core.strftimemonthyear');
}

const ORDERS: readonly Order[] = [
  {
    key: 'letter',
    langkey: 'addon.mod_glossary.byalphabet',
    siteMode: 'letter',
    read: ['letter', { letter: 'ALL' }],
    divider: ({ concept }) => initialOf(concept),
  },
  {
    key: 'cat',
    langkey: 'addon.mod_glossary.bycategory',
    siteMode: 'cat',
    read: ['category', { categoryid: 0 }],
    divider: ({ categoryname }) =>
      plainName(categoryname) || Translate.instance.instant('addon.mod_glossary.withoutcategory'),
  },
  {
    key: 'newest',
    langkey: 'addon.mod_glossary.bynewestfirst',
    siteMode: 'date',
    read: ['date', { order: 'CREATION', sort: 'DESC' }],
    divider: ({ timecreated }) => monthOf(timecreated),
    compare: (a, b) => b.timecreated - a.timecreated || b.id - a.id,
  },
  {
    key: 'updated',
    langkey: 'addon.mod_glossary.byrecentlyupdated',
    siteMode: 'date',
    read: ['date', { order: 'UPDATE', sort: 'DESC' }],
    divider: ({ timemodified }) => monthOf(timemodified),
    compare: (a, b) => b.timemodified - a.timemodified || b.id - a.id,
  },
  {
    key: 'author',
    langkey: 'addon.mod_glossary.byauthor',
    siteMode: 'author',
    read: ['author', { letter: 'ALL', field: 'LASTNAME', sort: 'ASC' }],
    divider: ({ userfullname }) => userfullname,
    compare: (a, b) => words.compare(a.userfullname, b.userfullname),
  },
];

export function orderOf(key: AddonModGlossaryBrowseMode['key']): Order {
  return ORDERS.find((order) => order.key === key)!;
}

/** The ways that a glossary allows. There is always one. */
export function browseModesOf(glossary?: AddonModGlossaryRecord): readonly AddonModGlossaryBrowseMode[] {
  const allowed = ORDERS.filter(({ siteMode }) => glossary?.browsemodes.includes(siteMode));
  return allowed.length ? allowed : ORDERS.slice(0, 1);
}
