import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import type { CoreFileUploaderFile } from '@/services/file-uploader';

// What the site answers. Times are in seconds; texts are HTML unless they say otherwise.

export interface AddonModAssignAssign extends CoreActivityRecord {
  /** The number of its module. */
  cmid: number;
  introattachments?: CoreWSFileRecord[];
  allowsubmissionsfromdate: number;
  duedate: number;
  cutoffdate: number;
  /** Most points; below 0: a scale; 0: no grade. */
  grade: number;
  submissiondrafts: number;
  teamsubmission: number;
  preventsubmissionnotingroup: number;
  blindmarking: number;
  revealidentities: number;
  markingworkflow: number;
  requiresubmissionstatement: number;
  submissionstatement?: string;
  attemptreopenmethod: string;
  maxattempts: number;
  configs: AddonModAssignConfig[];
}

/** One setting of a plugin. */
export interface AddonModAssignConfig {
  subtype: string;
  plugin: string;
  name: string;
  value: string;
}

/** A part of a submission, or of the feedback for it. */
export interface AddonModAssignPlugin {
  type: string;
  /** Plain text. */
  name: string;
  fileareas?: { area: string; files?: CoreFileUploaderFile[] }[];
  editorfields?: { name: string; text: string; format: number }[];
}

export interface AddonModAssignSubmission {
  id: number;
  /** 0 for the submission of a team. */
  userid: number;
  groupid: number;
  /** From 0 on. */
  attemptnumber: number;
  timemodified: number;
  status: string;
  gradingstatus?: string;
  plugins?: AddonModAssignPlugin[];
}

export interface AddonModAssignGradingSummary {
  /** Of people, or of teams. */
  participantcount: number;
  submissionsenabled: boolean;
  submissiondraftscount: number;
  submissionssubmittedcount: number;
  submissionsneedgradingcount: number;
  /** The end of the key of a warning; older sites say only that there is one. */
  warnofungroupedusers: string | boolean;
}

export interface AddonModAssignLastAttempt {
  submission?: AddonModAssignSubmission;
  teamsubmission?: AddonModAssignSubmission;
  submissiongroup?: number | null;
  submissiongroupmemberswhoneedtosubmit?: number[];
  usergroups?: number[];
  locked: boolean;
  /** What the user may do; `caneditowner` says it of the owner. */
  canedit: boolean;
  caneditowner?: boolean;
  cansubmit: boolean;
  blindmarking: boolean;
  extensionduedate: number | null;
  gradingstatus: string;
}

export interface AddonModAssignFeedback {
  grade?: { attemptnumber: number; timemodified: number; grader: number; grade: string };
  gradefordisplay?: string;
  gradeddate?: number;
  plugins?: AddonModAssignPlugin[];
}

export interface AddonModAssignSubmissionStatus {
  gradingsummary?: AddonModAssignGradingSummary;
  lastattempt?: AddonModAssignLastAttempt;
  feedback?: AddonModAssignFeedback;
  previousattempts?: { attemptnumber: number; submission?: AddonModAssignSubmission }[];
}

export interface AddonModAssignParticipant {
  id: number;
  fullname: string;
  profileimageurl?: string;
  /** Shown in place of the name while names are hidden; -1 or missing: none. */
  recordid?: number;
  groups?: { id: number; name: string }[];
  /** The team. */
  groupid?: number;
  groupname?: string;
  submitted: boolean;
  requiregrading: boolean;
  submissionstatus?: string;
}

export interface AddonModAssignGrade {
  userid: number;
  attemptnumber: number;
  timemodified: number;
  /** "-1.00000": none. */
  grade: string;
}
