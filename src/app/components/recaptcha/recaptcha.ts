import { Component, DoCheck, input, linkedSignal, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLang, CoreSites } from '@/singletons/companions';
import { concatenatePaths } from '@/singletons/paths';
import { Translate } from '@/singletons/platform';
import { openModal } from '@/singletons/modal';
import type { CoreRecaptchaResult } from './recaptcha-modal';

/** Lets the user prove to a site to be a person, and writes the site's answer into a field of the caller's record. */
@Component({
  selector: 'core-recaptcha',
  imports: [IonButton, TranslatePipe],
  templateUrl: 'recaptcha.html',
  styleUrl: 'recaptcha.css',
})
export class CoreRecaptchaComponent implements DoCheck {
  readonly model = input<object>();
  /** Without the site's key there is nothing to prove. */
  readonly publicKey = input<string>();
  readonly modelValueName = input('recaptcharesponse');
  /** By default the current site. */
  readonly givenSiteUrl = input<string>(undefined, { alias: 'siteUrl' });

  protected readonly siteUrl = linkedSignal(
    () => this.givenSiteUrl() ?? CoreSites.instance.getCurrentSite()?.getURL() ?? '',
  );
  protected readonly answer = signal<unknown>(undefined);
  protected readonly expired = signal(false);

  /** A screen may empty the field of its record to ask again. */
  ngDoCheck(): void {
    this.answer.set((this.model() as Record<string, unknown> | undefined)?.[this.modelValueName()]);
  }

  protected async answerRecaptcha(): Promise<void> {
    const language = await CoreLang.instance.getCurrentLanguage();
    const recaptchaUrl = concatenatePaths(this.siteUrl(), `webservice/recaptcha.php?lang=${language}`);
    const { CoreRecaptchaModalComponent } = await import('./recaptcha-modal');
    const result = await openModal<CoreRecaptchaResult>(
      CoreRecaptchaModalComponent,
      { recaptchaUrl },
      Translate.instance.instant('core.login.security_question'),
      { cssClass: 'core-modal-fullscreen' },
    );
    if (result) {
      this.expired.set(result.expired);
      Object.assign(this.model() ?? {}, { [this.modelValueName()]: result.value });
      this.answer.set(result.value);
    }
  }
}
