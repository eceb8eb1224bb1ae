import { Component, OnInit, signal } from '@angular/core';
import { IonBackButton } from '@ionic/angular/ion-back-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNavigator, CoreSites } from '@/singletons/companions';

/** What the page is opened with, under the name "frame". */
export interface CoreViewerFrame {
  title: string;
  url: string;
  /** Whether it opens signed in; "check", the default, does so for pages of the current site. */
  autoLogin?: 'yes' | 'no' | 'check';
}

/** A web page inside the app. */
@Component({
  selector: 'page-core-viewer-iframe',
  imports: [
    CoreEmptyBoxComponent,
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
        <ion-title>{{ frame?.title }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <!-- The frame is as high as the page only when nothing is around it. -->
      @if (finalUrl(); as address) {
        <core-iframe [src]="address" />
      } @else if (!frame) {
        <core-empty-box icon="warning" [message]="'core.errorloadingcontent' | translate" />
      } @else {
        <core-loading />
      }
    </ion-content>
  `,
})
export class CoreViewerIframePage implements OnInit {
  // A record, which only the app can give: from its address anybody could show a false sign-in form here.
  protected readonly frame = CoreNavigator.instance.getRecords<{ frame: CoreViewerFrame }>().frame;
  protected readonly finalUrl = signal('');

  async ngOnInit(): Promise<void> {
    if (!this.frame) {
      return;
    }
    const { url, autoLogin = 'check' } = this.frame;
    const site = CoreSites.instance.getCurrentSite();
    const signsIn = !!site && (autoLogin === 'yes' || (autoLogin === 'check' && site.containsUrl(url)));
    this.finalUrl.set(signsIn ? await site.getAutoLoginUrl(url, false) : url);
  }
}
