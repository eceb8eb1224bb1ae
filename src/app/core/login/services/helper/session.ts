import { inject } from '@angular/core';
import { Router } from '@angular/router';
import type { CoreSite } from '@/classes/site';
import type { CoreSiteIdentityProvider } from '@/classes/site/types';
import type { CoreSiteCheckResult } from '@/services/sites';
import { CoreLeaveChecks } from '@/services/leave-checks';
import type { CorePageParams } from '@/services/navigator';
import { ignoreErrors, wait } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { isWorking, workIsDone } from '@/singletons/hold-input';
import { CoreLogger } from '@/singletons/logger';
import { Translate } from '@/singletons/platform';
import { showSiteWarning } from './notices';
import { getProviderId, getValidIdentityProviders } from './rules';
import {
  confirmBrowser,
  isSSOLoginNeeded,
  openBrowserForOAuthLogin,
  openBrowserForSSOLogin,
  shouldShowSSOConfirm,
} from './sso';

/** How long after the user's return the token of a sign-on may arrive, in ms. */
const TOKEN_MARGIN = 1000;
/** How long work that covers the page may hold up the question to sign in again, in ms. */
const MAX_WORK = 10_000;

/** What a session-expired event says. */
export interface CoreLoginSessionExpiredData {
  siteId?: string;
  /** The page to open after signing in again, and its parameters. */
  pageName?: string;
  params?: CorePageParams;
  /** A request found it out that changes nothing: perhaps one that the user knows nothing of. */
  isRead?: boolean;
}

/** Leads users whose session ended back into their account. Each reaction happens once at a time. */
export class LoginSession {
  protected isSSOConfirmShown = false;
  protected isOpeningReconnect = false;
  protected isOpenEditAlertShown = false;
  /** A browser was opened, and the user hasn't come back yet. */
  protected waitingForBrowser = false;

  /** Ends when the latest reaction to an expired session has ended. */
  reaction: Promise<void> = Promise.resolve();
  /** Ends when the site has told how to sign in again. What follows, the user sees. */
  siteCheck: Promise<unknown> = Promise.resolve();

  private readonly logger = CoreLogger.getInstance('CoreLoginHelper');
  private readonly router = inject(Router);
  private readonly leaveChecks = inject(CoreLeaveChecks);

  constructor() {
    CoreEvents.onMultiple([CoreEvents.LOGIN, CoreEvents.LOGOUT], () => (this.waitingForBrowser = false));
    CoreEvents.on(CoreEvents.IAB_EXIT, () => this.userIsBack());
    // In a browser build the other page is a tab or a window of its own. On a device it is another app.
    window.addEventListener('focus', () => this.userIsBack());
    document.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'visible') {
        this.userIsBack();
      }
    });
  }

  sessionExpired(data: CoreLoginSessionExpiredData = {}): Promise<void> {
    this.reaction = this.react(data);
    return this.reaction;
  }

  /** Signs out a user who had to sign in again and left without doing so. */
  checkLogout(): void {
    if (
      !CoreApp.instance.isSSOAuthenticationOngoing() &&
      CoreSites.instance.getCurrentSite()?.isLoggedOut() &&
      CoreApp.instance.getCurrentPage() === '/login/reconnect'
    ) {
      void CoreSites.instance.logout();
    }
  }

  /** Opens a page of the current site in the browser inside the app, where the user changes something. */
  async openInAppForEdit(siteId: string, path: string, alertMessage?: string, invalidateCache = false): Promise<void> {
    const site = CoreSites.instance.getCurrentSite();
    const siteUrl = site?.getURL();
    if (!siteId || !site || !siteUrl || siteId !== site.getId()) {
      return;
    }
    if (this.isOpenEditAlertShown || this.waitingForBrowser) {
      return;
    }

    this.isOpenEditAlertShown = true;
    try {
      if (invalidateCache) {
        void ignoreErrors(site.invalidateWsCache());
      }
      const notice = alertMessage && `${translate(alertMessage)}<br>${translate('core.redirectingtosite')}`;
      await site.openInAppWithAutoLogin(siteUrl + path, undefined, notice);
      this.waitingForBrowser = true;
    } finally {
      this.isOpenEditAlertShown = false;
    }
  }

  private async react(data: CoreLoginSessionExpiredData): Promise<void> {
    // Taken before the first wait: whoever raised the event may leave the site right afterwards.
    const site = CoreSites.instance.getCurrentSite();
    const siteUrl = site?.getURL();
    if (!site || !siteUrl || (data.siteId && data.siteId !== site.getId())) {
      return;
    }

    const expired: Session = { token: site.token, loggedOut: site.isLoggedOut() };
    const isAwaited = !data.isRead || isWorking();
    try {
      const check = CoreSites.instance.checkSite(siteUrl);
      this.siteCheck = ignoreErrors(check);
      const result = await check;
      // A form may just be saving, and closes then: nobody should come back to it empty.
      await Promise.race([workIsDone(), wait(MAX_WORK)]);
      // Who writes isn't interrupted. They are asked when they save.
      if (hasMovedOn(site, expired) || (!isAwaited && this.leaveChecks.isWriting())) {
        return;
      }
      await showSiteWarning(result.warning);

      // A request that finds the session expired names no page.
      const { pageName, params } = data.pageName ? data : this.getOpenPage();
      const provider = site.isOAuth() ? findProvider(site, result) : undefined;
      if (isSSOLoginNeeded(result.code)) {
        await this.offerBrowser(site, shouldShowSSOConfirm(result.code), () =>
          openBrowserForSSOLogin(
            result.siteUrl,
            result.code,
            result.service,
            result.config?.launchurl,
            pageName,
            params,
          ),
        );
      } else if (provider) {
        await this.offerBrowser(site, true, () => {
          // The new sign-on starts clean.
          CoreSites.instance.unsetCurrentSite();
          const launchUrl = result.config?.launchurl;
          if (!openBrowserForOAuthLogin(siteUrl, provider, launchUrl, pageName, params)) {
            throw new Error('The identity provider cannot be used');
          }
        });
      } else {
        await this.openReconnect(site, { siteId: data.siteId, pageName, params });
      }
    } catch (error) {
      // Otherwise the user goes on with what is on the device. The next request that fails comes back here.
      if (site.isLoggedOut() && !hasMovedOn(site, expired)) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.networkerrormsg', true);
        await CoreSites.instance.logout();
      }
    }
  }

  /** The page on which the user is, or which is about to open; none on the way into an account. */
  private getOpenPage(): CoreLoginSessionExpiredData {
    const address = this.router.currentNavigation()?.extractedUrl ?? this.router.parseUrl(this.router.url);
    const [pageName] = this.router.serializeUrl(address).split(/[?#]/);
    if (pageName === '/' || pageName.startsWith('/login')) {
      return {};
    }
    return { pageName, params: { ...address.queryParams, records: CoreNavigator.instance.getRecords() } };
  }

  /** Offers to sign in through a browser. Refusing ends the session. */
  private async offerBrowser(site: CoreSite, ask: boolean, open: () => void): Promise<void> {
    if (CoreApp.instance.isSSOAuthenticationOngoing() || this.isSSOConfirmShown || this.waitingForBrowser) {
      return;
    }

    this.isSSOConfirmShown = true;
    try {
      const question = site.isLoggedOut() ? 'loggedoutssodescription' : 'reconnectssodescription';
      await confirmBrowser(ask ? `core.login.${question}` : undefined);
      this.waitingForBrowser = true;
      open();
    } catch (error) {
      this.logger.debug('No sign-on in a browser', error);
      await CoreSites.instance.logout();
    } finally {
      this.isSSOConfirmShown = false;
    }
  }

  private async openReconnect(site: CoreSite, data: CoreLoginSessionExpiredData): Promise<void> {
    if (!site.getInfo()?.username || this.isOpeningReconnect) {
      return;
    }
    if (CoreApp.instance.getCurrentPage() === '/login/reconnect') {
      return;
    }

    this.isOpeningReconnect = true;
    // What lies over the page would cover the question for the password. One that holds unsaved work may stay.
    const over = document.querySelectorAll<HTMLIonModalElement | HTMLIonPopoverElement>('ion-modal, ion-popover');
    await ignoreErrors(Promise.all([...over].map(async (overlay) => overlay.dismiss())));
    await CoreNavigator.instance.settled();
    const { siteId, pageName, params } = data;
    await ignoreErrors(CoreNavigator.instance.openRoot('/login/reconnect', { siteId, pageName, pageParams: params }));
    this.isOpeningReconnect = false;
  }

  /** The user comes back from a browser, with a new token or without. */
  private userIsBack(): void {
    if (!this.waitingForBrowser) {
      return;
    }
    this.waitingForBrowser = false;

    // A token may arrive a moment later.
    setTimeout(() => {
      if (CoreApp.instance.isSSOAuthenticationOngoing()) {
        return;
      }
      if (CoreSites.instance.getCurrentSite()) {
        this.checkLogout();
      } else {
        // The site was forgotten for the new sign-on. Without one, a main menu without a site would be left.
        void CoreSites.instance.logout();
      }
    }, TOKEN_MARGIN);
  }
}

/** Screens on which the user is adding an account. */
const ADDING_ACCOUNT = ['/login/site', '/login/credentials', '/login/emailsignup', '/login/forgottenpassword'];

interface Session {
  token?: string;
  loggedOut: boolean;
}

/** Whether the user went on elsewhere while the site was asked, and must not be called back. */
function hasMovedOn(site: CoreSite, expired: Session): boolean {
  const current = CoreSites.instance.getCurrentSite();
  const isInOtherAccount = !!current && current.getId() !== site.getId();
  // Several requests may find the same session expired. The user has answered the first.
  const hasNewSession = !site.isLoggedOut() && (expired.loggedOut || site.token !== expired.token);
  return isInOtherAccount || hasNewSession || ADDING_ACCOUNT.includes(CoreApp.instance.getCurrentPage());
}

function findProvider(site: CoreSite, result: CoreSiteCheckResult): CoreSiteIdentityProvider | undefined {
  return getValidIdentityProviders(result.config).find(({ url }) => Number(getProviderId(url)) === site.getOAuthId());
}

function translate(key: string): string {
  return Translate.instance.instant(key) as string;
}
