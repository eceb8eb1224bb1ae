import { Injectable } from '@angular/core';
import { Observable, Subject } from 'rxjs';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import type { AddonPushNotification } from './notification';

const LIST = 'AddonNotificationsListPage';

/** Opens what a notification is about, where its address alone isn't enough. */
export interface AddonPushNotificationsClickHandler {
  /** Unique. */
  name: string;
  /** Higher is asked first; 0 when absent. */
  priority?: number;
  handles(notification: AddonPushNotification): boolean;
  handleClick(notification: AddonPushNotification): unknown;
}

/** The push notifications that arrive while the app runs, and what a tap on one opens. */
@Injectable({ providedIn: 'root' })
export class AddonPushNotificationsDelegate {
  private readonly arrived = new Subject<AddonPushNotification>();
  private readonly clickHandlers = new Map<string, AddonPushNotificationsClickHandler>();

  /** Those that come while the app is in front. Silent in a browser. */
  readonly notifications: Observable<AddonPushNotification> = this.arrived.asObservable();

  /** The first one with a name stays. */
  registerClickHandler(handler: AddonPushNotificationsClickHandler): void {
    if (!this.clickHandlers.has(handler.name)) {
      this.clickHandlers.set(handler.name, handler);
    }
  }

  received(notification: AddonPushNotification): void {
    this.arrived.next(notification);
  }

  /** Opens what the user tapped, in the account that it is for. */
  async clicked(notification: AddonPushNotification): Promise<void> {
    const { siteId, contextUrl } = notification;
    if (!siteId || !(await CoreSites.instance.getSitesIds()).includes(siteId)) {
      // Sent before the account was deleted here.
      return;
    }
    const handler = [...this.clickHandlers.values()]
      .sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0))
      .find((candidate) => candidate.handles(notification));
    if (handler) {
      await handler.handleClick(notification);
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
