/*
 * Shows the current site with its settings pages, its space on the device and its synchronisation,
 * and opens the chosen page in a split view. One refresh fills all the site signals; it runs at
 * creation, when the user pulls the list down, and when an event reports that this site was
 * updated. Opening a page requested by the input has to wait until the screen has been entered.
 * Freeing space replaces only the usage figures.
 */
import { Component, DestroyRef, inject, input, signal, viewChild } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreSiteInfoRecord } from '@/classes/site';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { FileSizePipe } from '@/pipes/file-size';
import { CorePlainNamePipe, accountName } from '@/pipes/plain-name';
import type { CorePageParams } from '@/services/navigator';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { CoreSettingsSyncButtonComponent } from '../../components/sync-button/sync-button';
import { receivesFiles } from '../../settings-routes';
import { CoreSettingsDelegate } from '../../services/settings-delegate';
import { CoreSettingsHelperProvider, CoreSiteSpaceUsage } from '../../services/settings-helper';

/** What can be set and done for the current site. */
@Component({
  selector: 'page-core-site-preferences',
  imports: [
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    CoreSettingsSyncButtonComponent,
    CoreSplitViewComponent,
    FileSizePipe,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './site-preferences.html',
})
export class CoreSitePreferencesPage {
  private readonly helper = inject(CoreSettingsHelperProvider);

  /** The page to open at once. */
  readonly page = input<string>();

  protected readonly siteId = signal('');
  protected readonly siteInfo = signal<CoreSiteInfoRecord | undefined>(undefined);
  protected readonly siteName = signal('');
  protected readonly siteUrl = signal('');
  protected readonly handlers = inject(CoreSettingsDelegate).siteHandlers;
  protected readonly spaceUsage = signal<CoreSiteSpaceUsage>({ spaceUsage: 0, cacheEntries: 0 });
  protected readonly loaded = signal(false);
  /**
   * Worked out once per page: the device must be able to receive files and the list page must be
   * registered.
   */
  protected readonly hasSharedFiles = receivesFiles() && CoreNavigator.instance.hasPage('CoreSharedFilesListPage');

  /**
   * A required view child throws when it is read before the view exists, so neither the
   * constructor nor a field initialiser may use it.
   */
  private readonly splitView = viewChild.required(CoreSplitViewComponent);
  private entered = false;

  constructor() {
    const observer = CoreEvents.on<{ siteId: string }>(CoreEvents.SITE_UPDATED, ({ siteId }) => {
      // The id is empty until the first refresh has found the site, so events that arrive before
      // then match nothing. Updates of other sites are ignored.
      if (siteId === this.siteId()) {
        void this.refreshData();
      }
    });
    // The event source outlives the page. Without this the observer would go on refreshing a page
    // that has been closed.
    inject(DestroyRef).onDestroy(() => observer.off());
    void this.refreshData();
  }

  /** The screens framework calls it when the page has come to rest: earlier, the next one could not go beside it. */
  ionViewDidEnter(): void {
    // The requested page opens only on the first entry, only if the split view has no page open
    // yet, and only if a page of that name is registered. Coming back later must not open it again
    // over the user's own choice. Its parameters come from the handler with the same page name,
    // and are undefined if there is none.
    const page = this.page();
    if (page && !this.entered && !this.splitView().openPage() && CoreNavigator.instance.hasPage(page)) {
      this.openHandler(page, this.handlers().find((handler) => handler.page === page)?.params);
    }
    this.entered = true;
  }

  /**
   * The details are set before the space is measured, since measuring takes a further wait and may
   * fail. In that case the name and address are already fresh, the old figures stay, and an error
   * is shown.
   */
  protected async refreshData(event?: RefresherCustomEvent): Promise<void> {
    try {
      const site = await CoreSites.instance.getSite();
      this.siteId.set(site.getId());
      this.siteInfo.set(site.getInfo());
      this.siteName.set(site.getSiteName());
      this.siteUrl.set(site.getURL());
      this.spaceUsage.set(await this.helper.measureSite(site));
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    // Reached after success and failure alike. The refresher has to be told that the work is over
    // or it would keep spinning; calls from the constructor and the event listener have none,
    // hence the optional event.
    this.loaded.set(true);
    void event?.target.complete();
  }

  /**
   * The helper gets the account's name as well as its id, and answers with the figures that hold
   * after the deletion. If it rejects, the signal is never set and the old figures remain.
   */
  protected async deleteSiteStorage(): Promise<void> {
    try {
      const name = accountName({ siteName: this.siteName(), fullName: this.siteInfo()?.fullname });
      this.spaceUsage.set(await this.helper.deleteSiteStorage(name, this.siteId()));
    } catch {
      // Cancelled, or the helper has said what went wrong.
    }
  }

  protected openHandler(page: string, params?: CorePageParams): void {
    void this.splitView().push(page, params);
  }

  protected showSpaceInfo(): void {
    void CoreDomUtils.instance.showAlertTranslated('core.help', 'core.settings.spaceusagehelp');
  }

  protected showSyncInfo(): void {
    void CoreDomUtils.instance.showAlertTranslated('core.help', 'core.settings.synchronizenowhelp');
  }
}
