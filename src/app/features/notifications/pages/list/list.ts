/*
 * Shows the notifications page by page and keeps their read state in step with the site. A
 * `CoreScreenList` holds what was loaded, and the template draws from it. A push or a new count
 * makes it look again, and both ways of marking as read end in `showRead`, which changes the
 * loaded items without another request. The order differs: marking all waits for the site before
 * it shows anything, while marking one shows it at once.
 */
import { Component, ElementRef, OnInit, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonPushNotificationsDelegate } from '@/features/pushnotifications';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { CoreScreenList } from '@/services/sites/screen-list';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { AddonNotificationsActionsComponent } from '../../components/actions/actions';
import {
  AddonNotifications,
  AddonNotificationsNotification,
  AddonNotificationsProvider,
} from '../../services/notifications';

/** What the site tells its user, the newest first. */
@Component({
  selector: 'page-addon-notifications-list',
  imports: [
    AddonNotificationsActionsComponent,
    CoreDateDayOrTimePipe,
    CoreEmptyBoxComponent,
    CoreExternalContentDirective,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonButton,
    IonCard,
    IonCardContent,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './list.html',
  styleUrl: './list.css',
})
export class AddonNotificationsListPage implements OnInit {
  /**
   * The list counts pages, but the site is asked for an offset: page 0 starts at 0, page 1 at
   * `LIST_LIMIT`, page 2 at twice that. The last function tells the list which items are the same
   * when it reads them again.
   */
  protected readonly list = new CoreScreenList(
    (page, options) =>
      AddonNotifications.instance.getNotifications(page * AddonNotificationsProvider.LIST_LIMIT, options),
    'addon.notifications.errorgetnotifications',
    ({ id }) => id,
  );
  /**
   * False as well while nothing is loaded yet.
   */
  protected readonly canMarkAllNotificationsAsRead = computed(() => !!this.list.data()?.unreadCount);
  protected readonly loadingMarkAllNotificationsAsRead = signal(false);

  /**
   * Taken once, so that what is marked here goes to the account whose notifications are shown,
   * even if the current site changes afterwards.
   */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // A list that is covered is read again when it is shown again.
    const somethingCame = (): void => void (element.offsetParent && this.list.lookAgain());
    // `takeUntilDestroyed` without an argument works only in an injection context, so this has to
    // stay in the constructor.
    inject(AddonPushNotificationsDelegate).notifications.pipe(takeUntilDestroyed()).subscribe(somethingCame);
    listenToSite(AddonNotificationsProvider.COUNTED_EVENT, somethingCame);
  }

  ngOnInit(): void {
    void this.list.open();
  }

  protected loadMoreNotifications(done: () => void): void {
    void this.list.loadMore(done);
  }

  protected async markAllNotificationsAsRead(): Promise<void> {
    this.loadingMarkAllNotificationsAsRead.set(true);
    try {
      await AddonNotifications.instance.markAllNotificationsAsRead(this.siteId);
      this.showRead(() => true);
    } catch (error) {
      // How much the site has marked is unknown after a failure, so the list asks it again.
      void this.list.lookAgain();
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.notifications.errormarkread', true);
    }
    // Reached after a failure too, since the error is handled above and not thrown again.
    this.loadingMarkAllNotificationsAsRead.set(false);
  }

  /** Who opens what a notification is about has read it. */
  protected markAsRead({ id, timeread }: AddonNotificationsNotification): void {
    // One that was read before needs no request. For the others the card changes first, and a
    // failed request is not reported, since the user is already on the way to something else.
    if (!timeread) {
      this.showRead((notification) => notification.id === id);
      void ignoreErrors(AddonNotifications.instance.markNotificationRead(id, this.siteId));
    }
  }

  /**
   * Gives the loaded items that match a time of reading and adjusts the count of unread ones. With
   * 5 unread, of which several are loaded, marking one gives 4. Once every loaded item is read the
   * count becomes 0: after marking all with 20 of 50 unread ones loaded, subtracting alone would
   * leave 30.
   */
  private showRead(isRead: (notification: AddonNotificationsNotification) => boolean): void {
    // In whole seconds, while `Date.now()` gives milliseconds.
    const timeread = Math.floor(Date.now() / 1000);
    this.list.data.update((data) => {
      if (!data) {
        return data;
      }
      // Items that don't change must stay the same objects, because the next line counts the
      // changed ones by comparing references. Copying every item would count them all as newly
      // read.
      const items = data.items.map((one) => (isRead(one) && !one.timeread ? { ...one, timeread } : one));
      const read = items.filter((one, index) => one !== data.items[index]).length;
      return { ...data, items, unreadCount: items.every((one) => one.timeread) ? 0 : data.unreadCount - read };
    });
  }
}
