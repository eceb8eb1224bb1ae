import type { CoreWSReplyType } from '@/services/ws/types';

/** How a request of a site treats the response cache, the queue and errors. */
export interface CoreSiteRequestPreSets {
  /** Answer from a fresh cache entry, or share an identical request that is on its way. */
  getFromCache?: boolean;
  saveToCache?: boolean;
  /** Share an identical request that still waits in the queue. */
  reusePending?: boolean;
  /** False: a failed call is not answered from an old cache entry. */
  emergencyCache?: boolean;
  /** Accept a cache entry of any age. */
  omitExpires?: boolean;
  /** Never call the site: answer from the cache or fail. */
  forceOffline?: boolean;
  /** Stored with the answer, to find or invalidate it by this key or by how the key begins. */
  cacheKey?: string;
  getCacheUsingCacheKey?: boolean;
  getEmergencyCacheUsingCacheKey?: boolean;
  /** Only the newest answer of the key is kept. */
  uniqueCacheKey?: boolean;
  /** Arguments that leave no trace in the cache. A weak password could be guessed from the digest of a stored answer. */
  secretArguments?: readonly string[];
  /** Stored with the answer, to measure and delete the data of a component. */
  component?: string;
  componentId?: number;
  /** How long the answer stays fresh: one of `CoreSite.FREQUENCY_...`. */
  updateFrequency?: number;
  /** For what each start asks for: it stays fresh when a screen is pulled down. */
  outlivesRefresh?: boolean;
  /** False: the site's text filters are not applied to the answer. */
  filter?: boolean;
  /** False: the addresses of files stay as the site stores them. */
  rewriteurls?: boolean;
  /** Send at once, alone. */
  skipQueue?: boolean;
  /** Error codes that are remembered as the answer. */
  cacheErrors?: string[];
  /** An error of the function itself removes the cached answer instead of falling back to it. */
  deleteCacheIfWSError?: boolean;
  /** The kind of value that the function answers with; "object" when absent, which includes lists. */
  typeExpected?: CoreWSReplyType;
  /** False when the function may answer with nothing. */
  responseExpected?: boolean;
  /**
   * For `write`: it only asks, or tells the site what no screen shows, such as a visit or a draft. Anything else makes
   * older answers expire.
   */
  changesNothing?: boolean;
}

export interface CoreSiteFunction {
  name: string;
  version?: string;
}

/** What a site tells about itself and the user who signed in. */
export interface CoreSiteInfoRecord {
  siteurl: string;
  sitename: string;
  username: string;
  userid: number;
  fullname: string;
  firstname?: string;
  lastname?: string;
  lang?: string;
  userpictureurl?: string;
  /** The course that is the site's home page. */
  siteid?: number;
  /** Begins with the release number: "3.9.2+ (Build: ...)". */
  release?: string;
  version?: string;
  functions?: CoreSiteFunction[];
  /** The functions by their names; made by the client. */
  functionsByName?: Record<string, CoreSiteFunction>;
  advancedfeatures?: { name: string; value: number }[];
  downloadfiles?: number;
  uploadfiles?: number;
  usercanmanageownfiles?: boolean;
  /** In bytes; 0 means without limit. */
  userquota?: number;
  usermaxuploadfilesize?: number;
  userprivateaccesskey?: string;
}

/** The settings of a site by their names. */
export type CoreSiteConfigMap = Record<string, string>;

/** What a site tells before anyone has signed in. */
export interface CoreSitePublicConfigRecord {
  wwwroot?: string;
  httpswwwroot?: string;
  sitename?: string;
  guestlogin?: number;
  rememberusername?: number;
  authloginviaemail?: number;
  registerauth?: string;
  forgottenpasswordurl?: string;
  authinstructions?: string;
  authnoneenabled?: number;
  enablewebservices?: number;
  enablemobilewebservice?: number;
  maintenanceenabled?: number;
  maintenancemessage?: string;
  logourl?: string;
  compactlogourl?: string;
  typeoflogin?: number;
  launchurl?: string;
  mobilecssurl?: string;
  tool_mobile_disabledfeatures?: string;
  identityproviders?: CoreSiteIdentityProvider[];
  country?: string;
  agedigitalconsentverification?: boolean;
  supportname?: string;
  supportemail?: string;
  autolang?: number;
  lang?: string;
  langmenu?: number;
  langlist?: string;
  locale?: string;
  tool_mobile_minimumversion?: string;
  tool_mobile_iosappid?: string;
  tool_mobile_androidappid?: string;
  tool_mobile_setuplink?: string;
}

export interface CoreSiteIdentityProvider {
  name: string;
  iconurl: string;
  url: string;
}

/** Whether the site has the extension plugin, and how it wants users to sign in. */
export interface CoreSiteLocalMobileCheck {
  /** 0 without a wish of its own, else one of `CoreConstants.LOGIN_SSO_...`. */
  code: number;
  /** The web service of the extension. */
  service?: string;
  /** The key of a text for the user. */
  warning?: string;
  /** The site's standard service supports that way of signing in too. */
  coreSupported?: boolean;
}
