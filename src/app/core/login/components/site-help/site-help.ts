/*
 * Prepares what the help dialog shows: whether codes can be scanned, two fragments of HTML with
 * pictures, and a link to the page for getting started. All of it is worked out once, when the
 * dialog is made, and closing just dismisses the modal.
 */
import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreUtils } from '@/singletons/companions';
import { ModalController, Translate } from '@/singletons/platform';
import { GET_STARTED_URL } from '@/core/login/services/get-started';
import { CoreLoginHelperProvider } from '@/core/login/services/helper';

/** Answers the questions of those who look for the address of their site. */
@Component({
  selector: 'core-login-site-help',
  imports: [CoreFormatTextDirective, CoreModalHeaderComponent, IonContent, IonItem, IonLabel, IonList, TranslatePipe],
  templateUrl: './site-help.html',
  styleUrl: './site-help.css',
})
export class CoreLoginSiteHelpComponent {
  protected readonly canScanQR = CoreUtils.instance.canScanQR();
  protected readonly urlImageHtml = CoreLoginHelperProvider.FAQ_URL_IMAGE_HTML;
  protected readonly qrCodeImageHtml = CoreLoginHelperProvider.FAQ_QRCODE_IMAGE_HTML;
  protected readonly setupLinkHtml = linkTo(GET_STARTED_URL);

  protected closeHelp(): void {
    // Without an id, Ionic dismisses the topmost modal, which is this one while nothing lies above
    // it.
    void ModalController.instance.dismiss();
  }
}

/**
 * Builds the link as an element that is not put into the page, and returns its HTML. Setting
 * properties leaves the escaping to the browser: an & in the address comes out as &amp; in the
 * text.
 */
function linkTo(url: string): string {
  const title = Translate.instance.instant('core.login.faqsetupsitelinktitle') as string;
  const link = document.createElement('a');
  link.href = url;
  link.title = title;
  link.textContent = url;
  return link.outerHTML;
}
