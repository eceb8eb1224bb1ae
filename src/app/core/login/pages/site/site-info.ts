/*
 * Turns a site record into the texts for the screen: getSiteDisplay settles which parts may be
 * shown, and extendSiteInfo joins the permitted ones into a title, a location and an address
 * without its protocol.
 */
import { CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreUrl } from '@/singletons/url';
import { CoreLoginSiteInfo } from '@/core/login/services/helper';

/** What the screen shows of a site. */
export type SiteDisplay = Record<
  'displaysitename' | 'displayimage' | 'displayalias' | 'displaycity' | 'displaycountry' | 'displayurl',
  boolean
>;

/** A site with the texts that the screen shows. */
export interface CoreLoginSiteInfoExtended extends CoreLoginSiteInfo {
  /** Empty when addresses aren't shown. */
  noProtocolUrl: string;
  title: string;
  location: string;
}

export function getSiteDisplay(): SiteDisplay {
  // The configured settings are spread last, so they win over these defaults; a key that is
  // missing there stays true.
  return {
    displaysitename: true,
    displayimage: true,
    displayalias: true,
    displaycity: true,
    displaycountry: true,
    displayurl: true,
    ...CoreConstants.CONFIG.sitefindersettings,
  };
}

export function extendSiteInfo(site: CoreLoginSiteInfo, display: SiteDisplay): CoreLoginSiteInfoExtended {
  const name = display.displaysitename ? site.name : '';
  const alias = (display.displayalias && site.alias) || '';
  const city = (display.displaycity && site.city) || '';
  const country = display.displaycountry && site.countrycode ? CoreUtils.instance.getCountryName(site.countrycode) : '';

  // Hidden and missing parts are empty strings by now, so "Central" and "CC" give "Central (CC)",
  // while "Central" without an alias stays as it is.
  return {
    ...site,
    noProtocolUrl: display.displayurl && site.url ? CoreUrl.removeProtocol(site.url) : '',
    title: name && alias ? `${name} (${alias})` : name + alias,
    location: city && country ? `${city} - ${country}` : city + country,
  };
}
