/*
 * Ties the unread count to its badge and keeps it current. The badge gets a function that counts
 * for one site and calls it when it needs a number; a menu entry is handed on to the badge to
 * follow. Each change of what was read makes the badge look again.
 */
import { Injectable, inject } from '@angular/core';
import type { CoreMainMenuHandlerData } from '@/core/mainmenu/services/mainmenu-delegate';
import { AddonPushNotificationsDelegate, AddonUnreadBadge } from '@/features/pushnotifications';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { AddonNotifications, AddonNotificationsProvider } from './notifications';

/** Counts the notifications that the user has not read. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsUnreadProvider {
  private readonly badge = new AddonUnreadBadge('notifications', inject(AddonPushNotificationsDelegate), (siteId) =>
    this.count(siteId),
  );

  constructor() {
    // Marking one notification or all of them as read triggers this event, so the number falls
    // without waiting for another reason to count.
    CoreEvents.on(AddonNotificationsProvider.READ_CHANGED_EVENT, () => void this.badge.look());
  }

  follow(entry: CoreMainMenuHandlerData): void {
    this.badge.follow(entry);
  }

  /** The number alone doesn't tell: while one came, another may have been read elsewhere. */
  private async count(siteId: string): Promise<number> {
    // This goes first: the site would still count what was read here but not yet sent. A failure
    // is ignored, so the count is asked for anyway.
    await ignoreErrors(AddonNotifications.instance.sendRead(siteId));
    const count = await AddonNotifications.instance.getUnreadNotificationsCount(siteId);
    // Triggered only after the site has answered; if the count fails, the error passes on and
    // nobody is told.
    CoreEvents.trigger(AddonNotificationsProvider.COUNTED_EVENT, {}, siteId);
    return count;
  }
}

export class AddonNotificationsUnread extends makeSingleton(AddonNotificationsUnreadProvider) {}
