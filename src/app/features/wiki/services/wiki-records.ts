import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import type { CoreTagItem } from '@/features/tag';

// What the site answers. Titles and contents are HTML.

export interface AddonModWikiRecord extends CoreActivityRecord {
  wikimode: 'collaborative' | 'individual';
  /** The title that the first page of each subwiki has. Plain text. */
  firstpagetitle: string;
}

/** Whose part of a wiki something is; 0 and 0 where there is only one. */
export interface AddonModWikiOwner {
  groupid: number;
  userid: number;
}

export interface AddonModWikiSubwiki extends AddonModWikiOwner {
  /** 0 or less until it has a page. */
  id: number;
  wikiid: number;
  canedit: boolean;
}

/** A page in the list of its subwiki. */
export interface AddonModWikiPageEntry {
  /** Missing while the page waits on the device. */
  id?: number;
  title: string;
  firstpage?: boolean;
}

export interface AddonModWikiPage extends AddonModWikiOwner {
  id: number;
  wikiid: number;
  title: string;
  cachedcontent: string;
  caneditpage: boolean;
  tags?: CoreTagItem[];
}

/** A page, or a section of one, as its author writes it. */
export interface AddonModWikiPageSource {
  content: string;
  /** In the other two it is plain text with marks. */
  contentformat: 'html' | 'creole' | 'nwiki';
  /** Rises when somebody changes the page. */
  version: number;
}

export const isOwnedBy =
  ({ groupid, userid }: AddonModWikiOwner) =>
  (other: AddonModWikiOwner): boolean =>
    other.groupid === groupid && other.userid === userid;
