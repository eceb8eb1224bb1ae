import { CoreSites, CoreUrlUtils, CoreUtils } from '@/singletons/companions';

/** What goes with a window that site content opens. */
export interface CoreWindowOpenOptions {
  /** The navigation of the screen that shows the content. */
  navCtrl?: unknown;
}

/** Shows a link inside the app if it can; answers whether it did. */
export type CoreWindowLinkHandler = (url: string, options?: CoreWindowOpenOptions) => Promise<boolean>;

/** The safe way for site content to open a window: it never leads the app's own page away. */
export class CoreWindow {
  /** The app's own handling of links takes part from here, once there is one. */
  static linkHandler?: CoreWindowLinkHandler;

  /** Opens a file of the device with another app, and any other address in the system's browser. */
  static async open(url: string, name?: string, options?: CoreWindowOpenOptions): Promise<void> {
    if (CoreUrlUtils.instance.isLocalFileUrl(url)) {
      return this.openLocalFile(url);
    }
    if (name !== '_system' && (await this.linkHandler?.(url, options))) {
      return;
    }
    await this.openInBrowser(url);
  }

  /** Signed in when the address belongs to the current site. */
  static async openInBrowser(url: string): Promise<void> {
    const site = CoreSites.instance.isLoggedIn() ? CoreSites.instance.getCurrentSite() : undefined;
    if (site) {
      await site.openInBrowserWithAutoLoginIfSameSite(url);
    } else {
      CoreUtils.instance.openInBrowser(url);
    }
  }

  /** Asks first when the site says that the app must not open such files. */
  static async openLocalFile(url: string): Promise<void> {
    const { CoreFileHelper } = await import('./file-helper');
    const filename = url.slice(url.lastIndexOf('/') + 1);
    if (!CoreFileHelper.instance.isOpenableInApp({ filename })) {
      const confirmed = await CoreUtils.instance.promiseWorks(CoreFileHelper.instance.showConfirmOpenUnsupportedFile());
      if (!confirmed) {
        return;
      }
    }
    await CoreUtils.instance.openFile(url);
  }
}
