import type { CoreMainMenuCounter } from '@/core/mainmenu/services/entry-with-badge';
import type { CoreMainMenuHandlerData } from '@/core/mainmenu/services/mainmenu-delegate';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { whileVisible } from '@/singletons/while-visible';
import type { AddonPushNotificationsDelegate } from './push-delegate';
import { AddonPushNotifications } from './push-notifications';

/** Milliseconds between two looks. */
const INTERVAL = 60_000;

/** Keeps a number true: beside an entry of the main menu, beside the account, and on the icon of the app. */
export class AddonUnreadBadge implements CoreMainMenuCounter {
  private entry?: CoreMainMenuHandlerData;
  private siteId = '';
  private stop?: () => void;
  private running?: Promise<void>;

  /**
   * @param addon What is counted, such as "messages".
   * @param count Asks the site how many there are.
   */
  constructor(
    private readonly addon: string,
    push: AddonPushNotificationsDelegate,
    private readonly count: (siteId: string) => Promise<number>,
  ) {
    CoreEvents.on(CoreEvents.LOGOUT, () => this.end());
    push.notifications.subscribe(() => void this.look());
  }

  /** The entry that shows the number for the current site. */
  follow(entry: CoreMainMenuHandlerData): void {
    if (entry === this.entry) {
      return;
    }
    this.end();
    this.entry = entry;
    this.siteId = CoreSites.instance.getCurrentSiteId();
    this.stop = whileVisible(INTERVAL, () => this.look());
    void this.look();
  }

  /** Asks now. Who asks while an answer is on its way gets the next one: the first may be outdated. */
  async look(): Promise<void> {
    await this.running;
    this.running = ignoreErrors(this.ask(this.siteId));
    await this.running;
  }

  show(count: number): void {
    if (this.entry) {
      this.entry.badge = count || '';
      this.entry.loading = false;
      void AddonPushNotifications.instance.updateAddonCounter(this.addon, count, this.siteId);
    }
  }

  private async ask(siteId: string): Promise<void> {
    if (siteId) {
      const count = await this.count(siteId);
      if (siteId === this.siteId) {
        this.show(count);
      }
    }
  }

  private end(): void {
    this.stop?.();
    this.stop = undefined;
    this.entry = undefined;
    this.siteId = '';
  }
}
