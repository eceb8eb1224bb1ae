import { Component, OnInit, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreSite } from '@/classes/site';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';
import { CoreLinkDirective } from '@/directives/link';
import { ignoreErrors } from '@/services/utils/utils/promises';
import {
  CoreDomUtils,
  CoreInit,
  CoreMimetypeUtils,
  CoreNavigator,
  CoreSites,
  CoreUtils,
} from '@/singletons/companions';

/** The site refuses its user until the policy is accepted: shows it, and takes the answer. */
@Component({
  selector: 'page-core-login-site-policy',
  imports: [
    CoreIframeComponent,
    CoreLinkDirective,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonButton,
    IonCard,
    IonContent,
    TranslatePipe,
  ],
  templateUrl: './site-policy.html',
  styleUrls: ['../../login.css', './site-policy.css'],
})
export class CoreLoginSitePolicyPage implements OnInit {
  private readonly loginHelper = inject(CoreLoginHelperProvider);

  readonly siteId = input<string>();

  protected readonly sitePolicy = signal<string | undefined>(undefined);
  protected readonly showInline = signal(false);
  protected readonly policyLoaded = signal(false);

  private currentSite?: CoreSite;

  async ngOnInit(): Promise<void> {
    // When the page is loaded anew, the session is restored first.
    await CoreInit.instance.ready();
    this.currentSite = CoreSites.instance.getCurrentSite();
    const isForCurrentSite = !this.siteId() || this.siteId() === this.currentSite?.getId();
    if (!isForCurrentSite || !this.currentSite?.wsAvailable('core_user_agree_site_policy')) {
      await this.cancel();
      return;
    }
    await this.fetchSitePolicy();
  }

  protected async fetchSitePolicy(): Promise<void> {
    try {
      const policy = await this.loginHelper.getSitePolicy(this.currentSite?.getId());
      this.showInline.set(await isWebPage(policy));
      this.sitePolicy.set(policy);
      this.policyLoaded.set(true);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'Error getting site policy.');
      await this.cancel();
    }
  }

  protected async accept(): Promise<void> {
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      await this.loginHelper.acceptSitePolicy(this.currentSite?.getId());
      // Some functions answer without an error, but with nothing, until the policy is accepted.
      await ignoreErrors(this.currentSite?.invalidateWsCache() ?? Promise.resolve());
      await this.loginHelper.goToSiteInitialPage();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'Error accepting site policy.');
    } finally {
      await loading.dismiss();
    }
  }

  /** Declines: there is no way into the site without the policy. */
  protected async cancel(): Promise<void> {
    await ignoreErrors(CoreSites.instance.logout());
    await CoreNavigator.instance.openRoot('/login/sites');
  }
}

/** Whether the policy can be shown on the screen itself. Never fails. */
async function isWebPage(url: string): Promise<boolean> {
  const address = URL.parse(url);
  // A frame with an address of the app's own would have the app's rights.
  if (!address || !/^https?:$/.test(address.protocol) || address.origin === location.origin) {
    return false;
  }
  const type = await CoreUtils.instance.getMimeTypeFromUrl(url);
  return ['html', 'htm'].includes(CoreMimetypeUtils.instance.getExtension(type, url) ?? '');
}
