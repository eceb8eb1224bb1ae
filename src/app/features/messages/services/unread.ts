/*
 * Sums up unread conversations and waiting contact requests into the one number that a menu entry
 * shows. The badge is given count() as its way to ask a site. Read changes and messages from
 * others make it look again, while a new number of requests is shown at once from the last sum. A
 * count also tells the lists through an event, but only when it differs from what they heard last.
 */
import { Injectable, inject } from '@angular/core';
import type { CoreMainMenuHandlerData } from '@/core/mainmenu/services/mainmenu-delegate';
import { AddonPushNotificationsDelegate, AddonUnreadBadge } from '@/features/pushnotifications';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { AddonMessages, AddonMessagesProvider } from './messages';
import { AddonMessagesOlder } from './messages-older';
import type { AddonMessagesCounts, AddonMessagesNewMessageData } from './messages-records';

/** Counts conversations with something new, and those who wait for the user's answer. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesUnreadProvider {
  private readonly badge = new AddonUnreadBadge('messages', inject(AddonPushNotificationsDelegate), (siteId) =>
    this.count(siteId),
  );
  /**
   * Conversations alone, without contact requests. With 4 here, an event that reports 2 requests
   * shows 6 without asking the site again.
   */
  private unread = 0;
  /** What the lists were told last. */
  private told = '';

  constructor() {
    const { CONTACT_REQUESTS_COUNT_EVENT, NEW_MESSAGE_EVENT, READ_CHANGED_EVENT } = AddonMessagesProvider;
    CoreEvents.on<{ count: number; siteId: string }>(CONTACT_REQUESTS_COUNT_EVENT, ({ count, siteId }) => {
      if (CoreSites.instance.isCurrentSite(siteId)) {
        this.badge.show(this.unread + count);
      }
    });
    CoreEvents.on(READ_CHANGED_EVENT, () => {
      // A list may have heard more from the site since then.
      this.told = '';
      void this.badge.look();
    });
    CoreEvents.on<AddonMessagesNewMessageData>(NEW_MESSAGE_EVENT, ({ message }) => {
      // What the user sends leaves nothing unread for them, so their own messages cause no
      // question.
      if (message.useridfrom !== CoreSites.instance.getCurrentSiteUserId()) {
        void this.badge.look();
      }
    });
  }

  /** The entry that shows the number for the current site. */
  follow(entry: CoreMainMenuHandlerData): void {
    // Both belong to the entry followed before and must not leak into the numbers of this one.
    this.unread = 0;
    this.told = '';
    this.badge.follow(entry);
  }

  /** Asks the site now. Tells the lists when something is new. */
  async look(): Promise<void> {
    await this.badge.look();
  }

  private async count(siteId: string): Promise<number> {
    const isOlder = !AddonMessages.instance.isGroupMessagingEnabled();
    // Where group messaging is missing there is one number, put under individual, and requests
    // count as 0. A failure to get the requests is ignored and ends as 0 in the sum. A failure to
    // get the conversations rejects the whole count, and leaves unread and told as they were.
    const [counts, requests] = await Promise.all([
      isOlder
        ? AddonMessagesOlder.instance.getUnreadCount(siteId).then((individual) => ({ ...NONE, individual }))
        : AddonMessages.instance.getUnreadConversationCounts({ siteId }),
      isOlder ? 0 : ignoreErrors(AddonMessages.instance.getContactRequestsCount(siteId)),
    ]);
    this.unread = counts.favourites + counts.group + counts.individual;
    const told = JSON.stringify(counts);
    if (told !== this.told) {
      this.told = told;
      CoreEvents.trigger(AddonMessagesProvider.UNREAD_COUNTS_EVENT, counts, siteId);
    }
    return this.unread + (requests ?? 0);
  }
}

export class AddonMessagesUnread extends makeSingleton(AddonMessagesUnreadProvider) {}

const NONE: AddonMessagesCounts = { favourites: 0, group: 0, individual: 0 };
