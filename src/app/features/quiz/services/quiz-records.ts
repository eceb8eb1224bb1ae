import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import type { CoreQuestionRecord } from '@/features/question';

// What the site answers, with what screens show of it. Times are in seconds; texts are HTML unless they say otherwise.

/** Settings that the user may not know are missing. */
export interface AddonModQuizQuiz extends CoreActivityRecord {
  timeclose?: number;
  timelimit?: number;
  graceperiod?: number;
  /** 0: any number. */
  attempts?: number;
  grademethod?: number;
  decimalpoints?: number;
  /** The marks of all questions. */
  sumgrades?: number | null;
  /** The most that can be reached in the gradebook. */
  grade?: number;
  navmethod?: string;
  preferredbehaviour?: string;
  /** Seconds between a change and its saving on the site; 0: never. */
  autosaveperiod?: number;
  allowofflineattempts?: number;
  hasfeedback?: number;
  hasquestions?: number;

  // Added by `AddonModQuizHelper`.
  gradeMethodReadable?: string;
  sumGradesFormatted?: string;
  gradeFormatted?: string;
  showAttemptColumn?: boolean;
  showMarkColumn?: boolean;
  showGradeColumn?: boolean;
  showFeedbackColumn?: boolean;
  showReviewColumn?: boolean;
  isSequential?: boolean;
  syncTimeReadable?: string;
  readableTimeLimit?: string;
}

export interface AddonModQuizAttempt {
  id: number;
  /** Its number among those of the user. */
  attempt: number;
  /** Of the set of its questions. */
  uniqueid: number;
  /** Slots in order; 0 ends a page: "1,2,0,3,0". */
  layout: string;
  currentpage: number;
  preview?: number;
  state: string;
  timestart: number;
  timefinish: number;
  sumgrades?: number | null;

  /** Handed in on the device; the site doesn't know yet. */
  finishedOffline?: boolean;
}

/** An attempt as lists show it. */
export interface AddonModQuizShownAttempt extends AddonModQuizAttempt {
  readableState: string[];
  readableMark: string;
  readableGrade: string;
  highlightGrade: boolean;
  finished: boolean;
}

/** What the user may do in a quiz. Texts are plain. */
export interface AddonModQuizAccessInformation {
  canattempt: boolean;
  canpreview: boolean;
  canreviewmyattempts: boolean;
  /** What the rules say. */
  accessrules: string[];
  /** Their names. */
  activerulenames: string[];
  preventaccessreasons: string[];
}

export interface AddonModQuizAttemptAccessInformation {
  /** When it must be handed in, by the site's clock. */
  endtime?: number;
  /** No further attempt is left. */
  isfinished: boolean;
  preventnewattemptreasons: string[];
}

export interface AddonModQuizReviewOptions {
  someoptions: Record<string, number>;
  alloptions: Record<string, number>;
}

export interface AddonModQuizAttemptPage {
  attempt: AddonModQuizAttempt;
  /** Plain texts. */
  messages: string[];
  /** -1 after the last page. */
  nextpage: number;
  questions: CoreQuestionRecord[];
}

export interface AddonModQuizReview {
  /** Empty while something waits for a teacher. */
  grade?: number | string | null;
  attempt: AddonModQuizAttempt;
  additionaldata: { id: string; title: string; content: string }[];
  questions: CoreQuestionRecord[];
}

/** What the rules of a quiz want to know, by name. The site keeps none of it, so it goes with every call. */
export type AddonModQuizPreflightData = Record<string, string>;
