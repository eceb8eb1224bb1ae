/*
 * Shows the accounts stored on the device and lets the user open, add or delete them. The list is
 * read once on start into a signal; if there is nothing to show, the user goes to the add-site
 * screen instead. A deletion later takes its entry out of that signal without reading the list
 * again. Opening and deleting each keep a loading overlay up while they run, and report a failure
 * in a dialog.
 */
import { Component, OnInit, inject, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFabDirective } from '@/directives/fab';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import { accountName } from '@/pipes/plain-name';
import type { CoreSiteListEntry } from '@/services/sites';
import { describeUnsentWork } from '@/services/sync/unsent-work';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { Translate } from '@/singletons/platform';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';

/** The accounts on this device. */
@Component({
  selector: 'page-core-login-sites',
  imports: [
    CoreExternalContentDirective,
    CoreFaIconDirective,
    CoreFabDirective,
    CoreFallbackImageDirective,
    CoreFormatTextDirective,
    CorePageHeaderComponent,
    IonAvatar,
    IonBadge,
    IonButton,
    IonContent,
    IonFab,
    IonFabButton,
    IonIcon,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './sites.html',
  styleUrl: './sites.css',
})
export class CoreLoginSitesPage implements OnInit {
  protected readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly logger = CoreLogger.getInstance('CoreLoginSitesPage');

  /**
   * The entries as displayed: their addresses have lost the scheme, so the actions below identify
   * an account by its id.
   */
  protected readonly sites = signal<CoreSiteListEntry[]>([]);
  protected readonly showDelete = signal(false);

  async ngOnInit(): Promise<void> {
    // A read that fails is treated like an empty list.
    const sites = await ignoreErrors(CoreSites.instance.getSortedSites());
    if (!sites?.length) {
      // Makes the add-site screen the root, so that no empty list lies beneath it.
      await this.loginHelper.goToAddSite(true);
      return;
    }

    this.sites.set(
      sites.map((site) => ({
        ...site,
        siteUrl: site.siteUrl.replace(/^https?:\/\//, ''),
      })),
    );
  }

  /** Opens a site. */
  protected async login(siteId: string): Promise<void> {
    // Opened before the try block, so the finally block has an overlay to dismiss however loading
    // ends.
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      if (await CoreSites.instance.loadSite(siteId)) {
        await this.loginHelper.goToSiteInitialPage();
      } else {
        // The user must sign in again, and is led there once the site has said how.
        await this.loginHelper.sessionExpiredChecked();
      }
    } catch (error) {
      this.logger.error(`Error loading site ${siteId}`, error);
      void CoreDomUtils.instance.showErrorModalDefault(error, 'Error loading site.');
    } finally {
      await loading.dismiss();
    }
  }

  protected add(): void {
    // Opened on top of this page, so the user can come back. The second argument asks for the
    // keyboard; it has no effect where a fixed site leads straight to the credentials screen.
    void this.loginHelper.goToAddSite(false, true);
  }

  protected openSettings(): void {
    void CoreNavigator.instance.openPath('/settings');
  }

  protected toggleDelete(): void {
    this.showDelete.update((shown) => !shown);
  }

  /**
   * Asks first, naming any unsent work, then deletes the account and updates the list. Declining
   * changes nothing.
   */
  protected async deleteSite(event: Event, site: CoreSiteListEntry): Promise<void> {
    // The row below would open the site.
    event.stopPropagation();

    // A damaged account can be deleted too.
    const unsent = await ignoreErrors(describeUnsentWork(site.id));
    const question = Translate.instance.instant('core.login.confirmdeletesite', { sitename: accountName(site) });
    try {
      // Without a text about unsent work, the filter leaves the question alone, with no blank
      // lines after it.
      const message = [question, unsent].filter(Boolean).join('<br><br>');
      // Rejects when the user declines, which ends the method in the catch below.
      await CoreDomUtils.instance.showConfirm(message, undefined, Translate.instance.instant('core.delete'));
    } catch {
      return;
    }

    // It can take long, and an account that is half gone must not be opened.
    const loading = await CoreDomUtils.instance.showModalLoading('core.deleting', true);
    try {
      await CoreSites.instance.deleteSite(site.id);
      // Runs only once the deletion has succeeded; if it fails, the row and the delete mode stay
      // as they were.
      this.sites.update((sites) => sites.filter(({ id }) => id !== site.id));
      this.showDelete.set(false);

      // With the last account gone, the add-site screen replaces this page as the root.
      if (!(await CoreSites.instance.hasSites())) {
        await this.loginHelper.goToAddSite(true, true);
      }
    } catch (error) {
      this.logger.error(`Error deleting site ${site.id}`, error);
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.login.errordeletesite', true);
    } finally {
      await loading.dismiss();
    }
  }
}
