/*
 * Keeps the state of the synchronisation settings in signals: the Wi-Fi switch, the list of stored
 * sites and the current site's id. The constructor starts `load()`, which waits until the app is
 * ready, fills these signals and marks the page as loaded last. A change of the switch goes to the
 * signal first and then to the configuration, from which `load()` reads it the next time.
 */
import { Component, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreCourse } from '@/core/courses/services/course';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import type { CoreSiteListEntry } from '@/services/sites/types';
import type { CoreOutboxAbout } from '@/services/sync/outbox';
import { CoreConfig, CoreDomUtils, CoreInit, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreSettingsSyncButtonComponent } from '../../components/sync-button/sync-button';

/** When the client synchronises by itself, and synchronising any account now. */
@Component({
  selector: 'page-core-settings-synchronization',
  imports: [
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    CoreRefusedWorkComponent,
    CoreSettingsSyncButtonComponent,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './synchronization.html',
})
export class CoreSettingsSynchronizationPage {
  protected readonly sitesLoaded = signal(false);
  protected readonly syncOnlyOnWifi = signal(false);
  protected readonly sites = signal<CoreSiteListEntry[]>([]);
  protected readonly currentSiteId = signal('');
  /**
   * An arrow function held in a field can be passed on as a value without losing `this`.
   */
  protected readonly placeOf = (about: CoreOutboxAbout): Promise<string> => CoreCourse.instance.getPlaceName(about);

  constructor() {
    void this.load();
  }

  protected syncOnlyOnWifiChanged(enabled: boolean): void {
    this.syncOnlyOnWifi.set(enabled);
    // The choice is stored as 1 or 0, and the settings helper reads the same key before it
    // synchronises a site. The write isn't awaited, so a failure is caught here and shown in a
    // dialog.
    CoreConfig.instance
      .set(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, enabled ? 1 : 0)
      .catch((error) => CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true));
  }

  protected showInfo(): void {
    void CoreDomUtils.instance.showAlertTranslated('core.help', 'core.settings.synchronizenowhelp');
  }

  private async load(): Promise<void> {
    // When the page is loaded anew, the session is restored first.
    await CoreInit.instance.ready();
    this.currentSiteId.set(CoreSites.instance.getCurrentSiteId());
    try {
      // Both reads run together and both must succeed: if one fails, neither signal is set, so a
      // first load leaves the switch off and the list empty.
      const [onlyOnWifi, sites] = await Promise.all([
        CoreConfig.instance.get<number>(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 0),
        CoreSites.instance.getSortedSites(),
      ]);
      // `Number` comes before the test for truth because a stored string '0' would count as true
      // by itself; this way '0' gives 0 and then false.
      this.syncOnlyOnWifi.set(!!Number(onlyOnWifi));
      this.sites.set(sites);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    // This also runs after a failure, so the page doesn't stay in its loading state behind the
    // error dialog.
    this.sitesLoaded.set(true);
  }
}
