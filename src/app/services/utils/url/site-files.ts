import { addEndingSlash, concatenatePaths } from '@/singletons/paths';
import { isPartOfSite } from '@/singletons/site-address';
import { addParamsToUrl } from './params';

/**
 * Stands behind the address of a site file that a page or a player loads: it must not disturb a download of the same
 * address.
 */
export const EMBEDDED_MARK = '#tavlinmobile-embedded';

/** Whether the address carries a token already; "wstoken" and the like count too. */
const hasToken = /token=/;

/**
 * The address from which the client can fetch a file of the site: with the user's access key in its path where the
 * site allows that, else with the token. Any other address comes back unchanged.
 */
export function fixPluginfileURL(url: string, token: string, siteUrl: string, accessKey?: string): string {
  if (!url) {
    return '';
  }
  const fileUrl = url.replace(/&amp;/g, '&');
  const useAccessKey = canUseTokenPluginFile(fileUrl, siteUrl, accessKey);

  if (!useAccessKey && hasToken.test(fileUrl)) {
    return fileUrl;
  }
  // A token goes only to its own site. The text alone doesn't tell: "/../" can lead to somebody else on the same host.
  const isOfSite = fileUrl.startsWith(addEndingSlash(siteUrl)) && isPartOfSite(fileUrl, siteUrl);
  if (!isPluginFileUrl(fileUrl) || !isOfSite) {
    return fileUrl;
  }

  if (useAccessKey) {
    const keyUrl = fileUrl.replace(/(?:\/webservice)?\/pluginfile\.php/, () => `/tokenpluginfile.php/${accessKey}`);
    return addParamsToUrl(keyUrl, { offline: '1' });
  }
  const serviceUrl = fileUrl.startsWith(concatenatePaths(siteUrl, 'pluginfile.php'))
    ? fileUrl.replace('/pluginfile', '/webservice/pluginfile')
    : fileUrl;
  // "offline" makes the site serve files that it takes from elsewhere.
  return addParamsToUrl(serviceUrl, { token, offline: '1' });
}

/** Whether the file can be fetched with the access key in the path. */
export function canUseTokenPluginFile(url: string, siteUrl: string, accessKey?: string): boolean {
  return (
    !!accessKey &&
    // The site doesn't read arguments from the path, a key neither.
    !/[?&]file=/.test(url) &&
    // Plugins serve files through scripts of their own, which know no keys.
    (url.startsWith(concatenatePaths(siteUrl, 'pluginfile.php')) ||
      url.startsWith(concatenatePaths(siteUrl, 'webservice/pluginfile.php')))
  );
}

/** The address of a site file as a browser with a session uses it: without the token. */
export function unfixPluginfileURL(url: string, siteUrl?: string): string {
  if (!url) {
    return '';
  }
  const fileUrl = url.replace(/&amp;/g, '&');
  if (siteUrl && !fileUrl.startsWith(addEndingSlash(siteUrl))) {
    return fileUrl;
  }
  return fileUrl.replace('/webservice/pluginfile.php/', '/pluginfile.php/').replace(/([?&])token=[^&#]*&?/, '$1');
}

export function isPluginFileUrl(url: string): boolean {
  return url.includes('/pluginfile.php');
}

export function isThemeImageUrl(url: string): boolean {
  return url.includes('/theme/image.php');
}
