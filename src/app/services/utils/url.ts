/*
 * Gathers the address functions of the url modules in one injectable object. Its fields only refer
 * to the imported functions, so a change in a module reaches those who use the service and those
 * who import the function directly. The one method with work of its own waits for the current
 * language and then leaves the building of the address to buildDocsUrl.
 */
import { Injectable } from '@angular/core';
import { CoreLang } from '@/singletons/companions';
import { addOrRemoveWWW, buildLink, formatURL, getUsernameFromUrl, removeProtocolAndWWW } from './url/addresses';
import { buildDocsUrl } from './url/docs';
import {
  getUrlProtocol,
  getUrlScheme,
  isAbsoluteURL,
  isDownloadableUrl,
  isGravatarUrl,
  isHttpURL,
  isLocalFileUrl,
  isLocalFileUrlScheme,
} from './url/kinds';
import { addParamsToUrl, extractUrlParams, getLastFileWithoutParams, removeUrlParams } from './url/params';
import {
  canUseTokenPluginFile,
  fixPluginfileURL,
  isPluginFileUrl,
  isThemeImageUrl,
  unfixPluginfileURL,
} from './url/site-files';
import { getYoutubeEmbedUrl } from './url/video';

/** Building addresses, and the tokens in those of site files. Each operation is described where it is defined. */
@Injectable({ providedIn: 'root' })
export class CoreUrlUtilsProvider {
  /**
   * These are fields of the instance, not methods on the prototype: a subclass can't reach them
   * through super, and a test has to replace them on the object itself.
   */
  readonly fixPluginfileURL = fixPluginfileURL;
  readonly canUseTokenPluginFile = canUseTokenPluginFile;
  readonly unfixPluginfileURL = unfixPluginfileURL;

  readonly extractUrlParams = extractUrlParams;
  readonly addParamsToUrl = addParamsToUrl;
  readonly removeUrlParams = removeUrlParams;
  readonly getLastFileWithoutParams = getLastFileWithoutParams;

  readonly isPluginFileUrl = isPluginFileUrl;
  readonly isThemeImageUrl = isThemeImageUrl;
  readonly isGravatarUrl = isGravatarUrl;
  readonly isDownloadableUrl = isDownloadableUrl;
  readonly isAbsoluteURL = isAbsoluteURL;
  readonly isHttpURL = isHttpURL;
  readonly isLocalFileUrl = isLocalFileUrl;
  readonly isLocalFileUrlScheme = isLocalFileUrlScheme;
  readonly getUrlScheme = getUrlScheme;
  readonly getUrlProtocol = getUrlProtocol;
  readonly getUsernameFromUrl = getUsernameFromUrl;

  readonly formatURL = formatURL;
  readonly addOrRemoveWWW = addOrRemoveWWW;
  readonly removeProtocolAndWWW = removeProtocolAndWWW;
  readonly buildLink = buildLink;
  readonly getYoutubeEmbedUrl = getYoutubeEmbedUrl;

  /** A page of the platform's documentation, in the version of the site and the user's language. Never fails. */
  async getDocsUrl(release?: string, page = 'Mobile_app'): Promise<string> {
    // A failed lookup of the language falls back on English instead of rejecting the promise.
    const language = await CoreLang.instance.getCurrentLanguage().catch(() => 'en');
    return buildDocsUrl(release, page, language);
  }
}
