import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceFileEntry } from '@/device/file';
import type { CoreFileUploaderFile } from '@/services/file-uploader';

/** Names and values of form fields, as they are sent. */
export type CoreQuestionAnswers = Record<string, string>;

export interface CoreQuestionField {
  name: string;
  value: string;
}

/** Files of an answer that the site doesn't take. */
export interface CoreQuestionRefusal {
  files: DeviceFileEntry[];
  /** For the user. */
  reason: string;
}

/** A question of an attempt: the site's record with what screens show of it. */
export interface CoreQuestionRecord {
  /** Its place in the attempt. */
  slot: number;
  type: string;
  page: number;
  /** Missing for an item that only informs. */
  number?: number;
  /** As the site names it; missing when the user may not know. */
  state?: string;
  /** The state, to be read. */
  status?: string;
  sequencecheck?: number;
  /** As the site's own pages show it, with its form fields. Never put on screen as it is. */
  html?: string;
  /** Missing where the site takes no files with answers. */
  responsefileareas?: { area: string; files?: CoreWSFileRecord[] }[];
  /** JSON; only essays have some. */
  settings?: string | null;

  // Read from its HTML.
  readableMark?: string;
  stateClass?: string;

  // Filled when `core-question` shows it.
  /** How it is attempted: "deferredfeedback" ... */
  behaviour?: string;
  /** Its answers come from the device: the site may not have them. */
  isRestored?: boolean;
  validationError?: string;
  behaviourButtons?: CoreQuestionBehaviourButton[];
  feedbackHtml?: string;
  commentHtml?: string;
  /** The files of an answer that is being written. The list is edited in place. */
  attachments?: CoreFileUploaderFile[];
  /** What the site didn't take of them when the answer was last sent. */
  refusals?: CoreQuestionRefusal[];
}

/** A button such as "Check" that belongs to the way in which a question is attempted. */
export interface CoreQuestionBehaviourButton {
  /** Its label. */
  value: string;
  disabled: boolean;
  /** What is sent with the answers of the page when it is pressed. */
  answers: CoreQuestionAnswers;
}

/** By slot. */
export type CoreQuestionSequenceChecks = Record<number, CoreQuestionField>;
