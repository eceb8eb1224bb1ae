import { Injectable } from '@angular/core';
import { Observable, Subject } from 'rxjs';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import type { AddonPushNotification } from './notification';

const LIST = 'AddonNotificationsListPage';

/** The push notifications that arrive while the app runs, and what a tap on one opens. */
@Injectable({ providedIn: 'root' })
export class AddonPushNotificationsDelegate {
  private readonly arrived = new Subject<AddonPushNotification>();

  /** Those that come while the app is in front. Silent in a browser. */
  readonly notifications: Observable<AddonPushNotification> = this.arrived.asObservable();

  received(notification: AddonPushNotification): void {
    this.arrived.next(notification);
  }

  /** Opens what the user tapped, in the account that it is for. */
  async clicked({ siteId, contextUrl }: AddonPushNotification): Promise<void> {
    if (!siteId || !(await CoreSites.instance.getSitesIds()).includes(siteId)) {
      // Sent before the account was deleted here.
      return;
    }
    const { CoreContentLinksHelper } = await import('@/core/content-links/services/helper');
    const isOpen = !!contextUrl && (await CoreContentLinksHelper.instance.openInSite(contextUrl, siteId));
    if (!isOpen) {
      // The whole message is in the list of all.
      const list = CoreNavigator.instance.hasPage(LIST) ? LIST : '';
      const { CoreLoginHelper } = await import('@/core/login/services/helper');
      await CoreLoginHelper.instance.redirect(list, undefined, siteId);
    }
  }
}
