import { Injectable, inject } from '@angular/core';
import type { CoreMainMenuHandlerData } from '@/core/mainmenu/services/mainmenu-delegate';
import { AddonPushNotifications, AddonPushNotificationsDelegate } from '@/features/pushnotifications';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { whileVisible } from '@/singletons/while-visible';
import { AddonMessages, AddonMessagesProvider } from './messages';
import { AddonMessagesOlder } from './messages-older';
import type { AddonMessagesCounts } from './messages-records';

/** Milliseconds between two looks, while no list of conversations is open. */
const INTERVAL = 60_000;

/** Keeps the number beside the entry of the main menu true. */
@Injectable({ providedIn: 'root' })
export class AddonMessagesUnreadProvider {
  private readonly push = inject(AddonPushNotificationsDelegate);
  private entry?: CoreMainMenuHandlerData;
  private siteId = '';
  private unread = 0;
  private requests = 0;
  private counts = '';
  private stop?: () => void;
  /** A look that is asked for while one is under way comes after it. */
  private running?: Promise<void>;

  constructor() {
    CoreEvents.on(CoreEvents.LOGOUT, () => this.end());
    const { CONTACT_REQUESTS_COUNT_EVENT, NEW_MESSAGE_EVENT, READ_CHANGED_EVENT } = AddonMessagesProvider;
    CoreEvents.on<{ count: number; siteId: string }>(CONTACT_REQUESTS_COUNT_EVENT, ({ count, siteId }) => {
      if (siteId === this.siteId) {
        this.requests = count;
        this.show();
      }
    });
    CoreEvents.onMultiple<{ siteId: string }>([NEW_MESSAGE_EVENT, READ_CHANGED_EVENT], ({ siteId }) => {
      if (siteId === this.siteId) {
        void this.look();
      }
    });
    this.push.notifications.subscribe(({ siteId }) => {
      if (siteId === this.siteId) {
        void this.look();
      }
    });
  }

  /** The entry that shows the number for the current site. */
  follow(entry: CoreMainMenuHandlerData): void {
    this.end();
    this.entry = entry;
    this.siteId = CoreSites.instance.getCurrentSiteId();
    this.stop = whileVisible(INTERVAL, () => this.look());
    void this.look();
  }

  /** Asks the site now. Tells the lists when something is new. */
  async look(): Promise<void> {
    await this.running;
    this.running = ignoreErrors(this.ask(this.siteId));
    await this.running;
  }

  private async ask(siteId: string): Promise<void> {
    if (!siteId) {
      return;
    }
    if (!AddonMessages.instance.isGroupMessagingEnabled()) {
      const individual = await AddonMessagesOlder.instance.getUnreadCount(siteId);
      if (siteId === this.siteId) {
        this.take({ favourites: 0, group: 0, individual }, siteId);
      }
      return;
    }
    const [unread] = await Promise.all([
      AddonMessages.instance.getUnreadConversationCounts({ siteId }),
      ignoreErrors(AddonMessages.instance.getContactRequestsCount(siteId)),
    ]);
    if (siteId === this.siteId) {
      this.take(unread, siteId);
    }
  }

  private take(unread: AddonMessagesCounts, siteId: string): void {
    this.unread = unread.favourites + unread.group + unread.individual;
    this.show();
    const counts = JSON.stringify(unread);
    if (counts !== this.counts) {
      this.counts = counts;
      CoreEvents.trigger(AddonMessagesProvider.UNREAD_COUNTS_EVENT, unread, siteId);
    }
  }

  private show(): void {
    const count = this.unread + this.requests;
    if (this.entry) {
      this.entry.badge = count || '';
      this.entry.loading = false;
    }
    void AddonPushNotifications.instance.updateAddonCounter('messages', count, this.siteId);
  }

  private end(): void {
    this.stop?.();
    this.stop = undefined;
    this.entry = undefined;
    this.siteId = '';
    this.unread = this.requests = 0;
    this.counts = '';
  }
}

export class AddonMessagesUnread extends makeSingleton(AddonMessagesUnreadProvider) {}
