import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import type { CoreRatingInfo } from '@/features/rating';
import type { CoreTagItem } from '@/features/tag';
import type { CoreFileUploaderFile } from '@/services/file-uploader';

/** A database in a course. Its templates are HTML that a teacher wrote; without one there is the client's own. */
export interface AddonModDataRecord extends CoreActivityRecord {
  /** Whether people can comment on its entries. */
  comments?: boolean;
  /** Whether a teacher looks at entries before the others see them. */
  approval?: boolean;
  /** In seconds; 0 where there is no limit. */
  timeavailablefrom?: number;
  timeavailableto?: number;
  /** How ratings are summed up; 0 where there are none. */
  assessed?: number;
  scale?: number;
  listtemplateheader?: string;
  listtemplate?: string;
  listtemplatefooter?: string;
  singletemplate?: string;
  addtemplate?: string;
  asearchtemplate?: string;
  csstemplate?: string;
}

/** What an entry is asked for. The parameters mean something else for each type. */
export interface AddonModDataField {
  id: number;
  type: string;
  name: string;
  required?: boolean;
  param1?: string | null;
  param2?: string | null;
  param3?: string | null;
  param4?: string | null;
  param5?: string | null;
}

/** What an entry holds for one field. */
export interface AddonModDataContent {
  fieldid: number;
  content: string | null;
  /** The second part, where a type has one: the longitude, the description of a picture. */
  content1?: string | null;
  files?: CoreFileUploaderFile[];
}

/** An entry as the site gives it. */
export interface AddonModDataSiteEntry {
  id: number;
  userid: number;
  fullname: string;
  /** 0 for everybody. */
  groupid: number;
  /** In seconds. */
  timecreated: number;
  timemodified: number;
  approved: boolean;
  /** Whether the user may change and delete it. */
  canmanageentry: boolean;
  contents?: AddonModDataContent[];
  tags?: CoreTagItem[];
}

/** An entry as the screens show it: with what the user has done to it since. */
export interface AddonModDataEntry extends Omit<AddonModDataSiteEntry, 'contents'> {
  /** By the number of the field. */
  contents: Readonly<Record<number, AddonModDataContent>>;
  /** Its place in the whole list, from 0; below 0 for those that the site doesn't have. Missing in other orders. */
  offset?: number;
  /** Changes of it wait on the device. */
  hasOffline?: boolean;
  /** What the site has, where these changes hide it. */
  contentsOnSite?: Readonly<Record<number, AddonModDataContent>>;
  /** Its deletion waits on the device. */
  deleted?: boolean;
  /** Why the site didn't take the changes. */
  refusal?: string;
}

export interface AddonModDataAccess {
  /** The database is open now. */
  timeavailable: boolean;
  canaddentry: boolean;
  canapprove: boolean;
  /** How many entries the user still has to add: for the task, and to see those of others. */
  entrieslefttoadd: number;
  entrieslefttoview: number;
}

export interface AddonModDataSiteEntries {
  entries: AddonModDataSiteEntry[];
  /** Of all pages. */
  totalcount: number;
  /** In a search: among how many. */
  maxcount?: number;
}

export interface AddonModDataSingleEntry<Entry = AddonModDataEntry> {
  entry: Entry;
  /** As the user wants it, where the site doesn't: both are shown then. */
  own?: Entry;
  ratinginfo?: CoreRatingInfo;
}

/** One condition of the advanced search. */
export interface AddonModDataCriterion {
  name: string;
  value: unknown;
}

/** What the list of entries is asked for. */
export interface AddonModDataSearch {
  /** Whether only what was searched for is shown. */
  searching: boolean;
  /** Whether the conditions count, or the text. */
  searchingAdvanced: boolean;
  text: string;
  advanced: readonly AddonModDataCriterion[];
  /** The number of a field, or one of the site's own orders. */
  sortBy: string;
  sortDirection: 'ASC' | 'DESC';
  /** From 0. */
  page: number;
}

export type AddonModDataMode = 'list' | 'show' | 'edit' | 'search';

/** What became of an entry; carried by `AddonModDataProvider.ENTRY_CHANGED`. */
export interface AddonModDataEntryChangedData {
  dataId: number;
  entryId: number;
  /** It is gone, also from the list. */
  isGone?: boolean;
}

/** One part of a value, as the site takes it. */
export interface AddonModDataValue {
  fieldid: number;
  subfield: string;
  value: unknown;
}

/** Why the site didn't take an entry: in general, and by the names of fields. */
export interface AddonModDataRefusal {
  generalnotifications?: string[];
  fieldnotifications?: { fieldname: string; notification: string }[];
}
