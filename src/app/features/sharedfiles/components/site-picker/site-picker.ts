/*
 * Shows the accounts on the device in an action sheet and emits the id of the chosen one. The list
 * is read once, when the component is created. The choice itself isn't kept here: the parent
 * passes the id in and has to pass the new one after the output has fired.
 */
import { Component, input, output, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { plainName } from '@/pipes/plain-name';
import { CoreSites } from '@/singletons/companions';

/** Chooses one of the accounts on the device. */
@Component({
  selector: 'core-site-picker',
  imports: [IonItem, IonSelect, IonSelectOption, TranslatePipe],
  template: `
    <ion-item>
      <ion-select
        interface="action-sheet"
        [label]="'core.site' | translate"
        [cancelText]="'core.cancel' | translate"
        [value]="siteId()"
        (ionChange)="siteSelected.emit($event.detail.value)"
      >
        @for (site of sites(); track site.id) {
          <ion-select-option [value]="site.id">{{ site.fullNameAndSiteName }}</ion-select-option>
        }
      </ion-select>
    </ion-item>
  `,
})
export class CoreSitePickerComponent {
  /** The one that is chosen. */
  readonly siteId = input<string>();

  readonly siteSelected = output<string>();

  protected readonly sites = signal<{ id: string; fullNameAndSiteName: string }[]>([]);

  constructor() {
    void this.load();
  }

  private async load(): Promise<void> {
    const sites = await CoreSites.instance.getSortedSites();
    // One person can have accounts on several sites, so the site's name goes into the text too:
    // "Ana" on "School" is shown as "Ana (School)".
    this.sites.set(
      sites.map(({ id, fullName, siteName }) => ({
        id,
        fullNameAndSiteName: `${fullName} (${plainName(siteName)})`,
      })),
    );
  }
}
