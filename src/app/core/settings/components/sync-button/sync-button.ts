/*
 * Runs the synchronisation of one account through the settings helper and reports how it ended.
 * The button keeps no flag of its own: whether a run is going on is derived from the promise that
 * the helper gives for the site.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreSettingsHelperProvider } from '../../services/settings-helper';

/** Synchronises an account now, and turns until that is done. */
@Component({
  selector: 'core-settings-sync-button',
  imports: [CorePlainNamePipe, IonButton, IonIcon, IonSpinner, TranslatePipe],
  templateUrl: './sync-button.html',
  // The row places the button as if it were its own.
  host: { style: 'display: contents' },
})
export class CoreSettingsSyncButtonComponent {
  private readonly helper = inject(CoreSettingsHelperProvider);

  readonly siteId = input.required<string>();
  readonly siteName = input<string>();

  protected readonly isSynchronizing = computed(() => !!this.helper.getSiteSyncPromise(this.siteId()));

  protected async synchronize(): Promise<void> {
    try {
      // Awaited inside the try, so that a rejection reaches the catch and the success message
      // comes only after the run has finished.
      await this.helper.runSiteSync(this.siteId());
      // The message is not awaited, so synchronize ends without waiting for it.
      void CoreDomUtils.instance.showToast('core.settings.synchronized', true);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.settings.errorsyncsite', true);
    }
  }
}
