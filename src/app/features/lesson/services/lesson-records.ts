import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';

// What the site answers. Times are in seconds; texts are HTML unless they say otherwise.

/** In place of a page: the end of a lesson. */
export const LESSON_EOL = -9;

/** All but the common members are missing until the password is right. */
export interface AddonModLessonLesson extends CoreActivityRecord {
  /** Seconds for a retake; 0 without a limit. */
  timelimit?: number;
  retake?: boolean;
  progressbar?: boolean;
  slideshow?: boolean;
  /** Of the slide show, in pixels. */
  width?: number;
  height?: number;
  mediafiles?: CoreWSFileRecord[];
  /** After a wrong answer the question is offered again. */
  review?: boolean;
  /** Without it there is neither a download nor play without a network. */
  allowofflineattempts?: boolean;

  // What the judge goes by.
  /** The highest grade. */
  grade?: number;
  /** Answers have scores. */
  custom?: boolean;
  /** The running score is shown. */
  ongoing?: boolean;
  /** Answers without words of their own get some. */
  feedback?: boolean;
  /** Tries for each question; 0 without a limit. */
  maxattempts?: number;
  minquestions?: number;
  maxpages?: number;
  /** After a right answer: 0 in order, 1 an unseen page, 2 an unanswered one. */
  nextpagedefault?: number;
}

export interface AddonModLessonPage {
  id: number;
  title?: string;
  contents?: string;
  /** 0: a question. */
  type: number;
  qtype: number;
  /** Short answers: the patterns are regular expressions. Multiple choice: several can be chosen. */
  qoption: boolean;
  nextpageid: number;
  display: boolean;
  displayinmenublock: boolean;
}

export interface AddonModLessonAnswer {
  id: number;
  answer?: string;
  response?: string;
  /** 0: the same page. */
  jumpto?: number;
  score?: number;
}

/** Where an answer leads. */
export interface AddonModLessonJump {
  pageid: number;
  answerid: number;
  jumpto: number;
  /** The page that `jumpto` means there. */
  calculatedjump: number;
}

export interface AddonModLessonNotice {
  /** Plain text. */
  message: string;
}

export interface AddonModLessonAccess {
  canmanage: boolean;
  canviewreports: boolean;
  /** Finished retakes, and so the number of the one in hand. */
  attemptscount: number;
  firstpageid: number;
  lastpageseen: number;
  leftduringtimedsession: boolean;
  preventaccessreasons: { reason: string; message: string }[];
}

export interface AddonModLessonPageData {
  /** The page that is shown in place of the one asked for; `LESSON_EOL`: the lesson is at its end. */
  newpageid: number;
  page?: AddonModLessonPage;
  pagecontent?: string;
  answers: AddonModLessonAnswer[];
  ongoingscore: string;
  progress: number | null;
  displaymenu: boolean;
  messages: AddonModLessonNotice[];
}

/** What became of a page that was sent. */
export interface AddonModLessonProcessed {
  newpageid: number;
  /** One of these two: the next page comes without feedback. */
  inmediatejump: boolean;
  nodefaultresponse: boolean;
  feedback: string;
  correctanswer: boolean;
  noanswer: boolean;
  isessayquestion: boolean;
  maxattemptsreached: boolean;
  reviewmode: boolean;
  ongoingscore: string;
  messages: AddonModLessonNotice[];
}

/** An answer to a question, as the site counts it. */
export interface AddonModLessonTry {
  pageid: number;
  /** 0: none of those that the teacher expected. */
  answerid: number;
  correct: boolean;
  useranswer?: string | null;
}

/** What somebody has done so far in a retake. */
export interface AddonModLessonProgress {
  /** In order. */
  tries: readonly AddonModLessonTry[];
  /** The pages without a question that were left by a button. */
  viewed: readonly number[];
}

/** Names and values of a form, as the site gets them. */
export type AddonModLessonFormData = Readonly<Record<string, string>>;

/** One entry of the end of a lesson. */
export interface AddonModLessonEolEntry {
  value: unknown;
  /** Plain text, except for "displayscorewithessays". */
  message: string;
  /** Of "reviewlesson": the page with which the review begins. */
  pageid?: number;
}

/** The end of a lesson, by the names of its entries. */
export type AddonModLessonEolData = Readonly<Record<string, AddonModLessonEolEntry | undefined>>;

export interface AddonModLessonActivityLink {
  /** Whether it was taken apart; otherwise the label holds its own link. */
  formatted: boolean;
  href: string;
  label: string;
}

export interface AddonModLessonOverview {
  lessonscored: boolean;
  numofattempts: number;
  avescore: number | null;
  highscore: number | null;
  lowscore: number | null;
  avetime: number | null;
  hightime: number | null;
  lowtime: number | null;
  students?: AddonModLessonStudent[];
}

export interface AddonModLessonStudent {
  id: number;
  fullname: string;
  /** Percent. */
  bestgrade: number;
  attempts: { try: number; grade: number | null; timestart: number; end: number }[];
}

export interface AddonModLessonAnswerPage {
  page?: AddonModLessonPage;
  title: string;
  contents: string;
  qtype: string;
  grayout: boolean;
  answerdata?: { score: string; response: string; answers?: [answer: string, badge?: string][] };
}

export interface AddonModLessonUserRetake {
  userstats: {
    grade: number;
    completed: number;
    timetotake: number;
    gradeinfo?: { earned: number; total: number };
  };
  answerpages: AddonModLessonAnswerPage[];
}
