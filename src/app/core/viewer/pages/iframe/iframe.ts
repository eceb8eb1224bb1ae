import { Component, OnInit, input, signal } from '@angular/core';
import { IonBackButton } from '@ionic/angular/ion-back-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreSites } from '@/singletons/companions';

/** A web page inside the app. */
@Component({
  selector: 'page-core-viewer-iframe',
  imports: [
    CoreIframeComponent,
    CoreLoadingComponent,
    IonBackButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          <ion-back-button [text]="''" [attr.aria-label]="'core.back' | translate" />
        </ion-buttons>
        <ion-title>{{ title() }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <!-- The frame is as high as the page only when nothing is around it. -->
      @if (finalUrl(); as address) {
        <core-iframe [src]="address" />
      } @else {
        <core-loading />
      }
    </ion-content>
  `,
})
export class CoreViewerIframePage implements OnInit {
  readonly title = input('');
  readonly url = input('');
  /** Whether the page opens signed in: "yes", "no", or "check" for pages of the current site. */
  readonly autoLogin = input<string>();

  protected readonly finalUrl = signal('');

  async ngOnInit(): Promise<void> {
    const url = this.url();
    const autoLogin = this.autoLogin() ?? 'check';
    const site = CoreSites.instance.getCurrentSite();
    const signsIn = !!site && (autoLogin === 'yes' || (autoLogin === 'check' && site.containsUrl(url)));
    this.finalUrl.set(signsIn ? await site.getAutoLoginUrl(url, false) : url);
  }
}
