/*
 * Leads through the steps of the greeting with one counter, and closes the modal at its end. Going
 * on and back move the counter; skipping or opening the web page also stores that the greeting is
 * done. The click handlers stop the event first, so that elements around the button don't react as
 * well.
 */
import { Component, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreConfig, CoreUtils } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';
import { GET_STARTED_URL } from '@/core/login/services/get-started';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';

/** Greets those who start the client for the first time, and shows educators without a site how to get one. */
@Component({
  selector: 'core-login-site-onboarding',
  imports: [CoreFaIconDirective, IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonToolbar, TranslatePipe],
  templateUrl: './site-onboarding.html',
  styleUrls: ['../../login.css', './site-onboarding.css'],
})
export class CoreLoginSiteOnboardingComponent {
  /**
   * Starts at 0, and previous doesn't take it lower. next sets no upper limit.
   */
  protected readonly step = signal(0);

  protected next(event: Event): void {
    event.stopPropagation();
    this.step.update((step) => step + 1);
  }

  protected previous(event: Event): void {
    event.stopPropagation();
    // From step 2 the way back goes to 1, then 0, and the next press closes the modal. Closing
    // this way doesn't store ONBOARDING_DONE, unlike skip and gotoWeb.
    if (this.step() === 0) {
      void ModalController.instance.dismiss();
    } else {
      this.step.update((step) => step - 1);
    }
  }

  protected skip(event: Event): void {
    event.stopPropagation();
    this.saveOnboardingDone();
    void ModalController.instance.dismiss();
  }

  protected gotoWeb(event: Event): void {
    event.stopPropagation();
    this.saveOnboardingDone();
    CoreUtils.instance.openInBrowser(GET_STARTED_URL);
    void ModalController.instance.dismiss();
  }

  protected saveOnboardingDone(): void {
    // Not awaited, and a failure is ignored: the modal closes even if the value could not be
    // stored.
    void ignoreErrors(CoreConfig.instance.set(CoreLoginHelperProvider.ONBOARDING_DONE, 1));
  }
}
