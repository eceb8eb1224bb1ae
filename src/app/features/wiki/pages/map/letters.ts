import { plainName } from '@/pipes/plain-name';
import type { AddonModWikiPageEntry } from '../../services/wiki-records';

export interface AddonModWikiMapLetter {
  label: string;
  pages: AddonModWikiPageEntry[];
}

const titles = new Intl.Collator();

/** The pages in the order of their titles, under their first letters. */
export function constructMap(pages: readonly AddonModWikiPageEntry[]): AddonModWikiMapLetter[] {
  const map: AddonModWikiMapLetter[] = [];
  const keyOf = ({ title }: AddonModWikiPageEntry): string => plainName(title).toLowerCase().trim();
  for (const page of pages.toSorted((a, b) => titles.compare(keyOf(a), keyOf(b)))) {
    // By code point: half an emoji is no letter.
    const [first = ''] = plainName(page.title);
    const label = first.toLocaleUpperCase();
    if (map.at(-1)?.label !== label) {
      map.push({ label, pages: [] });
    }
    map.at(-1)!.pages.push(page);
  }
  return map;
}
