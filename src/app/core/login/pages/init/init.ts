import { Component, OnInit, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import type { CoreRedirectData } from '@/services/app/redirect';
import { CoreApp, CoreInit, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { SplashScreen } from '@/singletons/platform';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';

/** How old a pending redirect may be, in ms. An older one belongs to a start that never came. */
const REDIRECT_AGE = 20000;

/** The first screen for those who aren't signed in. It looks like the splash screen, and decides where to go. */
@Component({
  selector: 'page-core-login-init',
  imports: [IonContent, IonSpinner],
  template: `
    <ion-content [scrollY]="false">
      <div slot="fixed" class="core-bglogo"><ion-spinner /></div>
    </ion-content>
  `,
  styleUrl: './init.css',
})
export class CoreLoginInitPage implements OnInit {
  private readonly loginHelper = inject(CoreLoginHelperProvider);

  async ngOnInit(): Promise<void> {
    await CoreInit.instance.ready();

    const redirect = CoreApp.instance.getRedirect();
    await (redirect.siteId ? this.handleRedirect(redirect) : this.loadPage());

    // A moment later: this screen would flash before the next one shows.
    setTimeout(() => SplashScreen.instance.hide(), 100);
  }

  /** Opens the page for which the client was started again. */
  protected async handleRedirect({ siteId, page, params, timemodified }: CoreRedirectData): Promise<void> {
    // Used once at most, whatever follows.
    CoreApp.instance.storeRedirect('', '', {});

    if (!siteId || !timemodified || Date.now() - timemodified >= REDIRECT_AGE) {
      return this.loadPage();
    }
    if (siteId === CoreConstants.NO_SITE_ID) {
      return page ? this.loginHelper.goToNoSitePage(page, params) : this.loadPage();
    }

    let loaded: boolean;
    try {
      loaded = await CoreSites.instance.loadSite(siteId, page, params);
    } catch {
      // The site was deleted meanwhile.
      return this.loadPage();
    }

    if (loaded) {
      return this.loginHelper.goToSiteInitialPage({ redirectPage: page, redirectParams: params });
    }
    // Not waited for: the user may be asked something, and the splash screen would lie over the question.
    void this.leaveAfterSignIn();
  }

  /** The user must sign in again, and that usually opens another screen. If it didn't, nobody else leaves this one. */
  private async leaveAfterSignIn(): Promise<void> {
    await this.loginHelper.sessionExpiredTreated();
    if (CoreApp.instance.getCurrentPage() === '/login/init') {
      await this.loadPage();
    }
  }

  /** Opens the current site, or the list of sites. */
  protected async loadPage(): Promise<void> {
    if (!CoreSites.instance.isLoggedIn()) {
      await CoreNavigator.instance.openRoot('/login/sites');
    } else if (this.loginHelper.isSiteLoggedOut()) {
      await CoreSites.instance.logout();
      await this.loadPage();
    } else {
      await this.loginHelper.goToSiteInitialPage();
    }
  }
}
