import { CoreLogger } from '@/singletons/logger';

/** A page to open after the app restarts. */
export interface CoreRedirectData {
  /** The site to load first, or `CoreConstants.NO_SITE_ID`. */
  siteId?: string;
  page?: string;
  params?: Record<string, unknown>;
  /** When it was stored, in ms. */
  timemodified?: number;
}

const SITE_ID = 'CoreRedirectSiteId';
const PAGE = 'CoreRedirectState';
const PARAMS = 'CoreRedirectParams';
const TIME = 'CoreRedirectTime';

const logger = CoreLogger.getInstance('CoreAppProvider');

/** Storing an empty site id, page and record clears it. */
export function storeRedirect(siteId: string, page: string, params: Record<string, unknown>): void {
  try {
    localStorage.setItem(SITE_ID, siteId);
    localStorage.setItem(PAGE, page);
    localStorage.setItem(PARAMS, JSON.stringify(params));
    localStorage.setItem(TIME, String(Date.now()));
  } catch (error) {
    // The app then opens at its usual page.
    logger.warn('Redirect not stored:', error);
  }
}

export function readRedirect(): CoreRedirectData {
  try {
    const params = localStorage.getItem(PARAMS);
    return {
      siteId: localStorage.getItem(SITE_ID) || undefined,
      page: localStorage.getItem(PAGE) || undefined,
      params: params ? (JSON.parse(params) as Record<string, unknown>) : undefined,
      timemodified: parseInt(localStorage.getItem(TIME) || '0', 10),
    };
  } catch (error) {
    logger.error('Error loading redirect data:', error);
    return {};
  }
}
