import type { CoreMenuItem } from '@/services/utils/utils/lists';

// What the site answers.

export interface CoreGradesCell {
  class?: string;
  /** HTML */
  content?: string | null;
}

/** The cells that the report of a site can have beside the name, in the site's order. */
export const GRADE_COLUMNS = [
  'weight',
  'grade',
  'range',
  'percentage',
  'lettergrade',
  'rank',
  'average',
  'feedback',
  'contributiontocoursetotal',
] as const;

export type CoreGradesColumnName = (typeof GRADE_COLUMNS)[number];

export type CoreGradesReportRow = Partial<Record<CoreGradesColumnName, CoreGradesCell>> & {
  itemname?: CoreGradesCell & { id: string; colspan?: number };
  /** The bar beside the rows of a category. */
  leader?: { class?: string; rowspan?: number };
};

export interface CoreGradesReport {
  courseid: number;
  userid: number;
  /** A row without cells is an empty list. */
  tabledata: (CoreGradesReportRow | [])[];
}

export interface CoreGradesCourseGrade {
  courseid: number;
  /** Text to show as it is. */
  grade: string;
}

/** What the gradebook knows of one thing that is graded in an activity. */
export interface CoreGradesActivityItem {
  cmid?: number;
  /** 0: the activity itself. From 1000 on: its outcomes. */
  itemnumber: number | null;
  outcomeid: number | null;
  scaleid: number | null;
  /** Points, or the place in the scale from 1 on. */
  graderaw?: number | null;
  /** HTML, like the feedback. */
  gradeformatted?: string;
  feedback?: string | null;
  gradedategraded?: number | null;
  gradeislocked?: boolean | null;
  gradeisoverridden?: boolean | null;
}

// What the screens show.

export interface CoreGradesCourseEntry extends CoreGradesCourseGrade {
  /** HTML */
  courseFullName: string;
}

export interface CoreGradesTableColumn {
  name: 'gradeitem' | CoreGradesColumnName;
  colspan: number;
  /** A phone held upright has no room for it. */
  hiddenPhone: boolean;
}

/** A row of the table. Its cells are HTML; those that the site doesn't give are missing. */
export interface CoreGradesTableRow extends Partial<Record<CoreGradesColumnName, string>> {
  /** Of the grade item, or of the category. */
  id: number;
  /** Empty for a row without cells. */
  itemtype: 'category' | 'item' | '';
  rowclass: string;
  rowspan: number;
  colspan: number;
  icon?: string;
  /** The address of a picture. */
  image?: string;
  /** The name, without icon and link. */
  gradeitem: string;
  /** The item's page on the site. */
  link?: string;
}

export interface CoreGradesTable {
  columns: CoreGradesTableColumn[];
  rows: CoreGradesTableRow[];
}

/** One row of the table as a screen of its own shows it. */
export interface CoreGradesItem extends Partial<Record<CoreGradesColumnName, string>> {
  itemname: string;
  link?: string;
  icon?: string;
  image?: string;
}

/** How an activity is graded; for those who grade. */
export interface CoreGradesActivitySettings {
  /** The most points; 0 where a scale or nothing is given. */
  maxGrade: number;
  /** The choices of its scale. The first stands for no grade: -1. */
  scale?: CoreMenuItem[];
  /** "simple", "rubric", "guide" ... The client can only give simple grades. */
  method: string;
  /** The first choice of each stands for none: 0. */
  outcomes: { id: number; name: string; options: CoreMenuItem[] }[];
}
