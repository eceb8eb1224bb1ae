/*
 * Puts the front page under a header, with a refresher, and can pass straight on to one module.
 * The module and its parameters come as records of the navigation, taken when the page is
 * constructed and used once the page has been entered. For a refresh, the refresher's element is
 * handed to the inner component, which completes it after its reads.
 */
import { Component, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import type { CoreCourseModuleRecord } from '@/core/courses/services/records';
import type { CorePageParams } from '@/services/navigator';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreSiteHomeIndexComponent } from '../components/index/index';

/** The front page of the site. Opened with one of its modules, it opens that at once. */
@Component({
  selector: 'page-core-sitehome-index',
  imports: [
    CorePageHeaderComponent,
    CoreSiteHomeIndexComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  template: `
    <ion-header [pageTitle]="'core.sitehome.sitehome' | translate" />
    <ion-content>
      <ion-refresher slot="fixed" [disabled]="!siteHome()?.dataLoaded()" (ionRefresh)="refresh($event)">
        <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
      </ion-refresher>
      <core-sitehome-index />
    </ion-content>
  `,
})
export class CoreSiteHomeIndexPage {
  /**
   * Undefined until the view exists; the template takes that as not loaded and keeps the refresher
   * disabled.
   */
  protected readonly siteHome = viewChild(CoreSiteHomeIndexComponent);

  private readonly records = CoreNavigator.instance.getRecords<{
    module: CoreCourseModuleRecord;
    modParams: CorePageParams;
  }>();
  /**
   * Ionic calls `ionViewDidEnter` again on the way back from the module. Without this flag the
   * module would open anew each time, and nobody could return to this page.
   */
  private isFirstTime = true;

  /** Not earlier: the module's page must lie over this one. */
  ionViewDidEnter(): void {
    const { module, modParams } = this.records;
    if (module && this.isFirstTime) {
      void CoreCourseHelper.instance.openModule(module, CoreSites.instance.getCurrentSiteHomeId(), modParams);
    }
    this.isFirstTime = false;
  }

  protected refresh(event: Event): void {
    void this.siteHome()?.doRefresh(event.target as HTMLIonRefresherElement);
  }
}
