import { CoreError, CoreSiteError } from '@/classes/errors';
import { CoreSite } from '@/classes/site';
import type { CoreSiteConfigMap, CoreSiteInfoRecord, CoreSitePublicConfigRecord } from '@/classes/site/types';
import { CoreApp, CoreDomUtils, CoreSites, CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { Translate } from '@/singletons/platform';

/** Whether the client and a site fit together. */
export enum SiteVersionAnswer {
  INVALID = -1,
  VALID = 1,
  /** The site's users need the standard app. */
  TAVLIN_APP = 2,
  /** The site's users need the app of the other edition. */
  PLEXOR_APP = 3,
}

/** Where a site says which clients it accepts. */
type ClientRules = CoreSitePublicConfigRecord | CoreSiteConfigMap;

const OLDEST_VERSION = 2016052300;
const OTHER_EDITION_FUNCTION = 'tool_program_get_user_programs';
/** Where to get the client when the site doesn't tell. */
const DOWNLOAD_PAGE = 'https://tavlin.example.org/download';

/** Whether this client is the app of the other edition. */
const isPlexorApp = false as boolean;

const refusals: Partial<Record<SiteVersionAnswer, string>> = {
  [SiteVersionAnswer.TAVLIN_APP]: 'connecttotavlinapp',
  [SiteVersionAnswer.PLEXOR_APP]: 'connecttoplexorapp',
};

export function isValidTavlinVersion(info?: CoreSiteInfoRecord): SiteVersionAnswer {
  if (!info) {
    return SiteVersionAnswer.INVALID;
  }
  const release = getReleaseNumber(info.release ?? '');
  const isSupported =
    parseInt(info.version ?? '', 10) >= OLDEST_VERSION || (!!release && release >= CoreSite.MINIMUM_TAVLIN_VERSION);
  return isSupported ? validatePlexorVersion(info) : SiteVersionAnswer.INVALID;
}

export function validatePlexorVersion(info: CoreSiteInfoRecord): SiteVersionAnswer {
  const isPlexorSite = !!info.functions?.some(({ name }) => name === OTHER_EDITION_FUNCTION);
  if (isPlexorSite === isPlexorApp) {
    return SiteVersionAnswer.VALID;
  }
  return isPlexorSite ? SiteVersionAnswer.PLEXOR_APP : SiteVersionAnswer.TAVLIN_APP;
}

/** "3.9.1+ (Build: ...)" gives "3.9.1". */
export function getReleaseNumber(rawRelease: string): string {
  return /^\d(\.\d(\.\d+)?)?/.exec(rawRelease)?.[0] ?? '';
}

/** Always fails. With a stored site the user is told first, and the session with it ends. */
export async function treatInvalidAppVersion(answer: SiteVersionAnswer, siteId?: string): Promise<never> {
  const errorcode = refusals[answer] ?? 'invalidtavlinversion';
  const message = Translate.instance.instant(`core.login.${errorcode}`, { $a: CoreSite.MINIMUM_TAVLIN_VERSION });
  if (siteId) {
    void CoreDomUtils.instance.showErrorModal(message);
    await endSession(siteId);
  }
  throw new CoreSiteError({ message, errorcode, loggedOut: true });
}

/** A site that is being upgraded may give one strange answer. That must not cost its users their session. */
export async function askTwiceIfRefused<Answer>(
  ask: () => Promise<Answer | undefined>,
  refuses: (answer: Answer) => boolean,
): Promise<Answer | undefined> {
  const answer = await ask();
  return answer && refuses(answer) ? ask() : answer;
}

async function endSession(siteId: string): Promise<void> {
  if (siteId === CoreSites.instance.getCurrentSiteId()) {
    await CoreSites.instance.logout();
  }
  await CoreSites.instance.setSiteLoggedOut(siteId, true);
}

/** A number that grows with the version; not a number when the version has other parts than numbers. */
export function convertVersionName(name: string): number {
  const [major, minor = 0, patch = 0] = name.split('-')[0].split('.').map(Number);
  return (major * 100 + minor) * 100 + patch;
}

export function wantsNewerClient({ tool_mobile_minimumversion: minimum }: ClientRules): boolean {
  return !!minimum && convertVersionName(minimum) > convertVersionName(CoreConstants.CONFIG.versionname);
}

/** Fails when the site wants a newer client. The user is told, and the session with that site ends. */
export async function checkRequiredMinimumVersion(
  config?: ClientRules,
  siteId = CoreSites.instance.getCurrentSiteId(),
): Promise<void> {
  if (!config || !wantsNewerClient(config)) {
    return;
  }

  showUpdateNotice(config, !!siteId);
  if (siteId) {
    await endSession(siteId);
  }
  throw new CoreError('Current app version is lower than required version.');
}

/** Stays open while the session ends. */
function showUpdateNotice(config: ClientRules, signedIn: boolean): void {
  const translate = (key: string): string => Translate.instance.instant(key);
  const message = Translate.instance.instant('core.updaterequireddesc', { $a: config.tool_mobile_minimumversion });
  const title = translate('core.updaterequired');

  // Opened from the app, other addresses than web pages could do anything.
  const setupLink = /^https?:\/\//i.test(config.tool_mobile_setuplink ?? '') ? config.tool_mobile_setuplink : undefined;
  const storeUrl = CoreApp.instance.getAppStoreUrl({
    android: config.tool_mobile_androidappid,
    ios: config.tool_mobile_iosappid,
    mobile: setupLink || DOWNLOAD_PAGE,
    default: setupLink,
  });

  if (!storeUrl) {
    void CoreDomUtils.instance.showAlert(title, message);
    return;
  }
  const cancel = translate(signedIn ? 'core.mainmenu.logout' : 'core.cancel');
  CoreDomUtils.instance.showConfirm(message, title, translate('core.download'), cancel).then(
    () => CoreUtils.instance.openInBrowser(storeUrl),
    // Cancelled: the user stays signed out.
    () => undefined,
  );
}
