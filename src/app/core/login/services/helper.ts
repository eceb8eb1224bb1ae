import { Injectable, signal } from '@angular/core';
import type { CoreSite } from '@/classes/site';
import type { CorePageParams } from '@/services/navigator';
import { makeSingleton } from '@/singletons/singleton';
import { CoreLoginMainMenuOptions, LoginNavigation, OPEN_COURSE } from './helper/navigation';
import * as notices from './helper/notices';
import * as password from './helper/password';
import * as policy from './helper/policy';
import * as rules from './helper/rules';
import { CoreLoginSessionExpiredData, LoginSession } from './helper/session';
import * as sso from './helper/sso';

export type { CoreLoginMainMenuOptions } from './helper/navigation';
export type { CoreLoginRequestPasswordResetResult } from './helper/password';
export type { CoreLoginSignupCategory, CoreLoginSignupField, CoreLoginSiteInfo } from './helper/rules';
export type { CoreLoginSessionExpiredData } from './helper/session';
export type { CoreLoginSSOData } from './helper/sso';

function decorativeImage(src: string): string {
  return `<img src="${src}" role="presentation" alt="">`;
}

/**
 * The ways into a site and back into an account, and the rules that the sign-in screens share. Operations that are
 * only named here are described where they are defined.
 */
@Injectable({ providedIn: 'root' })
export class CoreLoginHelperProvider {
  static readonly OPEN_COURSE = OPEN_COURSE;
  /** The app setting that remembers that the user has finished or skipped the onboarding. */
  static readonly ONBOARDING_DONE = 'onboarding_done';
  static readonly FAQ_URL_IMAGE_HTML = decorativeImage('assets/img/login/faq_url.png');
  static readonly FAQ_QRCODE_IMAGE_HTML = decorativeImage('assets/img/login/faq_qrcode.png');

  private readonly session = new LoginSession();
  private readonly navigation = new LoginNavigation(this.session);
  private readonly siteCounter = signal<(siteId: string) => number>(() => 0);

  /** Opens the first page of the site that the user signed in to. */
  goToSiteInitialPage(options?: CoreLoginMainMenuOptions): Promise<void> {
    return this.openMainMenu(options);
  }

  openMainMenu(options?: CoreLoginMainMenuOptions): Promise<void> {
    return this.navigation.openMainMenu(options);
  }

  /** Opens a page inside the main menu, now or as soon as it opens. */
  loadPageInMainMenu(page: string, params?: CorePageParams): void {
    this.navigation.loadPageInMainMenu(page, params);
  }

  /**
   * Opens a page of a stored site, changing to that site first if needed; not if the user keeps unsaved work. By default
   * of the current one.
   */
  redirect(page: string, params?: CorePageParams, siteId?: string): Promise<void> {
    return this.navigation.redirect(page, params, siteId);
  }

  /** Opens the screen on which a site is added. */
  goToAddSite(setRoot?: boolean, showKeyboard?: boolean): Promise<void> {
    return this.navigation.goToAddSite(setRoot, showKeyboard);
  }

  /** Opens a screen that belongs to no site, with a sensible one beneath it for the way back. */
  goToNoSitePage(page: string, params?: CorePageParams): Promise<void> {
    return this.navigation.goToNoSitePage(page, params);
  }

  /** Whether the user must sign in again on the current site; if so, that begins. */
  isSiteLoggedOut(pageName?: string, params?: CorePageParams): boolean {
    return this.navigation.isSiteLoggedOut(pageName, params);
  }

  /** The key of the text for leaving a site. */
  getLogoutLabel(site?: CoreSite): string {
    return this.navigation.getLogoutLabel(site);
  }

  /** How many notifications wait for the user of a site. Templates and signals follow it. */
  getSiteCounter(siteId: string): number {
    return this.siteCounter()(siteId);
  }

  /** Says where that number comes from. */
  setSiteCounter(counter: (siteId: string) => number): void {
    this.siteCounter.set(counter);
  }

  /** Leads the user of an expired session to sign in again. Never fails. */
  sessionExpired(data?: CoreLoginSessionExpiredData): Promise<void> {
    return this.session.sessionExpired(data);
  }

  /** Completes when the latest reaction to an expired session has ended. */
  sessionExpiredTreated(): Promise<void> {
    return this.session.reaction;
  }

  /** Completes when the user sees how the site of an expired session wants them to sign in again. */
  async sessionExpiredChecked(): Promise<void> {
    await this.session.siteCheck;
  }

  checkLogout(): void {
    this.session.checkLogout();
  }

  openInAppForEdit(siteId: string, path: string, alertMessage?: string, invalidateCache?: boolean): Promise<void> {
    return this.session.openInAppForEdit(siteId, path, alertMessage, invalidateCache);
  }

  readonly isSSOLoginNeeded = sso.isSSOLoginNeeded;
  readonly isSSOEmbeddedBrowser = sso.isSSOEmbeddedBrowser;
  readonly shouldShowSSOConfirm = sso.shouldShowSSOConfirm;
  readonly prepareForSSOLogin = sso.prepareForSSOLogin;
  readonly openBrowserForSSOLogin = sso.openBrowserForSSOLogin;
  readonly openBrowserForOAuthLogin = sso.openBrowserForOAuthLogin;
  readonly confirmAndOpenBrowserForOAuthLogin = sso.confirmAndOpenBrowserForOAuthLogin;
  readonly confirmAndOpenBrowserForSSOLogin = sso.confirmAndOpenBrowserForSSOLogin;
  readonly validateBrowserSSOLogin = sso.validateBrowserSSOLogin;
  readonly handleSSOLoginAuthentication = sso.handleSSOLoginAuthentication;
  readonly getOAuthIdFromParams = sso.getOAuthIdFromParams;

  readonly treatUserTokenError = notices.treatUserTokenError;
  readonly openChangePassword = notices.openChangePassword;
  readonly showNotConfirmedModal = notices.showNotConfirmedModal;
  readonly canResendEmail = notices.canResendEmail;
  readonly showRadudiDuzNoticeModal = notices.showRadudiDuzNoticeModal;
  readonly showPlexorNoticeModal = notices.showPlexorNoticeModal;

  readonly forgottenPasswordClicked = password.forgottenPasswordClicked;
  readonly canRequestPasswordReset = password.canRequestPasswordReset;
  readonly requestPasswordReset = password.requestPasswordReset;
  readonly openForgottenPassword = password.openForgottenPassword;

  readonly passwordChangeForced = policy.passwordChangeForced;
  readonly sitePolicyNotAgreed = policy.sitePolicyNotAgreed;
  readonly getSitePolicy = policy.getSitePolicy;
  readonly acceptSitePolicy = policy.acceptSitePolicy;

  readonly isFixedUrlSet = rules.isFixedUrlSet;
  readonly hasSeveralFixedSites = rules.hasSeveralFixedSites;
  readonly getFixedSites = rules.getFixedSites;
  readonly isSiteUrlAllowed = rules.isSiteUrlAllowed;
  readonly getDisabledFeatures = rules.getDisabledFeatures;
  readonly isFeatureDisabled = rules.isFeatureDisabled;
  readonly isEmailSignupDisabled = rules.isEmailSignupDisabled;
  readonly isForgottenPasswordDisabled = rules.isForgottenPasswordDisabled;
  readonly getValidIdentityProviders = rules.getValidIdentityProviders;
  readonly getLogoUrl = rules.getLogoUrl;
  readonly getErrorMessages = rules.getErrorMessages;
  readonly formatProfileFieldsForSignup = rules.formatProfileFieldsForSignup;
}

export class CoreLoginHelper extends makeSingleton(CoreLoginHelperProvider) {}
