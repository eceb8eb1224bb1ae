import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import type { CoreUserProfile } from '@/features/user';
import type { CoreFileUploaderFile } from '@/services/file-uploader';

// What the screens of workshops show. Times are in seconds; texts are HTML unless they say otherwise.

export interface AddonModWorkshopWorkshop extends CoreActivityRecord {
  /** The way to assess: "rubric". */
  strategy: string;
  /** A number of `AddonModWorkshopProvider.PHASE_...`, or one between two of them. */
  phase: number;
  instructauthors?: string;
  instructreviewers?: string;
  conclusion?: string;
  /** The most points for a submission, and for assessing. */
  grade: number;
  gradinggrade: number;
  /** Digits behind the point. */
  gradedecimals: number;
  /** 0: none, 1: allowed, 2: required. Older sites don't say it. */
  submissiontypetext?: number;
  submissiontypefile?: number;
  nattachments: number;
  maxbytes: number;
  submissionfiletypes: string;
  /** As above, for what reviewers say to authors. */
  overallfeedbackmode: number;
  overallfeedbackfiles: number;
  overallfeedbackmaxbytes: number;
}

/** What the user may do in a workshop. */
export interface AddonModWorkshopAccess {
  creatingsubmissionallowed: boolean;
  modifyingsubmissionallowed: boolean;
  assessingallowed: boolean;
  /** False: first come the examples. */
  examplesassessedbeforesubmission: boolean;
  examplesassessedbeforeassessment: boolean;
  cansubmit: boolean;
  canpeerassess: boolean;
  canviewallsubmissions: boolean;
  canviewallassessments: boolean;
  canpublishsubmissions: boolean;
  canallocate: boolean;
  canoverridegrades: boolean;
  candeletesubmissions: boolean;
}

export interface AddonModWorkshopTask {
  /** "submit", "examples" and "prepareexamples" are known; others only tell tasks apart. */
  code: string;
  /** Plain text. */
  title: string;
  details?: string;
  link?: string | null;
  /** Nothing: no state; empty: not done; "info": only to know; "1": done. Some sites send numbers or booleans. */
  completed?: string | number | boolean | null;
}

export interface AddonModWorkshopPhase {
  code: number;
  /** Plain text. */
  title: string;
  tasks: AddonModWorkshopTask[];
  /** Where the site moves the workshop on into this phase; empty where the user can't. */
  switchUrl: string;
}

/** Points as people read them; missing where there is no grade. */
export type AddonModWorkshopGrade = string | undefined;

export interface AddonModWorkshopSubmission {
  /** 0 for one that the site doesn't have yet. */
  id: number;
  workshopid: number;
  /** 0 where the author isn't told. */
  authorid: number;
  title: string;
  content: string;
  /** The files that the text embeds. */
  contentfiles?: CoreWSFileRecord[];
  attachmentfiles: CoreFileUploaderFile[];
  /** Missing as long as the site doesn't have it. */
  timemodified?: number;
  published: boolean;
  submissiongrade?: AddonModWorkshopGrade;
  /** A teacher's grade in place of the computed one. */
  submissiongradeover?: AddonModWorkshopGrade;
  /** The author's, for assessing. */
  gradinggrade?: AddonModWorkshopGrade;
  feedbackauthor?: string;
  /** Who wrote that. */
  gradeoverby?: number;

  /** Something of it isn't on the site yet. */
  offline?: boolean;
  /** It is to be deleted on the site. */
  deleted?: boolean;

  /** Assessments with a grade, and all of them. */
  reviewedbycount?: number;
  reviewedby?: AddonModWorkshopAssessment[];
  reviewerofcount?: number;
  reviewerof?: AddonModWorkshopAssessment[];

  author?: CoreUserProfile;
  evaluator?: CoreUserProfile;
}

export interface AddonModWorkshopAssessment {
  id: number;
  submissionid: number;
  /** 0 where the reviewer isn't told. */
  reviewerid: number;
  weight: number;
  /** What the submission is worth by it; missing until it was assessed. */
  grade?: AddonModWorkshopGrade;
  /** What the assessment itself is worth. */
  gradinggrade?: AddonModWorkshopGrade;
  gradinggradeover?: AddonModWorkshopGrade;
  /** Who wrote `feedbackreviewer`. */
  gradinggradeoverby?: number;
  feedbackreviewer?: string;
  feedbackauthor?: string;
  feedbackcontentfiles?: CoreWSFileRecord[];
  feedbackattachmentfiles: CoreFileUploaderFile[];

  offline?: boolean;
  /** The user's own. */
  ownAssessment?: boolean;
  /** What it is about, for lists of what somebody has to assess, or has assessed. */
  submission?: AddonModWorkshopSubmission;
  reviewer?: CoreUserProfile;
  evaluator?: CoreUserProfile;
}

/** One question of the form with which submissions are assessed. */
export interface AddonModWorkshopDimension {
  /** The site's number of it. */
  dimensionid: string;
  /** Plain text: "Aspect 1". */
  dimtitle: string;
  description: string;
  /** Points or words, the first for none. */
  grades?: AddonModWorkshopGradeChoice[];
  /** The two answers about mistakes. */
  grade0?: string;
  grade1?: string;
  /** The levels of a rubric. */
  fields?: { levelid: number; definition: string }[];
  /** What a plugin of the site adds. */
  [other: string]: unknown;
}

export interface AddonModWorkshopGradeChoice {
  value: number;
  /** Plain text. */
  label: string;
}

/** The answer to one question, under the names that the site has for its parts. */
export interface AddonModWorkshopAnswer {
  grade?: number;
  /** Plain text while it is edited, HTML otherwise. */
  peercomment?: string;
  chosenlevelid?: number;
  [other: string]: unknown;
}

export interface AddonModWorkshopForm {
  fields: AddonModWorkshopDimension[];
  /** How many of them are shown. */
  dimenssionscount: number;
}

/** The user's own grades, ready to be read. */
export interface AddonModWorkshopUserGrades {
  submissionlongstrgrade?: string;
  assessmentlongstrgrade?: string;
}
