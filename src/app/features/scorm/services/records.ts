import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import type { AddonModScormTrack } from '../run-time/contract';

/** A package as the site describes it. While it isn't open to the user, most of it is missing. */
export interface AddonModScormRecord extends CoreActivityRecord {
  version?: string;
  packageurl?: string;
  packagesize?: number;
  sha1hash?: string;
  protectpackagedownloads?: boolean;
  reference?: string;
  launch?: number;
  popup?: boolean | number;
  width?: number;
  height?: number;
  auto?: boolean | number;
  autocommit?: boolean | number;
  hidetoc?: number;
  hidebrowse?: boolean;
  displayattemptstatus?: number;
  displaycoursestructure?: boolean;
  maxattempt?: number;
  lastattemptlock?: boolean;
  /** 0 no, 1 once the last one is finished, 2 always. */
  forcenewattempt?: number;
  maxgrade?: number;
  grademethod?: number;
  whatgrade?: number;
  /** In place of all that could be played. HTML. */
  warningMessage?: string;
}

/** An entry of a package, as the site lists it. */
export interface AddonModScormSco {
  id: number;
  organization: string;
  /** The `identifier` of the entry above. */
  parent: string;
  identifier: string;
  title: string;
  launch: string;
  scormtype: string;
  extradata?: { element: string; value: string }[];
}

export interface AddonModScormAccess {
  canviewscores: boolean;
}

export interface AddonModScormAttempt {
  number: number;
  /** -1 when it can't be calculated. */
  grade: number;
}

/** The attempts of the user. */
export interface AddonModScormAttemptCount {
  /** How many the site has. */
  online: number;
  /** The numbers of those with something that the site lacks. */
  offline: number[];
  /** The highest number; 0 when there is none. */
  last: number;
}

/** What waits on the device. */
export type AddonModScormUnsent = { cmId: number; courseId: number; attempt: number } & (
  | { kind: 'save'; scoId: number; tracks: AddonModScormTrack[] }
  /** The attempt began here; the site doesn't know it. */
  | { kind: 'new' }
  /** A SCO is being played, or was when the app ended: its last saves may wait on the host of packages. */
  | { kind: 'session'; scoId: number }
);
