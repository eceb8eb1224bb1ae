import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';

// What the site answers, as screens show it. Texts are HTML unless they say otherwise.

export interface AddonModH5PActivityRecord extends CoreActivityRecord {
  /** The number of its context, which names it in reports. */
  context: number;
  /** Whether the site records attempts. */
  enabletracking: boolean;
  /** What is switched off around the content, as bits: see `readDisplayOptions`. */
  displayoptions?: number;
  /** As the teacher uploaded it: one file, or none. */
  package?: CoreWSFileRecord[];
  /** With all that it needs to run; not every site tells it here. */
  deployedfile?: CoreWSFileRecord;
}

export interface AddonModH5PActivityAccess {
  /** The user's attempts are recorded. */
  cansubmit?: boolean;
  /** The user may see everybody's. */
  canreviewattempts?: boolean;
}

export interface AddonModH5PActivityAttempt {
  id: number;
  userid: number;
  /** Its number among those of the user. */
  attempt: number;
  /** In milliseconds. */
  timecreated: number;
  /** In seconds. */
  duration: number;
  durationReadable: string;
  rawscore: number;
  maxscore: number;
  completion?: boolean | number | null;
  /** Null when the content tells no outcome. */
  success: boolean | number | null;
  results?: AddonModH5PActivityResult[];
}

/** Of one question of the content. */
export interface AddonModH5PActivityResult {
  description: string;
  content?: string;
  interactiontype: string;
  /** False when the site can't show answers of this kind. */
  track?: boolean;
  rawscore: number;
  maxscore: number;
  /** Plain text, like the two others. */
  optionslabel?: string;
  correctlabel?: string;
  answerlabel?: string;
  options?: {
    description: string;
    correctanswer?: AddonModH5PActivityAnswer;
    useranswer?: AddonModH5PActivityAnswer;
  }[];
}

export interface AddonModH5PActivityAnswer {
  /** Plain text. */
  answer?: string;
  correct?: boolean;
  incorrect?: boolean;
  text?: boolean;
  checked?: boolean;
  pass?: boolean;
  fail?: boolean;
}

export interface AddonModH5PActivityUserAttempts {
  attempts?: AddonModH5PActivityAttempt[];
  /** Those that count for the grade, under a plain text of the site. */
  scored?: { title: string; attempts: AddonModH5PActivityAttempt[] };
}
