import { firstValueFrom, timeout } from 'rxjs';
import { CoreAjaxError, CoreAjaxWSError, CoreSiteError } from '@/classes/errors';
import { CoreSite } from '@/classes/site';
import type { CoreSiteLocalMobileCheck, CoreSitePublicConfigRecord } from '@/classes/site/types';
import { translatedError } from '@/classes/translated-error';
import { CoreApp, CoreSites, CoreTextUtils, CoreUrlUtils, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { Http, Translate } from '@/singletons/platform';
import { askPatiently } from '../ws/busy-site';
import { isUnencrypted } from './encryption';
import type { CoreSiteCheckResult, CoreSiteTokenResult } from './types';

interface TokenReply {
  token?: string;
  privatetoken?: string;
  error?: string;
  errorcode?: string;
}

const HTTPS = 'https://';
const HTTP = 'http://';
const TOKEN_SCRIPT = '/login/token.php';
const WEB_SERVICES_OFF = 'enablewsdescription';
/** What sites say that have no code for it. */
const WEB_SERVICES_OFF_TEXT = 'Web services must be enabled in Advanced features.';

function translatedSiteError(key: string, params?: object): CoreSiteError {
  return new CoreSiteError({ message: Translate.instance.instant(key, params) });
}

function hasMessage(error: unknown): boolean {
  return !!CoreTextUtils.instance.getErrorMessageFromError(error as Error);
}

function hasSameMessage(error: unknown, other: Error): boolean {
  return error instanceof Error && error.message === other.message;
}

function isCritical(error: unknown): boolean {
  return error instanceof CoreSiteError && !!error.critical;
}

/** Finds out whether a site answers at an address, and gets a token from it. Nothing is stored. */
export class CoreSiteFinder {
  /** @param services The web service of each address that was checked. */
  constructor(protected readonly services: Map<string, string>) {}

  async checkSite(siteUrl: string, protocol: string): Promise<CoreSiteCheckResult> {
    const address = CoreUrlUtils.instance.formatURL(siteUrl);
    if (!CoreUrlUtils.instance.isHttpURL(address)) {
      throw translatedError('core.login.invalidsite');
    }
    if (!CoreApp.instance.isOnline()) {
      throw translatedError('core.networkerrormsg');
    }
    if (/^\s*https:/i.test(siteUrl)) {
      // Whoever can block https in between would get the password over http.
      return this.checkSiteWithProtocol(address, HTTPS);
    }

    try {
      return await this.checkSiteWithProtocol(address, protocol);
    } catch (firstError) {
      if (isCritical(firstError)) {
        throw firstError;
      }
      try {
        return await this.checkSiteWithProtocol(address, protocol === HTTPS ? HTTP : HTTPS);
      } catch (secondError) {
        if (isCritical(secondError)) {
          throw secondError;
        }
        // A site is silent over the protocol that it doesn't speak. What it says over the other one tells more.
        const trouble = translatedError('core.cannotconnecttrouble');
        throw (
          [firstError, secondError].find((error) => hasMessage(error) && !hasSameMessage(error, trouble)) ?? trouble
        );
      }
    }
  }

  async checkSiteWithProtocol(siteUrl: string, protocol: string): Promise<CoreSiteCheckResult> {
    const address = await this.findAnsweringAddress(siteUrl.replace(/^https?:\/\//i, protocol));
    const site = new CoreSite(undefined, address);

    const plugin = await this.checkPlugin(site);
    const service = plugin.service || CoreConstants.CONFIG.wsservice;
    this.services.set(address, service);

    let code = plugin.code;
    let config: CoreSitePublicConfigRecord | undefined;
    const signsInByPlugin =
      plugin.code === CoreConstants.LOGIN_SSO_CODE || plugin.code === CoreConstants.LOGIN_SSO_INAPP_CODE;
    if (plugin.coreSupported || !signsInByPlugin) {
      config = await this.readPublicConfig(site);
      if (config) {
        assertUsable(config);
        code ||= config.typeoflogin ?? 0;
      }
    }

    // The checks may have found the site's own address.
    this.services.set(site.getURL(), service);
    const warning = plugin.warning ?? (isUnencrypted(site.getURL()) ? 'core.login.unencryptedsite' : undefined);
    return { siteUrl: site.getURL(), code, warning, service, config };
  }

  /** The address itself, or the one with or without "www.". */
  protected async findAnsweringAddress(address: string): Promise<string> {
    try {
      await this.siteExists(address);
      return address;
    } catch (firstError) {
      stopWithoutWebServices(firstError);

      const otherAddress = CoreUrlUtils.instance.addOrRemoveWWW(address);
      try {
        await this.siteExists(otherAddress);
        return otherAddress;
      } catch (secondError) {
        stopWithoutWebServices(secondError);
        throw hasMessage(firstError) ? firstError : secondError;
      }
    }
  }

  protected async checkPlugin(site: CoreSite): Promise<CoreSiteLocalMobileCheck> {
    try {
      return await site.checkLocalMobilePlugin();
    } catch (error) {
      throw new CoreSiteError({
        message: CoreTextUtils.instance.getErrorMessageFromError(error as Error),
        critical: true,
      });
    }
  }

  /** Nothing when the site has no such function, or can't be asked. */
  protected async readPublicConfig(site: CoreSite): Promise<CoreSitePublicConfigRecord | undefined> {
    try {
      return await site.getPublicConfig();
    } catch (error) {
      if (isCritical(error)) {
        throw error;
      }
      const isOffered = (error instanceof CoreAjaxError || error instanceof CoreAjaxWSError) && error.available === 1;
      if (!isOffered) {
        return undefined;
      }
      const errorcode = error instanceof CoreAjaxWSError ? error.errorcode : undefined;
      let message = error.message;
      if (errorcode === 'codingerror') {
        const redirected = await CoreUtils.instance.checkRedirect(site.getURL());
        message = Translate.instance.instant(redirected ? 'core.login.sitehasredirect' : 'core.cannotconnecttrouble');
      }
      throw new CoreSiteError({ message, errorcode, critical: true });
    }
  }

  async siteExists(siteUrl: string): Promise<void> {
    let reply: TokenReply | null;
    try {
      reply = await this.askForToken(siteUrl, {});
    } catch (error) {
      if (isCritical(error)) {
        throw error;
      }
      throw translatedSiteError('core.cannotconnecttrouble');
    }
    if (reply === null) {
      throw translatedSiteError('core.cannotconnect', { $a: CoreSite.MINIMUM_TAVLIN_VERSION });
    }

    const { error, errorcode } = reply;
    if (errorcode === WEB_SERVICES_OFF || errorcode === 'requirecorrectaccess') {
      throw new CoreSiteError({ message: error, errorcode });
    }
    if (error === WEB_SERVICES_OFF_TEXT) {
      throw new CoreSiteError({ message: error, errorcode: WEB_SERVICES_OFF });
    }
  }

  async getUserToken(
    siteUrl: string,
    username: string,
    password: string,
    service?: string,
    retry?: boolean,
  ): Promise<CoreSiteTokenResult> {
    if (!CoreApp.instance.isOnline()) {
      throw translatedError('core.networkerrormsg');
    }
    service ||= CoreSites.instance.determineService(siteUrl);

    const reply = await this.askForToken(siteUrl, { username, password, service }).catch((error: unknown) => {
      throw isCritical(error) ? error : translatedError('core.cannotconnecttrouble');
    });
    if (!reply) {
      throw translatedError('core.cannotconnecttrouble');
    }
    const { token, privatetoken, error, errorcode } = reply;
    if (token) {
      return { token, siteUrl, privateToken: privatetoken };
    }
    if (!error) {
      throw translatedError('core.login.invalidaccount');
    }

    if (errorcode === 'requirecorrectaccess' && !retry) {
      const otherAddress = CoreUrlUtils.instance.addOrRemoveWWW(siteUrl);
      return this.getUserToken(otherAddress, username, password, service, true);
    }
    if (errorcode === 'missingparam' && (await CoreUtils.instance.checkRedirect(siteUrl + TOKEN_SCRIPT))) {
      // What was posted got lost on the way.
      throw translatedSiteError('core.login.sitehasredirect');
    }
    throw new CoreSiteError({ message: error, errorcode });
  }

  /** Without name and password the site says what is missing, and so that it is there. */
  protected askForToken(siteUrl: string, fields: Record<string, string>): Promise<TokenReply | null> {
    const reply = Http.instance.post<TokenReply | null>(siteUrl + TOKEN_SCRIPT, fields);
    return askPatiently(() => firstValueFrom(reply.pipe(timeout(CoreWS.instance.getRequestTimeout()))));
  }
}

function stopWithoutWebServices(error: unknown): void {
  if (error instanceof CoreSiteError && (error.critical || error.errorcode === WEB_SERVICES_OFF)) {
    error.critical = true;
    throw error;
  }
}

function assertUsable(config: CoreSitePublicConfigRecord): void {
  if (!config.enablewebservices) {
    throw translatedSiteError('core.login.webservicesnotenabled');
  }
  if (!config.enablemobilewebservice) {
    throw translatedSiteError('core.login.mobileservicesnotenabled');
  }
  if (config.maintenanceenabled) {
    throw new CoreSiteError({
      message: Translate.instance.instant('core.sitemaintenance') + (config.maintenancemessage ?? ''),
    });
  }
}
