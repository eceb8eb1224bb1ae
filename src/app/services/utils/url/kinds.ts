import { CoreConstants } from '@/singletons/constants';
import { fileAreaAddress } from '@/singletons/file-area';
import { CoreUrl } from '@/singletons/url';
import { EXTERNAL_SERVICES } from './settings';
import { isPluginFileUrl, isThemeImageUrl } from './site-files';

// The last one before the web view's own is what native downloads use.
const localSchemes = ['file', 'filesystem', 'appfile', CoreConstants.CONFIG.ioswebviewscheme];

/** Whether the address names a file on this device. */
export function isLocalFileUrl(url: string): boolean {
  return isLocalFileUrlScheme(CoreUrl.parse(url).protocol) || url.startsWith(fileAreaAddress());
}

/** For a whole address ask isLocalFileUrl: in a browser the scheme alone doesn't tell. */
export function isLocalFileUrlScheme(scheme: string | undefined): boolean {
  return !!scheme && localSchemes.includes(scheme.toLowerCase());
}

/** Whether it is the picture that goes with an e-mail address. */
export function isGravatarUrl(url: string): boolean {
  return url.includes(`${EXTERNAL_SERVICES.avatars}/avatar`);
}

/** Whether the file behind the address can be kept on the device. */
export function isDownloadableUrl(url: string): boolean {
  return isPluginFileUrl(url) || isThemeImageUrl(url) || isGravatarUrl(url);
}

export function isAbsoluteURL(url: string): boolean {
  return /^[^:]{2,}:\/\//.test(url) || /^(?:tel|mailto|geo):/.test(url);
}

export function isHttpURL(url: string): boolean {
  return /^https?:\/\/./i.test(url);
}

/** The scheme of any address, with or without "//" after it; lower case only. */
export function getUrlScheme(url: string): string | undefined {
  return /^([a-z][a-z0-9+.-]*):/.exec(url)?.[1];
}

/** What stands before "://", in its letter case. */
export function getUrlProtocol(url: string): string | undefined {
  return /^([^/:.?]+):\/\//.exec(url)?.[1];
}

const openableSchemes = ['http', 'https', 'mailto', 'tel', 'sms', 'geo', 'market', 'itms-apps'];

/**
 * Whether a browser may be asked to open the address. Sites and their users write addresses: one with a script in it
 * would run with the rights of the app, next to the tokens of all its sites.
 */
export function isOpenableUrl(url: string): boolean {
  // Read as browsers do, who ignore letter case, and blanks before and inside the scheme.
  const scheme = URL.parse(url)?.protocol.slice(0, -1);
  return !!scheme && (openableSchemes.includes(scheme) || isLocalFileUrl(url));
}
