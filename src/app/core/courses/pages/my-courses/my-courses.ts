/*
 * Puts the component with the user's courses on a page with a header, a menu and a pull to
 * refresh. The page keeps no data of its own: whether search, download and filter are offered, and
 * how far a download is, is read from the signals of the component it contains. Actions go the
 * other way, as calls to methods of that component.
 */
import { Component, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreNavigator } from '@/singletons/companions';
import { CoreCoursesMyCoursesComponent } from '../../components/my-courses/my-courses';

/** The user's courses, on a page of their own. */
@Component({
  selector: 'page-core-courses-my-courses',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreCoursesMyCoursesComponent,
    CorePageHeaderComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  template: `
    <ion-header [pageTitle]="'core.courses.mycourses' | translate">
      @if (list()?.searchEnabled()) {
        <ion-button [attr.aria-label]="'core.courses.searchcourses' | translate" (click)="openSearch()">
          <ion-icon slot="icon-only" name="search" aria-hidden="true" />
        </ion-button>
      }
      <core-context-menu>
        <core-context-menu-item
          [content]="'core.courses.downloadcourses' | translate"
          [priority]="800"
          [hidden]="!list()?.canDownloadAll()"
          [iconAction]="list()?.prefetchCoursesData()?.icon"
          [badge]="list()?.prefetchCoursesData()?.badge"
          [closeOnClick]="false"
          (action)="downloadCourses($event)"
        />
        <core-context-menu-item
          iconAction="funnel"
          [content]="'core.courses.filtermycourses' | translate"
          [priority]="700"
          [hidden]="!list()?.canFilter()"
          (action)="list()?.switchFilter()"
        />
      </core-context-menu>
    </ion-header>
    <ion-content>
      <ion-refresher slot="fixed" [disabled]="!list()?.coursesLoaded()" (ionRefresh)="refresh($event)">
        <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
      </ion-refresher>
      <core-courses-my-courses />
    </ion-content>
  `,
  styles: 'ion-content { --core-content-width: 80rem }',
})
export class CoreCoursesMyCoursesPage {
  /**
   * Undefined until the view has been created, hence the question marks in the template. Until
   * then search is missing, both menu items are hidden and the refresher is disabled.
   */
  protected readonly list = viewChild(CoreCoursesMyCoursesComponent);

  protected openSearch(): void {
    // The page is named by a string, as the dashboard does it, so its class needn't be imported
    // here.
    void CoreNavigator.instance.push('CoreCoursesSearchPage');
  }

  /** The menu stays open until then, and shows how far it is. */
  protected async downloadCourses(done: () => void): Promise<void> {
    // Has to end before done is called. The menu item has closeOnClick set to false, so a click
    // alone doesn't close the menu, and the badge and icon can follow the download meanwhile.
    await this.list()?.prefetchCourses();
    done();
  }

  protected refresh(event: Event): void {
    // The refresher goes along because the list knows when its courses are there; this method
    // returns at once and doesn't complete it.
    void this.list()?.refreshCourses(event.target as HTMLIonRefresherElement);
  }
}
