import { Md5 } from 'ts-md5';
import type { CoreSiteIdentityProvider } from '@/classes/site/types';
import { CoreError } from '@/classes/errors';
import type { CorePageParams } from '@/services/navigator';
import {
  CoreApp,
  CoreConfig,
  CoreDomUtils,
  CoreSites,
  CoreTextUtils,
  CoreUrlUtils,
  CoreUtils,
} from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';
import { Application, Translate } from '@/singletons/platform';
import { getProviderId } from './rules';

/** What the client remembers of a sign-on while the browser is open. The app may be closed meanwhile. */
interface LaunchData {
  siteUrl: string;
  passport: number;
  pageName: string;
  pageParams: CorePageParams;
  ssoUrlParams: CorePageParams;
}

/** A checked answer of a sign-on in the browser. */
export interface CoreLoginSSOData {
  siteUrl: string;
  token: string;
  privateToken?: string;
  pageName: string;
  pageParams: CorePageParams;
  ssoUrlParams: CorePageParams;
}

const logger = CoreLogger.getInstance('CoreLoginHelper');

/** Ends when the latest sign-on is remembered. */
let remembered: Promise<void> = Promise.resolve();

/** Whether a site, by the code of its check, wants users to sign in in a browser. */
export function isSSOLoginNeeded(code: number): boolean {
  return code === CoreConstants.LOGIN_SSO_CODE || code === CoreConstants.LOGIN_SSO_INAPP_CODE;
}

/** Whether that is the browser inside the app. */
export function isSSOEmbeddedBrowser(code: number): boolean {
  return code === CoreConstants.LOGIN_SSO_INAPP_CODE;
}

/** Whether the user is asked before the browser opens. */
export function shouldShowSSOConfirm(typeOfLogin: number): boolean {
  const skip = CoreConstants.CONFIG.skipssoconfirmation;
  return !isSSOEmbeddedBrowser(typeOfLogin) && (!skip || String(skip) === 'false');
}

/** Gives the address at which a sign-on in a browser begins, and remembers the sign-on. The latest one counts. */
export function prepareForSSOLogin(
  siteUrl: string,
  service = CoreConstants.CONFIG.wsextservice,
  launchUrl?: string,
  pageName = '',
  pageParams: CorePageParams = {},
  urlParams: Record<string, string | number> = {},
): string {
  // The site names the address. Anything but a web page would run as the client.
  const launch = launchUrl && /^https?:\/\//i.test(launchUrl) ? launchUrl : `${siteUrl}/local/mobile/launch.php`;
  const passport = drawPassport();

  const data: LaunchData = { siteUrl, passport, pageName, pageParams, ssoUrlParams: urlParams };
  remembered = CoreConfig.instance
    .set(CoreConstants.LOGIN_LAUNCH_DATA, JSON.stringify(data))
    .catch((error: unknown) => logger.error('Could not store the launch data', error));

  return CoreUrlUtils.instance.addParamsToUrl(launch, {
    service,
    passport: String(passport),
    urlscheme: CoreConstants.CONFIG.customurlscheme,
    ...urlParams,
  });
}

/** Opens the browser in which the user signs in to a site. */
export function openBrowserForSSOLogin(
  siteUrl: string,
  typeOfLogin: number,
  service?: string,
  launchUrl?: string,
  pageName?: string,
  pageParams?: CorePageParams,
): void {
  const loginUrl = prepareForSSOLogin(siteUrl, service, launchUrl, pageName, pageParams);

  if (isSSOEmbeddedBrowser(typeOfLogin)) {
    CoreUtils.instance.openInApp(loginUrl, {
      clearsessioncache: 'yes',
      closebuttoncaption: Translate.instance.instant('core.login.cancel') as string,
    });
  } else {
    CoreUtils.instance.openInBrowser(loginUrl);
    closeClient();
  }
}

/** Opens the browser for an identity provider of a site. False when the provider can't be used. */
export function openBrowserForOAuthLogin(
  siteUrl: string,
  provider?: CoreSiteIdentityProvider,
  launchUrl = `${siteUrl}/admin/tool/mobile/launch.php`,
  pageName?: string,
  pageParams?: CorePageParams,
): boolean {
  const oauthsso = provider?.url && getProviderId(provider.url);
  if (!oauthsso) {
    return false;
  }

  const service = CoreSites.instance.determineService(siteUrl);
  // Never the browser inside the app: the user may already have a session with the provider in the system's.
  CoreUtils.instance.openInBrowser(prepareForSSOLogin(siteUrl, service, launchUrl, pageName, pageParams, { oauthsso }));
  closeClient();
  return true;
}

/**
 * Asks by the key of a question, if any, before a browser opens. The way back leads through the client's URL scheme,
 * which only an installed app has: in a plain browser the user hears that instead, and what works there.
 */
export async function confirmBrowser(question?: string, hasPassword = false): Promise<void> {
  const here = hasPassword ? 'core.login.nowaybackpassword' : 'core.login.nowayback';
  const key = CoreApp.instance.isMobile() ? question : here;
  if (key) {
    await CoreDomUtils.instance.showConfirm(Translate.instance.instant(key) as string);
  }
}

/** The same as `openBrowserForOAuthLogin`, after asking where that is wanted. Cancelling ends it without a word. */
export async function confirmAndOpenBrowserForOAuthLogin(
  ...[siteUrl, provider, launchUrl, pageName, pageParams]: Parameters<typeof openBrowserForOAuthLogin>
): Promise<void> {
  try {
    // Who has signed in through a provider before may have no password.
    await confirmBrowser(undefined, !CoreSites.instance.getCurrentSite()?.isOAuth());
  } catch {
    return;
  }
  if (!openBrowserForOAuthLogin(siteUrl, provider, launchUrl, pageName, pageParams)) {
    void CoreDomUtils.instance.showErrorModal('Invalid data.');
  }
}

/** The same as `openBrowserForSSOLogin`, after asking where that is wanted. Cancelling ends it without a word. */
export async function confirmAndOpenBrowserForSSOLogin(
  siteUrl: string,
  typeOfLogin: number,
  service?: string,
  launchUrl?: string,
): Promise<void> {
  try {
    await confirmBrowser(shouldShowSSOConfirm(typeOfLogin) ? 'core.login.logininsiterequired' : undefined);
  } catch {
    return;
  }
  openBrowserForSSOLogin(siteUrl, typeOfLogin, service, launchUrl);
}

/**
 * Checks what a browser brought back: signature, token and private token, joined by ":::". Only an answer to the
 * latest sign-on is accepted, and only once.
 */
export async function validateBrowserSSOLogin(url: string): Promise<CoreLoginSSOData> {
  const [signature, token, privateToken] = url.split(':::');
  const stored = await CoreConfig.instance.get<string>(CoreConstants.LOGIN_LAUNCH_DATA, '');
  const launch = CoreTextUtils.instance.parseJSON<LaunchData | null>(stored, null);
  if (!launch) {
    logger.debug('No sign-on is awaited');
    throw new CoreError(Translate.instance.instant('core.login.signonused') as string);
  }
  await CoreConfig.instance.delete(CoreConstants.LOGIN_LAUNCH_DATA);

  // The site may know itself by the other protocol.
  const siteUrl = [launch.siteUrl, swapProtocol(launch.siteUrl)].find(
    (address) => Md5.hashStr(address + launch.passport) === signature,
  );
  if (!siteUrl || !token) {
    logger.debug('The signature of the sign-on did not match');
    throw new CoreError(Translate.instance.instant('core.unexpectederror') as string);
  }

  logger.debug('Signature validated');
  const { pageName, pageParams, ssoUrlParams } = launch;
  return { siteUrl, token, privateToken, pageName, pageParams, ssoUrlParams };
}

/** Stores the account that a token belongs to, and makes it current. Gives the site's id. */
export function handleSSOLoginAuthentication(
  siteUrl: string,
  token: string,
  privateToken?: string,
  oauthId?: number,
): Promise<string> {
  return CoreSites.instance.newSite(siteUrl, token, privateToken, true, oauthId);
}

/** The user comes back through the app's URL scheme, and then the client must still know of the sign-on. */
function closeClient(): void {
  void remembered.then(() => Application.instance.exit());
}

/** The identity provider with which an account signed in, from the parameters of the sign-on. */
export function getOAuthIdFromParams(params?: CorePageParams): number | undefined {
  return params?.oauthsso === undefined ? undefined : Number(params.oauthsso);
}

/** A random number that the site signs, so that nobody else can hand a token to this client. */
function drawPassport(): number {
  const [high, low] = crypto.getRandomValues(new Uint32Array(2));
  return (high >>> 11) * 2 ** 32 + low;
}

function swapProtocol(url: string): string {
  return url.includes('https://') ? url.replace('https://', 'http://') : url.replace('http://', 'https://');
}
