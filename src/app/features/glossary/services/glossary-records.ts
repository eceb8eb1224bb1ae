import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreUserLike } from '@/components/user-avatar/user-record';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import type { CoreRatingInfo } from '@/features/rating';
import type { CoreTagItem } from '@/features/tag';

// What the glossary's screens work with. Times are in seconds, and texts are HTML of the site unless they say otherwise.

export interface AddonModGlossaryRecord extends CoreActivityRecord {
  /** In which ways its entries may be listed. */
  browsemodes: string[];
  canaddentry?: boolean | number;
  /** Whether the site links its concepts wherever they stand. */
  usedynalink: boolean | number;
  allowcomments?: boolean | number;
  displayformat: string;
  /** How the ratings of an entry are summed up; 0 for no ratings. */
  assessed: number;
  scale: number;
}

export interface AddonModGlossaryEntry extends CoreUserLike {
  id: number;
  glossaryid: number;
  userid: number;
  userfullname: string;
  userpictureurl?: string;
  concept: string;
  definition: string;
  timecreated: number;
  timemodified: number;
  /** Otherwise only its author and the teachers see it. */
  approved: boolean | number;
  attachments?: CoreWSFileRecord[];
  tags?: CoreTagItem[];
  /** In the list by category. */
  categoryname?: string;
}

export interface AddonModGlossaryEntryDetails {
  entry: AddonModGlossaryEntry;
  glossary: AddonModGlossaryRecord;
  ratinginfo?: CoreRatingInfo;
}

export interface AddonModGlossaryCategory {
  id: number;
  /** HTML */
  name: string;
}

/** What the user says about an entry beside its text. */
export interface AddonModGlossaryEntryOptions {
  /** Ids of categories. */
  categories: number[];
  /** Plain text, a word on each line. */
  aliases: string;
  usedynalink: boolean;
  casesensitive: boolean;
  fullmatch: boolean;
}
