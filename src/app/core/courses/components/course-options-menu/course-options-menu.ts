/*
 * Offers the actions that fit a course's state and hands the chosen one back as the result of the
 * popover. The inputs decide which entries appear: the course gives one entry of each pair (hide
 * or show, add to or remove from favourites), the download status decides on deleting. Nothing is
 * changed here. The opener awaits the popover's result, runs the action and handles its errors.
 */
import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreSites } from '@/singletons/companions';
import { CoreConstants, CoreDownloadStatus } from '@/singletons/constants';
import { PopoverController } from '@/singletons/platform';
import type { CoreCourseRecord } from '../../services/records';

/** What the user can do with one of their courses. */
export type CoreCourseAction = 'download' | 'delete' | 'hide' | 'show' | 'favourite' | 'unfavourite';

/** The menu of a course's card. It closes with the chosen action, which the card carries out. */
@Component({
  selector: 'core-courses-course-options-menu',
  imports: [IonIcon, IonItem, IonLabel, IonList, IonSpinner, TranslatePipe],
  template: `
    <ion-list>
      @if (downloadCourseEnabled) {
        <ion-item button [detail]="false" (click)="action('download')">
          @if (prefetch().prefetchCourseIcon === 'spinner') {
            <ion-spinner slot="start" aria-hidden="true" />
          } @else {
            <ion-icon slot="start" aria-hidden="true" [name]="prefetch().prefetchCourseIcon" />
          }
          <ion-label class="ion-text-wrap">{{ prefetch().title | translate }}</ion-label>
        </ion-item>
      }
      @if (isStored()) {
        <ion-item button [detail]="false" (click)="action('delete')">
          <ion-icon slot="start" aria-hidden="true" name="trash" />
          <ion-label class="ion-text-wrap">{{ 'addon.storagemanager.deletecourse' | translate }}</ion-label>
        </ion-item>
      }
      @if (course().hidden) {
        <ion-item button [detail]="false" (click)="action('show')">
          <ion-icon slot="start" aria-hidden="true" name="fa-eye-slash" />
          <ion-label class="ion-text-wrap">{{ 'core.courses.show' | translate }}</ion-label>
        </ion-item>
      } @else {
        <ion-item button [detail]="false" (click)="action('hide')">
          <ion-icon slot="start" aria-hidden="true" name="fa-eye" />
          <ion-label class="ion-text-wrap">{{ 'core.courses.hidecourse' | translate }}</ion-label>
        </ion-item>
      }
      @if (course().isfavourite) {
        <ion-item button [detail]="false" (click)="action('unfavourite')">
          <ion-icon slot="start" aria-hidden="true" name="fa-star" class="icon-slash" />
          <ion-label class="ion-text-wrap">{{ 'core.courses.removefromfavourites' | translate }}</ion-label>
        </ion-item>
      } @else {
        <ion-item button [detail]="false" (click)="action('favourite')">
          <ion-icon slot="start" aria-hidden="true" name="fa-star" />
          <ion-label class="ion-text-wrap">{{ 'core.courses.addtofavourites' | translate }}</ion-label>
        </ion-item>
      }
    </ion-list>
  `,
})
export class CoreCoursesCourseOptionsMenuComponent {
  readonly course = input.required<CoreCourseRecord>();
  /**
   * Used for the delete entry; the look of the download entry comes from `prefetch`.
   */
  readonly courseStatus = input.required<CoreDownloadStatus>();
  /**
   * Icon and text key of the download entry. The icon name 'spinner' isn't drawn as an icon but as
   * a turning spinner.
   */
  readonly prefetch = input.required<{ prefetchCourseIcon: string; title: string }>();

  /**
   * Read once when the menu is created, which is enough for a popover that closes with the first
   * choice. Without a current site the optional chain gives undefined, and the negation makes that
   * true.
   */
  protected readonly downloadCourseEnabled = !CoreSites.instance
    .getCurrentSite()
    ?.isFeatureDisabled('NoDelegate_CoreCourseDownload');

  /**
   * An outdated copy counts too, as its files can still be deleted. In other states the delete
   * entry is absent.
   */
  protected isStored(): boolean {
    // The wide array type is needed: `includes` on a list of just these two statuses wouldn't
    // accept another status as its argument.
    const stored: CoreDownloadStatus[] = [CoreConstants.DOWNLOADED, CoreConstants.OUTDATED];
    return stored.includes(this.courseStatus());
  }

  /**
   * The name travels as the data of the dismissal, so it has to be one of `CoreCourseAction`,
   * which the opener switches on.
   */
  protected action(name: CoreCourseAction): void {
    void PopoverController.instance.dismiss(name);
  }
}
