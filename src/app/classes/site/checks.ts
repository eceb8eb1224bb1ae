/*
 * Asks a site for its public settings and for the extension plugin's view of sign-in. Both
 * questions may replace `site.siteUrl` with a corrected address, so whatever reads it afterwards
 * uses the new one. The last two checks compare the functions in the site's info with what the
 * plugin answers.
 */
import type { CoreSite } from '@/classes/site';
import { CoreTextUtils, CoreUrlUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreAjaxWSError, CoreError, CoreWSError, CoreWSErrorSource } from '../errors';
import { translatedError } from '../translated-error';
import type { CoreSiteLocalMobileCheck, CoreSitePublicConfigRecord } from './types';

/** What the extension plugin answers. */
interface PluginAnswer extends CoreWSErrorSource {
  code?: number | string;
  error?: boolean;
  coresupported?: boolean;
}

/** Its errors by their codes, as texts for the user. */
const pluginErrors = new Map([
  [1, 'core.login.siteinmaintenance'],
  [2, 'core.login.webservicesnotenabled'],
  [4, 'core.login.mobileservicesnotenabled'],
]);
/** The extension is switched off, but the standard service works. */
const EXTENSION_DISABLED = 3;

/** What a site says about itself before anyone has signed in. */
export class CoreSiteChecks {
  constructor(protected readonly site: CoreSite) {}

  async getPublicConfig(): Promise<CoreSitePublicConfigRecord> {
    const config = await this.fetchPublicConfig();
    // Missing, empty or without http(s), it leaves the address alone. From http to https it is
    // adopted.
    const ownUrl = config.httpswwwroot;
    // A page in the middle must not talk the client down from https.
    if (ownUrl && /^https?:\/\//i.test(ownUrl) && !(isHttps(this.site.siteUrl) && !isHttps(ownUrl))) {
      this.site.siteUrl = ownUrl;
    }
    return config;
  }

  /**
   * Posts first and repeats the call by GET only after a "codingerror"; other failures go straight
   * to the caller.
   */
  protected async fetchPublicConfig(): Promise<CoreSitePublicConfigRecord> {
    const call = (options?: { noLogin: boolean; useGet: boolean }): Promise<CoreSitePublicConfigRecord> =>
      CoreWS.instance.callAjax('tool_mobile_get_public_config', {}, { siteUrl: this.site.siteUrl, ...options });
    try {
      return await call();
    } catch (error) {
      const knowsGet = this.site.isVersionGreaterEqualThan('3.8');
      const redirected = error instanceof CoreAjaxWSError && error.errorcode === 'codingerror';
      // Without site info the version is unknown, so GET is still tried. With info, a site below
      // 3.8 gets no second call.
      if (!redirected || (this.site.getInfo() && !knowsGet)) {
        throw error;
      }
      // A redirect in front of the site swallowed what was posted.
      try {
        return await call({ noLogin: true, useGet: true });
      } catch (secondError) {
        // Unless 3.8 is confirmed, the second failure may only mean that GET is not supported, so
        // the first one is reported.
        throw knowsGet ? secondError : error;
      }
    }
  }

  async checkLocalMobilePlugin(): Promise<CoreSiteLocalMobileCheck> {
    const service = CoreConstants.CONFIG.wsextservice;
    // Null stands for no configured service, a failed request or an empty reply alike.
    let answer = service ? await this.askPlugin(service, this.site.siteUrl) : null;
    if (answer?.errorcode === 'requirecorrectaccess') {
      const otherUrl = CoreUrlUtils.instance.addOrRemoveWWW(this.site.siteUrl);
      answer = await this.askPlugin(service, otherUrl);
      if (answer?.errorcode === 'requirecorrectaccess') {
        throw new CoreWSError(answer);
      }
      // Where nobody answers, the site cannot be.
      this.site.siteUrl = answer ? otherUrl : this.site.siteUrl;
    }

    if (answer === null) {
      return { code: 0 };
    }
    // A body that is plain text, such as a web page, also ends here, as it has no `code`.
    if (answer?.code === undefined) {
      return { code: 0, warning: 'core.login.localmobileunexpectedresponse' };
    }

    // The map's keys are numbers: "2" must become 2 to find its text.
    const code = parseInt(String(answer.code), 10);
    if (!answer.error) {
      return { code, service, coreSupported: !!answer.coresupported };
    }
    if (code === EXTENSION_DISABLED) {
      // Without `service`, which callers read as not installed.
      return { code: 0 };
    }
    throw translatedError(pluginErrors.get(code) ?? 'core.unexpectederror');
  }

  /** Null when nothing useful answers at the plugin's address. */
  protected async askPlugin(service: string, siteUrl: string): Promise<PluginAnswer | null> {
    try {
      const { body } = await CoreWS.instance.sendHTTPRequest<PluginAnswer | null>(
        `${CoreTextUtils.instance.removeEndingSlash(siteUrl)}/local/mobile/check.php`,
        { method: 'post', data: { service } },
      );
      return body;
    } catch {
      return null;
    }
  }

  checkIfAppUsesLocalMobile(): boolean {
    // The prefix counts anywhere in a name. Without info the result is false.
    return !!this.site.getInfo()?.functions?.some(({ name }) => name.includes(CoreConstants.WS_PREFIX));
  }

  /**
   * Resolves only when the plugin is there but unused; errors from the plugin check pass through.
   */
  async checkIfLocalMobileInstalledAndNotUsed(): Promise<void> {
    if (this.checkIfAppUsesLocalMobile()) {
      throw new CoreError('Already used.');
    }
    if (!(await this.checkLocalMobilePlugin()).service) {
      throw new CoreError('Not installed.');
    }
  }
}

function isHttps(url: string): boolean {
  return /^https:/i.test(url);
}
