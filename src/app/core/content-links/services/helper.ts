import { Injectable, inject } from '@angular/core';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { CoreContentLinksDelegate, CorePageStack } from './delegate';

/** Opens addresses of sites inside the client, in the right account. */
@Injectable({ providedIn: 'root' })
export class CoreContentLinksHelperProvider {
  private readonly delegate = inject(CoreContentLinksDelegate);
  private readonly loginHelper = inject(CoreLoginHelperProvider);

  /**
   * Opens an address inside the client. False when it can't, and then the caller opens it.
   *
   * With `checkRoot` the address of the site itself counts too: it opens the account's first page, or, with
   * `openBrowserRoot`, the site in a browser.
   *
   * @param pages Where its page opens; by default over the current one.
   */
  async handleLink(
    url: string,
    username?: string,
    checkRoot = false,
    openBrowserRoot = false,
    pages?: CorePageStack,
  ): Promise<boolean> {
    if (checkRoot) {
      const sites = await this.getAccountsOfRoot(url, username);
      if (sites.length) {
        await this.openRoot(url, sites, openBrowserRoot);
        return true;
      }
    }

    const [action] = await this.delegate.getActionsFor(url, undefined, username);
    if (!action?.sites.length) {
      return false;
    }
    await this.openIn(url, action.sites, (siteId) => action.action(siteId, pages));
    return true;
  }

  /**
   * Opens an address that another app hands over. Of several accounts the user chooses one, also when one of them is
   * open: that app knows nothing of it. False when the client can't open it.
   */
  async handleOutsideLink(url: string): Promise<boolean> {
    const siteIds = await CoreSites.instance.getSiteIdsFromUrl(url);
    if (siteIds.length > 1 && (await this.canOpen(url))) {
      await this.goToChooseSite(url);
      return true;
    }
    return this.handleLink(url, undefined, true);
  }

  /** Opens an address in a given account. False when the client can't open it there. */
  async openInSite(url: string, siteId: string): Promise<boolean> {
    // Without the name, the current account would hide the others of its site.
    const username = (await CoreSites.instance.getSite(siteId)).getInfo()?.username;
    const actions = await this.delegate.getActionsFor(url, undefined, username);
    const action = actions.find(({ sites }) => sites.includes(siteId));
    if (action) {
      await action.action(siteId);
      return true;
    }
    if ((await this.getAccountsOfRoot(url, username)).includes(siteId)) {
      await this.openAccount(siteId);
      return true;
    }
    return false;
  }

  /** Asks which account opens an address. */
  async goToChooseSite(url: string): Promise<void> {
    await CoreNavigator.instance.openPath('/login/choose-site', { url });
  }

  private async canOpen(url: string): Promise<boolean> {
    return (await this.delegate.getActionsFor(url)).length > 0 || (await this.getAccountsOfRoot(url)).length > 0;
  }

  private async openRoot(url: string, siteIds: string[], inBrowser: boolean): Promise<void> {
    await this.openIn(url, siteIds, async (siteId) => {
      if (inBrowser) {
        const site = await CoreSites.instance.getSite(siteId);
        await site.openInBrowserWithAutoLogin(site.getURL());
      } else {
        await this.openAccount(siteId);
      }
    });
  }

  /** The current account goes first, and a single one needs no question. */
  private async openIn(url: string, siteIds: string[], open: (siteId: string) => void | Promise<void>): Promise<void> {
    const current = CoreSites.instance.getCurrentSiteId();
    if (siteIds.includes(current)) {
      await open(current);
    } else if (siteIds.length === 1) {
      await open(siteIds[0]);
    } else {
      await this.goToChooseSite(url);
    }
  }

  private async openAccount(siteId: string): Promise<void> {
    if (siteId !== CoreSites.instance.getCurrentSiteId()) {
      await this.loginHelper.redirect('', undefined, siteId);
    }
  }

  private async getAccountsOfRoot(url: string, username?: string): Promise<string[]> {
    const { site, siteIds } = await CoreSites.instance.isStoredRootURL(url, username);
    return site ? siteIds : [];
  }
}

export class CoreContentLinksHelper extends makeSingleton(CoreContentLinksHelperProvider) {}
