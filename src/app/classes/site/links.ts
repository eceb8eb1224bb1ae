import type { CoreSite } from '@/classes/site';
import type { InAppBrowserOptions, InAppBrowserWindow } from '@/device/in-app-browser';
import { CoreApp, CoreDomUtils, CoreTimeUtils, CoreUrlUtils, CoreUtils, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { isPartOfSite } from '@/singletons/site-address';
import { Translate } from '@/singletons/platform';

/** Seconds between two keys for signing in: sites refuse to give them more often. */
const AUTO_LOGIN_INTERVAL = 6 * CoreConstants.SECONDS_MINUTE;
/** Milliseconds that a message before a page stays open. */
const ALERT_DURATION = 3000;

/** The addresses of one site's pages and files. */
export class CoreSiteLinks {
  /** In seconds; 0 before the first key. */
  protected lastAutoLogin = 0;
  /** Whether the site serves files by access key; absent until it was tried. */
  protected tokenPluginFileWorks?: boolean;
  protected tokenPluginFileWorksPromise?: Promise<boolean>;
  /** Ends the wait for who is on a page of the site. */
  private stopWaiting?: () => void;

  constructor(protected readonly site: CoreSite) {}

  containsUrl(url?: string): boolean {
    return !!url && isPartOfSite(url, this.site.siteUrl);
  }

  fixPluginfileURL(url: string): string {
    const accessKey = this.tokenPluginFileWorks === false ? undefined : this.site.getInfo()?.userprivateaccesskey;
    return CoreUrlUtils.instance.fixPluginfileURL(url, this.site.token ?? '', this.site.siteUrl, accessKey);
  }

  async checkTokenPluginFile(url: string): Promise<boolean> {
    const accessKey = this.site.getInfo()?.userprivateaccesskey;
    if (!CoreUrlUtils.instance.canUseTokenPluginFile(url, this.site.siteUrl, accessKey)) {
      return false;
    }
    if (this.tokenPluginFileWorks !== undefined) {
      return this.tokenPluginFileWorks;
    }
    if (!this.tokenPluginFileWorksPromise && !CoreApp.instance.isOnline()) {
      return true;
    }
    this.tokenPluginFileWorksPromise ??= this.tryTokenPluginFile(url);
    return this.tokenPluginFileWorksPromise;
  }

  protected async tryTokenPluginFile(url: string): Promise<boolean> {
    this.tokenPluginFileWorks = await CoreWS.instance.urlWorks(this.fixPluginfileURL(url));
    this.tokenPluginFileWorksPromise = undefined;
    return this.tokenPluginFileWorks;
  }

  async checkAndFixPluginfileURL(url: string): Promise<string> {
    await this.checkTokenPluginFile(url);
    return this.fixPluginfileURL(url);
  }

  async getAutoLoginUrl(url: string, showModal = true): Promise<string> {
    const privateToken = this.site.getPrivateToken();
    const now = CoreTimeUtils.instance.timestamp();
    if (
      !privateToken ||
      !this.site.wsAvailable('tool_mobile_get_autologin_key') ||
      now - this.lastAutoLogin < AUTO_LOGIN_INTERVAL
    ) {
      return url;
    }

    const modal = showModal ? await CoreDomUtils.instance.showModalLoading() : undefined;
    try {
      const { autologinurl, key } = await this.site.write<{ autologinurl?: string; key?: string }>(
        'tool_mobile_get_autologin_key',
        { privatetoken: privateToken },
        { changesNothing: true },
      );
      // Only a web page: other schemes would run as a part of the app.
      if (!key || !/^https?:\/\//i.test(autologinurl ?? '')) {
        return url;
      }
      this.lastAutoLogin = CoreTimeUtils.instance.timestamp();
      return `${autologinurl}?userid=${this.site.getUserId()}&key=${key}&urltogo=${encodeURIComponent(url)}`;
    } catch {
      // The page opens all the same, and asks the user to sign in.
      return url;
    } finally {
      void modal?.dismiss();
    }
  }

  async openInAppWithAutoLogin(
    url: string,
    options?: InAppBrowserOptions,
    alertMessage?: string,
  ): Promise<InAppBrowserWindow | undefined> {
    return CoreUtils.instance.openInApp(await this.prepareToOpen(url, alertMessage), options);
  }

  async openInBrowserWithAutoLogin(url: string, alertMessage?: string): Promise<void> {
    CoreUtils.instance.openInBrowser(await this.prepareToOpen(url, alertMessage));
  }

  protected async prepareToOpen(url: string, alertMessage?: string): Promise<string> {
    const autoLoginUrl = await this.getAutoLoginUrl(url);
    if (alertMessage) {
      const alert = await CoreDomUtils.instance.showAlert(
        Translate.instance.instant('core.notice'),
        alertMessage,
        Translate.instance.instant('core.ok'),
        ALERT_DURATION,
      );
      await alert?.onDidDismiss();
    }
    this.expectChanges();
    return autoLoginUrl;
  }

  /** On a page of the site people can do anything: what was read before they come back is old. */
  private expectChanges(): void {
    this.stopWaiting?.();
    const isBack = (): void => {
      if (document.visibilityState === 'visible') {
        document.removeEventListener('visibilitychange', isBack, true);
        this.site.noteChange();
      }
    };
    // Before the screens, which read again at the same moment.
    document.addEventListener('visibilitychange', isBack, true);
    // A browser inside the app is still open after a look into another one.
    const closed = CoreEvents.on(CoreEvents.IAB_EXIT, () => {
      this.stopWaiting?.();
      this.site.noteChange();
    });
    this.stopWaiting = () => {
      document.removeEventListener('visibilitychange', isBack, true);
      closed.off();
    };
  }

  async openInAppWithAutoLoginIfSameSite(
    url: string,
    options?: InAppBrowserOptions,
    alertMessage?: string,
  ): Promise<InAppBrowserWindow | undefined> {
    return this.containsUrl(url)
      ? this.openInAppWithAutoLogin(url, options, alertMessage)
      : CoreUtils.instance.openInApp(url, options);
  }

  async openInBrowserWithAutoLoginIfSameSite(url: string, alertMessage?: string): Promise<void> {
    if (this.containsUrl(url)) {
      await this.openInBrowserWithAutoLogin(url, alertMessage);
    } else {
      CoreUtils.instance.openInBrowser(url);
    }
  }
}
