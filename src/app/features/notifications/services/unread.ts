import { Injectable, inject } from '@angular/core';
import type { CoreMainMenuHandlerData } from '@/core/mainmenu/services/mainmenu-delegate';
import { AddonPushNotificationsDelegate, AddonUnreadBadge } from '@/features/pushnotifications';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { AddonNotifications, AddonNotificationsProvider } from './notifications';

/** Counts the notifications that the user has not read. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsUnreadProvider {
  private readonly badge = new AddonUnreadBadge('notifications', inject(AddonPushNotificationsDelegate), (siteId) =>
    this.count(siteId),
  );
  private last = 0;

  constructor() {
    CoreEvents.on(AddonNotificationsProvider.READ_CHANGED_EVENT, () => void this.badge.look());
  }

  follow(entry: CoreMainMenuHandlerData): void {
    this.last = 0;
    this.badge.follow(entry);
  }

  private async count(siteId: string): Promise<number> {
    const count = await AddonNotifications.instance.getUnreadNotificationsCount(siteId);
    if (count > this.last) {
      CoreEvents.trigger(AddonNotificationsProvider.UNREAD_CHANGED_EVENT, {}, siteId);
    }
    this.last = count;
    return count;
  }
}

export class AddonNotificationsUnread extends makeSingleton(AddonNotificationsUnreadProvider) {}
