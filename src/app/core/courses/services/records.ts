import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { CorePageParams } from '@/services/navigator';
import type { CoreDownloadStatus } from '@/singletons/constants';

// Records are shared: what a screen adds to one is seen by everybody who holds it. Times are in seconds. Texts of the
// site are HTML unless they say otherwise.

/** A course, as screens know it. What depends on the user is missing where they have nothing to do with the course. */
export interface CoreCourseRecord {
  id: number;
  fullname: string;
  shortname?: string;
  /** The name to show; `fullname` where it is missing. */
  displayname?: string;
  summary?: string;
  categoryid?: number;
  categoryname?: string;
  /** The name of its format: "topics", "weeks", "singleactivity" ... */
  format?: string;
  startdate?: number;
  enddate?: number;
  /** Its teachers. */
  contacts?: { id: number; fullname: string }[];
  customfields?: { name: string; shortname: string; type: string; value: string }[];
  /** 0: only for those who teach. Ask `isCourseHidden`, since sites send it in several forms. */
  visible?: number;
  /** The user has taken it out of their own lists. */
  hidden?: boolean;
  isfavourite?: boolean;
  isEnrolled?: boolean;
  /** The ways in, for somebody who isn't enrolled. */
  enrollment?: CoreCourseEnrolmentWay[];
  courseImage?: string;
  /** The colour of its card when it has no picture, and the place in the palette when that is missing too. */
  color?: string;
  colorNumber?: number;
  /** The picture at the top of its contents. */
  imageThumb?: string;
  /** In percent. Nothing, null or a negative number: there is none to show. */
  progress?: number | null;
  completionusertracked?: boolean;
  enablecompletion?: boolean | number;
  courseformatoptions?: Record<string, string | number>;
  lastaccess?: number | null;
  /** The user has done all that the course asks for. */
  completed?: boolean | null;
}

/** How people get into a course. */
export interface CoreCourseEnrolmentWay {
  /** The key of a text. */
  name: string;
  icon?: string;
  /** The address of a picture, where there is no icon. */
  img?: string;
}

export interface CoreCourseCategoryRecord {
  id: number;
  name: string;
  description?: string;
  parent?: number;
  /** The courses directly in it. */
  coursecount?: number;
}

export interface CoreCourseSectionRecord {
  id: number;
  name: string;
  /** Plain text, for buttons and lists; `name` where it is empty. */
  formattedName?: string;
  summary?: string;
  /** Its place in the course. */
  section?: number;
  modules: CoreCourseModuleRecord[];
  /** Only the number 0 hides it. */
  visible?: number;
  /** Only false closes it to the user. */
  uservisible?: boolean;
  availabilityinfo?: string;
  /** It lies beyond the number of sections that the course shows. */
  hiddenbynumsections?: boolean;
  hasContent?: boolean;

  // Added by the screens.
  downloadStatus?: CoreDownloadStatus;
  isDownloading?: boolean;
  isCalculating?: boolean;
  canCheckUpdates?: boolean;
  /** Modules of a running download: done, and in all. */
  count?: number;
  total?: number;
  /** The share of its modules that the user has completed, in percent. */
  progress?: number;
  totalSize?: number;
}

/** An activity or a resource of a course. */
export interface CoreCourseModuleRecord {
  /** The number of its place in the course: files, groups, completion and texts go by it. */
  id: number;
  /** The number of the activity itself, which its own functions of the site take. */
  instance?: number;
  /** The type: "forum", "quiz" ... */
  modname: string;
  /** The type, for people. Plain text. */
  modnametranslated?: string;
  name: string;
  description?: string;
  /** The address of its icon. */
  modicon?: string;
  /** Its page on the site. */
  url?: string;
  /** Only the number 0 hides it. */
  visible?: number;
  /** Only false closes it to the user. */
  uservisible?: boolean;
  /** 0: it has no row anywhere. */
  visibleoncoursepage?: number;
  availabilityinfo?: string;
  /** It is open to the user, though the course page doesn't show it to everybody. */
  isStealth?: boolean;
  /** Missing when its completion isn't followed. */
  completiondata?: CoreCourseModuleCompletionRecord;
  /** Files and addresses that belong to a resource, in order. */
  contents?: CoreCourseModuleContent[];
  /** How its row looks, and what a tap does. */
  handlerData?: CoreCourseModuleHandlerData;
  /** Bytes on the device; added by the screens about storage. */
  totalSize?: number;
}

/** How the row of a module looks. Its handler may change it later, in the record itself: the screens follow. */
export interface CoreCourseModuleHandlerData {
  /** HTML. */
  title: string;
  /** The address of a picture. */
  icon?: string;
  class?: string;
  /** Plain text. */
  a11yTitle?: string;
  /** Opens the module, with further parameters for its page. Without it, the row can't be tapped. */
  action?(params?: CorePageParams): unknown;
  buttons?: CoreCourseModuleHandlerButton[];
  /** The handler is busy with the module. */
  spinner?: boolean;
  /** The rest isn't known yet. */
  loading?: boolean;
  /** HTML. */
  extraBadge?: string;
  extraBadgeColor?: string;
}

export interface CoreCourseModuleHandlerButton {
  icon: string;
  iosIcon?: string;
  mdIcon?: string;
  /** The key of a text, which gets the row's title as `$a`. */
  label: string;
  hidden?: boolean;
  action(event: Event): unknown;
}

export interface CoreCourseModuleCompletionRecord {
  /** One of `CoreCourseProvider.COMPLETION_TRACKING_...`. */
  tracking: number;
  /** One of `CoreCourseProvider.COMPLETION_...`. */
  state: number;
  timecompleted?: number;
  /** Other modules open when this one is completed. */
  valueused?: boolean;
  /** The user changed it without a network, and the site doesn't know yet. */
  offline?: boolean;
}

export interface CoreCourseModuleContent extends CoreWSFileRecord {
  /** "content": a record in `content`, such as the chapters of a book. */
  type: 'file' | 'url' | 'content';
  content?: string;
  tags?: { id: number; rawname: string; tagcollid: number; taginstancecontextid: number }[];
}
