// What the app and the page around a package both know. Only plain values and types: the page runs on the host of
// packages, where nothing else of the app is.

/** How a package is played; in the words of the standard, since it can ask for them. */
export const MODE_NORMAL = 'normal';
export const MODE_BROWSE = 'browse';
export const MODE_REVIEW = 'review';
export type AddonModScormMode = typeof MODE_NORMAL | typeof MODE_BROWSE | typeof MODE_REVIEW;

export const UPDATE_TOC_EVENT = 'addon_mod_scorm_update_toc';
export const LAUNCH_NEXT_SCO_EVENT = 'addon_mod_scorm_launch_next_sco';
export const LAUNCH_PREV_SCO_EVENT = 'addon_mod_scorm_launch_prev_sco';
export const GO_OFFLINE_EVENT = 'addon_mod_scorm_go_offline';

/** One stored value. Names of array members have an underscore before each index, as sites have them. */
export interface AddonModScormTrack {
  element: string;
  value: string | number;
}

/** The values of a SCO, by the names that sites give them. */
export interface AddonModScormScoData {
  /** What the learner has stored. */
  userdata: Record<string, string | number>;
  /** With what the SCO starts, which includes most of what was stored. */
  defaultdata: Record<string, string | number>;
}

export type AddonModScormUserData = Record<number, AddonModScormScoData>;

/** With what a SCO is started. */
export interface AddonModScormStart {
  scorm: { id: number; auto?: boolean | number; autocommit?: boolean | number };
  scoId: number;
  attempt: number;
  userData: AddonModScormUserData;
  mode: AddonModScormMode;
  offline: boolean;
  /** Of the SCO, relative to the page around it, or on another host. */
  src: string;
}

/** What the app tells the page. */
export type AddonModScormCommand =
  | { start: AddonModScormStart; session: string }
  /** Send what a page that was killed has left behind. */
  | { collect: string }
  | { offline: boolean }
  /** The SCO ends: what it forgets to save is saved for it. */
  | { close: true }
  | { stored: string };

/** What the page tells the app. Packages can say the same, so the app checks every word. */
export type AddonModScormMessage =
  { save: string; tracks: AddonModScormTrack[] } | { event: string } | { closed: true };
