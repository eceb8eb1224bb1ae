import { BUILD } from './build';
import { CONFIG } from './config';

/** Fixed values that the whole client shares. */
export class CoreConstants {
  static readonly CONFIG = CONFIG;
  static readonly BUILD = BUILD;

  // Seconds.
  static readonly SECONDS_YEAR = 31536000;
  static readonly SECONDS_WEEK = 604800;
  static readonly SECONDS_DAY = 86400;
  static readonly SECONDS_HOUR = 3600;
  static readonly SECONDS_MINUTE = 60;

  // Bytes.
  /** From this size on a download is confirmed on any connection. */
  static readonly WIFI_DOWNLOAD_THRESHOLD = 104857600;
  /** From this size on a download is confirmed on a limited connection. */
  static readonly DOWNLOAD_THRESHOLD = 10485760;
  /** A download that would leave less than this is refused on Android. */
  static readonly MINIMUM_FREE_SPACE = 10485760;
  /** iOS tells free space imprecisely: it is shown only below this value. */
  static readonly IOS_FREE_SPACE_THRESHOLD = 524288000;

  /** An error with this message is never shown. New code throws a CoreSilentError instead. */
  static readonly DONT_SHOW_ERROR = 'CoreDontShowError';
  /** The site id of a stored redirect whose page needs no site. */
  static readonly NO_SITE_ID = 'NoSite';

  // Keys of app settings; switches are stored as 1 or 0.
  static readonly SETTINGS_RICH_TEXT_EDITOR = 'CoreSettingsRichTextEditor';
  static readonly SETTINGS_NOTIFICATION_SOUND = 'CoreSettingsNotificationSound';
  static readonly SETTINGS_SYNC_ONLY_ON_WIFI = 'CoreSettingsSyncOnlyOnWifi';
  static readonly SETTINGS_DEBUG_DISPLAY = 'CoreSettingsDebugDisplay';
  static readonly SETTINGS_REPORT_IN_BACKGROUND = 'CoreSettingsReportInBackground';
  static readonly SETTINGS_SEND_ON_ENTER = 'CoreSettingsSendOnEnter';
  static readonly SETTINGS_FONT_SIZE = 'CoreSettingsFontSize';
  static readonly SETTINGS_COLOR_SCHEME = 'CoreSettingsColorScheme';
  static readonly SETTINGS_ANALYTICS_ENABLED = 'CoreSettingsAnalyticsEnabled';

  /** Time-out of requests in ms, on a limited connection and on any other. */
  static readonly WS_TIMEOUT = 30000;
  static readonly WS_TIMEOUT_WIFI = 30000;
  /** The site's extension plugin offers copies of missing functions under this prefix. */
  static readonly WS_PREFIX = 'local_mobile_';

  /** Results of a site check: sign in through the system browser, or through the in-app browser. */
  static readonly LOGIN_SSO_CODE = 2;
  static readonly LOGIN_SSO_INAPP_CODE = 3;
  /** Key of the app setting that holds a pending single sign-on while the browser is open. */
  static readonly LOGIN_LAUNCH_DATA = 'CoreLoginLaunchData';

  // States of a file or of a package of files.
  static readonly DOWNLOADED = 'downloaded';
  static readonly DOWNLOADING = 'downloading';
  static readonly NOT_DOWNLOADED = 'notdownloaded';
  static readonly OUTDATED = 'outdated';
  static readonly NOT_DOWNLOADABLE = 'notdownloadable';

  // How the site wants a resource to open.
  static readonly RESOURCELIB_DISPLAY_AUTO = 0;
  static readonly RESOURCELIB_DISPLAY_EMBED = 1;
  static readonly RESOURCELIB_DISPLAY_FRAME = 2;
  static readonly RESOURCELIB_DISPLAY_NEW = 3;
  static readonly RESOURCELIB_DISPLAY_DOWNLOAD = 4;
  static readonly RESOURCELIB_DISPLAY_OPEN = 5;
  static readonly RESOURCELIB_DISPLAY_POPUP = 6;

  // What an activity module says it supports.
  static readonly FEATURE_GRADE_HAS_GRADE = 'grade_has_grade';
  static readonly FEATURE_GRADE_OUTCOMES = 'outcomes';
  static readonly FEATURE_ADVANCED_GRADING = 'grade_advanced_grading';
  static readonly FEATURE_CONTROLS_GRADE_VISIBILITY = 'controlsgradevisbility';
  static readonly FEATURE_PLAGIARISM = 'plagiarism';
  static readonly FEATURE_COMPLETION_TRACKS_VIEWS = 'completion_tracks_views';
  static readonly FEATURE_COMPLETION_HAS_RULES = 'completion_has_rules';
  static readonly FEATURE_NO_VIEW_LINK = 'viewlink';
  static readonly FEATURE_IDNUMBER = 'idnumber';
  static readonly FEATURE_GROUPS = 'groups';
  static readonly FEATURE_GROUPINGS = 'groupings';
  static readonly FEATURE_MOD_ARCHETYPE = 'mod_archetype';
  static readonly FEATURE_MOD_INTRO = 'mod_intro';
  static readonly FEATURE_MODEDIT_DEFAULT_COMPLETION = 'modedit_default_completion';
  static readonly FEATURE_COMMENT = 'comment';
  static readonly FEATURE_RATE = 'rate';
  static readonly FEATURE_BACKUP_TAVLIN2 = 'backup_tavlin2';
  static readonly FEATURE_SHOW_DESCRIPTION = 'showdescription';
  static readonly FEATURE_USES_QUESTIONS = 'usesquestions';

  static readonly MOD_ARCHETYPE_OTHER = 0;
  static readonly MOD_ARCHETYPE_RESOURCE = 1;
  static readonly MOD_ARCHETYPE_ASSIGNMENT = 2;
  static readonly MOD_ARCHETYPE_SYSTEM = 3;
}

/** The state of a file or of a package of files. */
export type CoreDownloadStatus = 'downloaded' | 'downloading' | 'notdownloaded' | 'outdated' | 'notdownloadable';

const statesByWeight: readonly string[] = [
  CoreConstants.NOT_DOWNLOADABLE,
  CoreConstants.DOWNLOADED,
  CoreConstants.DOWNLOADING,
  CoreConstants.OUTDATED,
  CoreConstants.NOT_DOWNLOADED,
];

/** The state of a list of packages, after one more of them. Begin without a state. */
export function determinePackagesStatus(current: string | undefined | null, packageStatus: string): string {
  const status = current || CoreConstants.NOT_DOWNLOADABLE;
  return statesByWeight.indexOf(packageStatus) > statesByWeight.indexOf(status) ? packageStatus : status;
}
