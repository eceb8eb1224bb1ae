import { Injectable, inject } from '@angular/core';
import { CoreError } from '@/classes/errors';
import { CoreContentLinksHelperProvider } from '@/core/content-links/services/helper';
import { CoreApp, CoreDomUtils, CoreInit, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { CoreLoginHelperProvider } from './helper';

/**
 * Receives addresses of the client's own scheme:
 * - "scheme://token=BASE64" brings the token of a sign-on in a browser;
 * - "scheme://link=ADDRESS" and "scheme://ADDRESS" open an address of a site in the client.
 */
@Injectable({ providedIn: 'root' })
export class CoreCustomURLSchemesProvider {
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly contentLinks = inject(CoreContentLinksHelperProvider);
  private readonly scheme = `${CoreConstants.CONFIG.customurlscheme}://`;

  isCustomURL(text: string): boolean {
    return text.trim().toLowerCase().startsWith(this.scheme);
  }

  /** Does what the address asks for. */
  async handleCustomURL(url: string): Promise<void> {
    if (!this.isCustomURL(url)) {
      throw new CoreError(translate('core.errorurlschemeinvalidscheme', { $a: url }));
    }
    // The client may have been started by this address.
    await CoreInit.instance.ready();

    const order = url.trim().slice(this.scheme.length);
    const [, name, value] = /^(token|link)=(.*)$/s.exec(order) ?? [undefined, 'link', order];
    await (name === 'token' ? this.finishSignOn(value) : this.openLink(value));
  }

  treatHandleCustomURLError(error: unknown): void {
    void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
  }

  /** Signs in with what a browser brought back. */
  private async finishSignOn(encoded: string): Promise<void> {
    CoreApp.instance.startSSOAuthentication();
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      const data = await this.loginHelper.validateBrowserSSOLogin(decodeAnswer(encoded));
      if (!(await this.loginHelper.isSiteUrlAllowed(data.siteUrl))) {
        throw new CoreError(translate('core.login.sitenotallowed'));
      }

      if (CoreSites.instance.getCurrentSite()) {
        // The main menu is built anew for the account that signs in.
        await CoreSites.instance.logout();
      }
      const oauthId = this.loginHelper.getOAuthIdFromParams(data.ssoUrlParams);
      await this.loginHelper.handleSSOLoginAuthentication(data.siteUrl, data.token, data.privateToken, oauthId);
      await this.loginHelper.goToSiteInitialPage({
        redirectPage: data.pageName || undefined,
        redirectParams: data.pageName ? data.pageParams : undefined,
      });
    } catch (error) {
      if (!CoreSites.instance.getCurrentSite() && !CoreApp.instance.getCurrentPage().startsWith('/login')) {
        // The sign-on left no account to go back to.
        void CoreNavigator.instance.openRoot('/login/sites');
      }
      throw error;
    } finally {
      CoreApp.instance.finishSSOAuthentication();
      await loading.dismiss();
    }
  }

  private async openLink(link: string): Promise<void> {
    const url = CoreTextUtils.instance.decodeURIComponent(link);
    if (!/^https?:\/\//i.test(url)) {
      throw new CoreError(translate('core.contentlinks.errornoactions'));
    }
    const sites = await CoreSites.instance.getSiteIdsFromUrl(url);
    if (!sites.length) {
      throw new CoreError(translate('core.contentlinks.errornosites'));
    }
    if (!(await this.contentLinks.handleOutsideLink(url))) {
      throw new CoreError(translate('core.contentlinks.errornoactions'));
    }
  }
}

export class CoreCustomURLSchemes extends makeSingleton(CoreCustomURLSchemesProvider) {}

/** Does what an address of the client's own scheme says, and tells the user when that fails. */
export async function openCustomURL(url: string): Promise<void> {
  try {
    await CoreCustomURLSchemes.instance.handleCustomURL(url);
  } catch (error) {
    CoreCustomURLSchemes.instance.treatHandleCustomURLError(error);
  }
}

/** The site writes its answer in base64, since a signature and tokens are no address. */
function decodeAnswer(encoded: string): string {
  try {
    return atob(CoreTextUtils.instance.decodeURIComponent(encoded).replace(/-/g, '+').replace(/_/g, '/'));
  } catch {
    throw new CoreError(translate('core.unexpectederror'));
  }
}

function translate(key: string, params?: Record<string, unknown>): string {
  return Translate.instance.instant(key, params) as string;
}
