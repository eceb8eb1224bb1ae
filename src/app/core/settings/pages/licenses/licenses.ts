/*
 * Fetches the JSON list of packages and shows it as entries. Loading starts in the constructor,
 * with the address worked out beforehand, and ends in one of two states: a filled list or the
 * error flag. Both set the loaded flag.
 */
import { Component, inject, signal } from '@angular/core';
import { HttpClient } from '@angular/common/http';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreLinkDirective } from '@/directives/link';
import { CoreConstants } from '@/singletons/constants';
import { LicenseEntry, readLicenses } from './license-list';

/** The packages that the client is built from. The list is made by the build. */
@Component({
  selector: 'page-core-settings-licenses',
  imports: [
    CoreLinkDirective,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonButton,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './licenses.html',
})
export class CoreSettingsLicensesPage {
  private readonly http = inject(HttpClient);

  /**
   * Kept as a field because the request and the template's link both need the same address.
   */
  protected readonly licensesUrl = licensesAddress();
  protected readonly loaded = signal(false);
  protected readonly error = signal(false);
  protected readonly licenses = signal<LicenseEntry[]>([]);

  constructor() {
    void this.load();
  }

  private async load(): Promise<void> {
    // A failed request and a list that the parser refuses end in the same catch, so the error flag
    // covers both.
    try {
      const list = await firstValueFrom(this.http.get<unknown>(this.licensesUrl));
      this.licenses.set(readLicenses(list, CoreConstants.CONFIG.codehost));
    } catch {
      // The screen offers the way to the list itself.
      this.error.set(true);
    }
    // Stands after the try so that the waiting state ends on failure too.
    this.loaded.set(true);
  }
}

/**
 * A version with a hyphen is looked up under "integration", any other under its own tag:
 * "4.5.0-dev" gives "integration", "4.5.0" gives "v4.5.0". A relative base address is resolved
 * against the document's, while an absolute one keeps its own host.
 */
function licensesAddress(): string {
  const { licensesurl, versionname } = CoreConstants.CONFIG;
  const revision = versionname.includes('-') ? 'integration' : `v${versionname}`;
  return new URL(`${licensesurl}/${revision}/licenses.json`, document.baseURI).href;
}
