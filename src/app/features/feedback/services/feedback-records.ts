import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import type { CoreUserLike } from '@/components/user-avatar/user-record';

// What the site answers. Texts are HTML unless they say otherwise, times are in seconds.

/** The last three are only for who may change the questions. */
export interface AddonModFeedbackRecord extends CoreActivityRecord {
  /** The questions have numbers. */
  autonumbering?: boolean;
  /** One can answer again and again. */
  multiple_submit?: boolean;
  page_after_submit?: string;
  timeopen?: number;
  timeclose?: number;
}

/** What the user may do. */
export interface AddonModFeedbackAccessInfo {
  canviewanalysis: boolean;
  canviewreports: boolean;
  canedititems: boolean;
  /** Answer at all. */
  cancomplete: boolean;
  /** Answer now, unless that was done and can't be repeated. */
  cansubmit: boolean;
  isopen: boolean;
  /** There are no questions. */
  isempty: boolean;
  isanonymous: boolean;
}

export interface AddonModFeedbackItem {
  id: number;
  /** The kind of question; "label" is only a text, "pagebreak" begins a page. */
  typ: string;
  name: string;
  label: string;
  /** What its type keeps of it, in the type's own notation. */
  presentation: string;
  required: boolean | number;
  /** Shown only when this one was answered with `dependvalue`; 0 for always. */
  dependitem: number;
  dependvalue: string;
  /** Letters; "h" for no choice that says "nothing chosen". */
  options: string;
  itemfiles: CoreWSFileRecord[];
  itemnumber: number | null;
  /** What more its type needs. */
  otherdata: string | null;
  /** Added by the client, like the next one: what was answered before. Several choices as "1|3". */
  answer?: string;
  /** The answer as the site prints it, where it is only shown. HTML. */
  submittedValue?: string;
}

/** A field of the site's form. */
export interface AddonModFeedbackField {
  name: string;
  value: string | number;
}

/** A response as reports show it. */
export interface AddonModFeedbackAttempt extends CoreUserLike {
  id: number;
  /** Of who is not anonymous, as are the next three. */
  fullname?: string;
  userid?: number;
  courseid?: number;
  timemodified?: number;
  /** Of an anonymous one. */
  number?: number;
  /** The answers, by the ids of their items. */
  responses: { id: number | string; printval: string }[];
}

/** A page of responses: of those with names, and of the others. */
export interface AddonModFeedbackResponsesPage {
  attempts: AddonModFeedbackAttempt[];
  totalattempts: number;
  anonattempts: AddonModFeedbackAttempt[];
  totalanonattempts: number;
}

export interface AddonModFeedbackNonRespondent extends CoreUserLike {
  userid: number;
  fullname: string;
  /** Has begun, and not finished. */
  started: boolean;
}

/** What the answers to one question come to. */
export interface AddonModFeedbackSiteAnalysis {
  completedcount: number;
  itemscount: number;
  itemsdata: { item: AddonModFeedbackItem; data: string[] }[];
  warnings?: { warningcode: string; message: string }[];
}
