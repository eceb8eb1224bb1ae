import type { CoreActivityRecord } from '@/core/courses/services/activity-records';

// What the site answers. Texts are HTML unless they say otherwise, times are in seconds.

/** When people see what was chosen; the site's numbers. */
export enum AddonModChoiceShowResults {
  Never = 0,
  AfterAnswering = 1,
  AfterClosing = 2,
  Always = 3,
}

export interface AddonModChoiceRecord extends CoreActivityRecord {
  /** Several options may be chosen. */
  allowmultiple: boolean;
  /** An answer may be changed and withdrawn. */
  allowupdate: boolean;
  /** The results name people. */
  publish: boolean;
  showresults: AddonModChoiceShowResults;
  /** Each option takes only so many answers. */
  limitanswers: boolean;
  /** And says how many, and how many it has. */
  showavailable?: boolean;
  /** 0 when there is no such time. */
  timeopen: number;
  timeclose: number;
}

export interface AddonModChoiceOption {
  id: number;
  text: string;
  /** The user has chosen it. */
  checked: boolean;
  /** The user can't choose it. */
  disabled: boolean;
  countanswers: number;
  maxanswers: number;
}

/** What was chosen how often. */
export interface AddonModChoiceResult {
  text: string;
  maxanswer: number;
  numberofuser: number;
  /** Its share as the user's language writes it, without a sign. */
  percentageamountfixed: string;
  userresponses: { userid: number; fullname: string; profileimageurl?: string }[];
}
