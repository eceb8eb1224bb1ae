/*
 * Shows the user's devices and writes a flipped switch to the site. One CorePreferencesData object
 * holds the list: ngOnInit loads it, the refresher reads it again, and enableDevice hands it a
 * changed copy together with the request that stores the change. Reading and writing both use the
 * site ID that this object passes in, so they don't depend on which site is current by then.
 */
import { Component, OnInit } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreNotificationSwitchComponent } from '@/core/settings/components/notification-switch/notification-switch';
import { CorePreferencesData } from '@/core/settings/services/preferences-data';
import { AddonMessageOutputAirnotifier, AddonMessageOutputAirnotifierDevice } from '../../services/airnotifier';

/** The devices of the user that get push notifications. */
@Component({
  selector: 'page-addon-message-output-airnotifier-devices',
  imports: [
    CoreLoadFailureComponent,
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
  protected readonly data = new CorePreferencesData<{ devices: AddonMessageOutputAirnotifierDevice[] }>({
    read: async ({ siteId }) => ({ devices: await AddonMessageOutputAirnotifier.instance.getUserDevices(siteId) }),
    isShownAgain: true,
  });

  ngOnInit(): void {
    void this.data.load();
  }

  protected async refreshDevices({ target }: RefresherCustomEvent): Promise<void> {
    await this.data.refresh();
    // The refresher stays open until it is told to close, so this comes after the new list is
    // there.
    void target.complete();
  }

  protected enableDevice({ id }: AddonMessageOutputAirnotifierDevice, enable: boolean): void {
    // The first function copies the list with one entry replaced, the second sends the change, and
    // the third argument names the device. With devices 4 and 7, enabling 7 gives a new object for
    // 7, keeps the one for 4, and sends a request for 7 alone.
    void this.data.save(
      ({ devices }) => ({ devices: devices.map((device) => (device.id === id ? { ...device, enable } : device)) }),
      (_, siteId) => AddonMessageOutputAirnotifier.instance.enableDevice(id, enable, siteId),
      id.toString(),
    );
  }
}
