/*
 * Lists the stored accounts with the space that each takes, sums it up, and lets the user free it
 * account by account. Loading fetches the sorted accounts, measures them side by side and puts the
 * rows into one signal, from which the total is computed. A deletion replaces the figures of a
 * single row, and the total follows by itself.
 */
import { Component, computed, inject, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { FileSizePipe } from '@/pipes/file-size';
import { CorePlainNamePipe, accountName } from '@/pipes/plain-name';
import type { CoreSiteListEntry } from '@/services/sites/types';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreSettingsHelperProvider, CoreSiteSpaceUsage } from '../../services/settings-helper';

/**
 * One row: the account as listed, with its usage figures laid over it.
 */
type SiteRow = CoreSiteListEntry & CoreSiteSpaceUsage;

/** What each account takes on the device, and the way to free it. */
@Component({
  selector: 'page-core-settings-space-usage',
  imports: [
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    FileSizePipe,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './space-usage.html',
})
export class CoreSettingsSpaceUsagePage {
  private readonly helper = inject(CoreSettingsHelperProvider);

  protected readonly loaded = signal(false);
  protected readonly sites = signal<readonly SiteRow[]>([]);
  /**
   * Rows that could not be measured count as 0, because adding undefined would turn the total into
   * NaN. Rows of 100, undefined and 50 give 150.
   */
  protected readonly totalSpace = computed(() => this.sites().reduce((sum, site) => sum + (site.spaceUsage ?? 0), 0));
  protected readonly currentSiteId = CoreSites.instance.getCurrentSiteId();

  constructor() {
    void this.load();
  }

  /**
   * The load handles its own errors, so the refresher is released after a failure too.
   */
  protected async refreshData(event: RefresherCustomEvent): Promise<void> {
    await this.load();
    void event.target.complete();
  }

  protected async deleteSiteStorage(site: SiteRow): Promise<void> {
    try {
      const usage = await this.helper.deleteSiteStorage(accountName(site), site.id);
      // Builds a new array and a new object for the changed row, since the signal would not notice
      // a change made in place. Matching by id against the latest rows keeps this right even if
      // the list was reloaded while the deletion ran.
      this.sites.update((sites) => sites.map((other) => (other.id === site.id ? { ...other, ...usage } : other)));
    } catch {
      // Cancelled, or the helper has said what went wrong.
    }
  }

  protected showInfo(): void {
    void CoreDomUtils.instance.showAlertTranslated('core.help', 'core.settings.spaceusagehelp');
  }

  private async load(): Promise<void> {
    try {
      const sites = await CoreSites.instance.getSortedSites();
      // Measuring runs in parallel, yet Promise.all keeps the sorted order. The rows appear
      // together once the slowest account is done. If the list itself can't be read, the previous
      // rows stay.
      this.sites.set(await Promise.all(sites.map((site) => this.measure(site))));
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    this.loaded.set(true);
  }

  /**
   * Catches its own errors because a single rejection would make Promise.all fail and cost the
   * user the whole list.
   */
  private async measure(site: CoreSiteListEntry): Promise<SiteRow> {
    try {
      // Both awaits must stay inside the try: a promise returned without waiting would reject past
      // the catch.
      return { ...site, ...(await this.helper.measureSite(await CoreSites.instance.getSite(site.id))) };
    } catch {
      // A site that cannot be opened keeps its row, without figures.
      return site;
    }
  }
}
