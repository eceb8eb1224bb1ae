/*
 * Lists the accounts and passes the file, with the id of the chosen one, to the helper's
 * storeFile. Success closes the modal with true; closing it by hand gives no result. The helper's
 * receiveAll waits for either and then forgets the file, so the modal has to stay open for as long
 * as storing may be tried again.
 */
import { Component, input, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import type { DeviceSharedFile } from '@/device/shared-files';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreSiteListEntry } from '@/services/sites/types';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';
import { CoreSharedFilesHelper } from '../../services/shared-files-helper';

/** For which account is a file that another app handed over? Closes with true once it is stored. */
@Component({
  selector: 'page-core-shared-files-choose-site',
  imports: [
    CoreExternalContentDirective,
    CoreFallbackImageDirective,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    CoreModalHeaderComponent,
    IonAvatar,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: 'choose-site.html',
})
export class CoreSharedFilesChooseSitePage {
  readonly file = input.required<DeviceSharedFile>();

  protected readonly sites = signal<CoreSiteListEntry[]>([]);
  protected readonly loaded = signal(false);

  constructor() {
    void this.load();
  }

  /**
   * The helper may first ask what to do about a name that is taken. If the user gives up there, or
   * writing fails, dismiss isn't reached and another account can still be chosen.
   */
  protected async storeInSite(siteId: string): Promise<void> {
    try {
      await CoreSharedFilesHelper.instance.storeFile(this.file(), siteId);
      await ModalController.instance.dismiss(true);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.fileuploader.errorwhileadding', true);
    }
  }

  /**
   * Without a value the helper shows no toast, but it forgets the file all the same.
   */
  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  private async load(): Promise<void> {
    try {
      this.sites.set(await CoreSites.instance.getSites());
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    // Also set after a failure, with the list still empty, so that loading comes to an end.
    this.loaded.set(true);
  }
}
