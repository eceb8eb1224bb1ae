import type { CoreUserProfile } from '@/features/user';

// Times are in seconds. Names are plain texts; descriptions and the names of activities are HTML.

/** What somebody is to learn, and until when. */
export interface AddonCompetencyPlan {
  id: number;
  name: string;
  description: string;
  userid: number;
  /** 0 for none. */
  duedate: number;
  statusname: string;
  /** The colour of the theme that goes with the status. */
  statuscolor: string;
  template?: { shortname: string };
}

export interface AddonCompetencyPlanData {
  plan: AddonCompetencyPlan;
  competencies: AddonCompetencyPlanCompetency[];
  competencycount: number;
  proficientcompetencycount: number;
  /** From 0 to 100; the text has no sign for it. */
  proficientcompetencypercentage: number;
  proficientcompetencypercentageformatted: string;
}

export interface AddonCompetencyPlanCompetency {
  competency: AddonCompetencyCompetency;
  /** How it was when the plan was completed. */
  usercompetencyplan?: AddonCompetencyUserCompetency;
  /** How it is now. */
  usercompetency?: AddonCompetencyUserCompetency;
}

export interface AddonCompetencyCompetency {
  id: number;
  shortname: string;
  /** Its name within the framework. */
  idnumber: string;
  description: string;
}

/** The place of a competency in its framework. */
export interface AddonCompetencyPath {
  framework: { id: number; name: string };
  ancestors: { id: number; name: string; last: boolean }[];
  /** Whether the user may see what it leads through. */
  showlinks: boolean;
  /** Where the site has its pages about competencies. */
  pluginbaseurl: string;
  pagecontextid: number;
}

export interface AddonCompetencySummary {
  competency: AddonCompetencyCompetency;
  comppath: AddonCompetencyPath;
  hasrelatedcompetencies: boolean;
  relatedcompetencies: AddonCompetencyCompetency[];
}

/** How far somebody has got with a competency. */
export interface AddonCompetencyUserCompetency {
  /** Null until somebody has rated it. */
  proficiency: boolean | null;
  gradename: string;
  /** Whether it waits for a review; 0 or missing for no. */
  status?: number;
  statusname?: string;
}

/** Something that led to a rating. */
export interface AddonCompetencyEvidence {
  actionuser?: CoreUserProfile;
  timemodified: number;
  gradename: string;
  description: string;
  note: string | null;
}

export interface AddonCompetencyCourseModule {
  id: number;
  name: string;
  url: string;
  iconurl: string;
}

/** A competency, and how far somebody has got with it in a plan or a course. */
export interface AddonCompetencyUserCompetencySummary {
  competency: AddonCompetencySummary;
  evidence: AddonCompetencyEvidence[];
  usercompetency?: AddonCompetencyUserCompetency;
  usercompetencyplan?: AddonCompetencyUserCompetency;
  usercompetencycourse?: AddonCompetencyUserCompetency;
  /** Only in a course. */
  coursemodules?: AddonCompetencyCourseModule[];
}

export interface AddonCompetencyCourseCompetencies {
  competencies: AddonCompetencyCourseCompetency[];
  statistics: AddonCompetencyCourseStatistics;
  cangradecompetencies: boolean;
  settings: { pushratingstouserplans: boolean };
}

export interface AddonCompetencyCourseCompetency {
  competency: AddonCompetencyCompetency;
  comppath: AddonCompetencyPath;
  usercompetencycourse?: AddonCompetencyUserCompetency;
  /** What completing the course can do to the competency. */
  ruleoutcomeoptions: { text: string; selected: boolean }[];
  coursemodules: AddonCompetencyCourseModule[];
  plans?: { name: string; url: string; userid: number }[];
}

export interface AddonCompetencyCourseStatistics {
  competencycount: number;
  proficientcompetencycount: number;
  proficientcompetencypercentage: number;
  canbegradedincourse: boolean;
  canmanagecoursecompetencies: boolean;
  leastproficientcount: number;
  leastproficient: AddonCompetencyCompetency[];
}
