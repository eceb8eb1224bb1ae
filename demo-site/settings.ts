/*
 * Builds the settings a site starts with and reads single values of their `config`. Texts in there
 * keep the placeholder "{site}" until `configValue` fills in the address the caller passes, so one
 * set of settings can serve under several addresses.
 */
import type { Settings } from './commands.ts';

/**
 * One entry a line, its parts separated by "|". An empty part keeps its place, as in the last
 * entry, because the parts are told apart by position.
 */
const CUSTOM_MENU = [
  'Tide table|{site}/docs/tides|embedded|en|fa-water',
  'Gezeiten|{site}/docs/tides|embedded|de|fa-water',
  'School office|{site}/docs/office|inappbrowser||fa-envelope',
].join('\n');

/** Behind courses without a picture. */
const COURSE_COLOURS = [
  '#81ecec',
  '#74b9ff',
  '#a29bfe',
  '#dfe6e9',
  '#00b894',
  '#0984e3',
  '#b2bec3',
  '#fdcb6e',
  '#fd79a8',
  '#6c5ce7',
];

/**
 * Builds new objects and lists on each call, so a change to one site's settings doesn't reach
 * another's. The colours are numbered from 1: index 0 becomes `core_admin_coursecolor1`, and the
 * tenth colour ends up as `core_admin_coursecolor10`.
 */
export function defaultSettings(): Settings {
  return {
    siteName: 'Harbour School',
    release: '3.9.3 (Build: 20201109)',
    version: '2020061503',
    webServices: true,
    mobileService: true,
    maintenance: false,
    maintenanceMessage: '',
    loginType: 1,
    fileKeys: true,
    downloads: true,
    uploads: true,
    storesEmoji: true,
    refusedFileStatus: 403,
    withoutFunctions: [],
    extraFunctions: [],
    prefixedFunctions: ['core_user_agree_site_policy'],
    features: {
      usecomments: 1,
      usetags: 1,
      enablenotes: 1,
      messaging: 1,
      messagingallusers: 1,
      enablebadges: 1,
      enablecompletion: 1,
      enableblogs: 1,
    },
    pushNotifications: true,
    groupMessaging: true,
    sitePlugins: true,
    identityProviders: true,
    signUp: true,
    profileFields: true,
    challenge: false,
    ageCheck: false,
    config: {
      sitepolicy: '{site}/policy/policy.html',
      sitepolicyhandler: '',
      tool_mobile_apppolicy: '',
      tool_mobile_forcelogout: '0',
      tool_mobile_disabledfeatures: '',
      tool_mobile_customlangstrings: '',
      tool_mobile_custommenuitems: CUSTOM_MENU,
      tool_mobile_filetypeexclusionlist: '',
      tool_mobile_minimumversion: '',
      tool_mobile_androidappid: '',
      tool_mobile_iosappid: '',
      tool_mobile_setuplink: '',
      frontpageloggedin: '0,5,2,7',
      numsections: '1',
      calendar_site_timeformat: '0',
      ...Object.fromEntries(COURSE_COLOURS.map((colour, index) => [`core_admin_coursecolor${index + 1}`, colour])),
    },
  };
}

/** A value of `config` as the site gives it: "{site}" stands for the site's own address. */
export function configValue(settings: Settings, name: string, root: string): string {
  // A name that isn't set gives an empty text, not an error.
  return (settings.config[name] ?? '').replaceAll('{site}', root);
}
