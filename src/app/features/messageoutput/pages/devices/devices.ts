import { Component, OnInit, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreNotificationSwitchComponent } from '@/core/settings/components/notification-switch/notification-switch';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { AddonMessageOutputAirnotifier, AddonMessageOutputAirnotifierDevice } from '../../services/airnotifier';

/** A change of it may be on its way to the site. */
type ShownDevice = AddonMessageOutputAirnotifierDevice & { updating?: boolean };

/** The devices of the user that get push notifications. */
@Component({
  selector: 'page-addon-message-output-airnotifier-devices',
  imports: [
    CoreLoadingComponent,
    CoreNotificationSwitchComponent,
    CorePageHeaderComponent,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './devices.html',
  styles: `
    .current {
      font-weight: 600;
    }
  `,
})
export class AddonMessageOutputAirnotifierDevicesPage implements OnInit {
  protected readonly devices = signal<readonly ShownDevice[]>([]);
  protected readonly devicesLoaded = signal(false);

  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  async ngOnInit(): Promise<void> {
    await this.fetchDevices();
    this.devicesLoaded.set(true);
  }

  protected async refreshDevices({ target }: RefresherCustomEvent): Promise<void> {
    await this.fetchDevices();
    void target.complete();
  }

  protected async enableDevice({ id }: ShownDevice, enable: boolean): Promise<void> {
    this.change(id, { enable, updating: true });
    try {
      await AddonMessageOutputAirnotifier.instance.enableDevice(id, enable, this.siteId);
    } catch (error) {
      this.change(id, { enable: !enable });
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorunexpected', true);
    }
    this.change(id, { updating: false });
  }

  private async fetchDevices(): Promise<void> {
    try {
      const devices = await AddonMessageOutputAirnotifier.instance.getUserDevices(this.siteId);
      // What is being changed stays as it was chosen.
      const changing = new Map(this.devices().map((device) => [device.id, device]));
      this.devices.set(
        devices.map((device) => (changing.get(device.id)?.updating ? changing.get(device.id)! : device)),
      );
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.messageoutput_airnotifier.errordevices', true);
    }
  }

  private change(id: number, change: Partial<ShownDevice>): void {
    this.devices.update((devices) => devices.map((one) => (one.id === id ? { ...one, ...change } : one)));
  }
}
