import { Component, OnInit, inject, signal } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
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
    CorePageHeaderComponent,
    IonContent,
    TranslatePipe,
  ],
  template: `
    <ion-header [pageTitle]="frame?.title" [parentPath]="tab" />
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
  /** After a reload the way back leads to the tab in which the page opened. */
  protected readonly tab = `/${inject(ActivatedRoute).snapshot.pathFromRoot.flatMap(({ url }) => url)[0]?.path ?? ''}`;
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
