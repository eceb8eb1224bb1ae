import type { CoreSite } from '@/classes/site';
import type { CoreSitePublicConfigRecord } from '@/classes/site/types';

/** What a check of an address found out. */
export interface CoreSiteCheckResult {
  /** The address to use from now on. */
  siteUrl: string;
  /** How users sign in: one of `CoreConstants.LOGIN_SSO_...`, or else with the client's own form. */
  code: number;
  /** The key of a text for the user. */
  warning?: string;
  /** The web service to ask for a token. */
  service: string;
  /** Absent when the site didn't tell it. */
  config?: CoreSitePublicConfigRecord;
}

/** The answer of a site to user name and password. */
export interface CoreSiteTokenResult {
  token: string;
  /** The address that answered. */
  siteUrl: string;
  privateToken?: string;
}

/** A stored site, as lists show it. */
export interface CoreSiteListEntry {
  id: string;
  siteUrl: string;
  fullName?: string;
  /** May hold HTML. */
  siteName?: string;
  avatar?: string;
  siteHomeId?: number;
}

/** The stored sites to which an address belongs, and the one whose address it is. */
export interface CoreSiteRootURLResult {
  site?: CoreSite;
  siteIds: string[];
}
