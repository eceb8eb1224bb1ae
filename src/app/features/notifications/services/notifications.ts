import { Injectable } from '@angular/core';
import type { CoreSiteRequestPreSets } from '@/classes/site';
import type {
  CoreNotificationComponent,
  CoreNotificationProcessor,
} from '@/core/settings/services/notification-processors';
import { CoreUser } from '@/features/user';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import type { CoreListPage } from '@/services/sites/screen-list';
import { makeSure } from '@/services/sync/lost-answer';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { AddonNotificationsHelper } from './notification-text';

/** What the site tells a person. */
export interface AddonNotificationsNotification {
  id: number;
  /** 0 or less: nobody. */
  useridfrom: number;
  userfromfullname?: string;
  profileimageurlfrom?: string;
  iconurl?: string;
  /** Plain text. */
  subject: string;
  /** In seconds. */
  timecreated: number;
  /** In seconds; empty while it is unread. */
  timeread?: number | null;
  component?: string;
  eventtype?: string;
  /** HTML: what is shown. */
  mobiletext: string;
  /** It is the whole message, not only its words. */
  displayfullhtml: boolean;
  contexturl?: string | null;
  courseid?: number;
  customdata?: Readonly<Record<string, unknown>>;
}

interface WSNotification extends Omit<AddonNotificationsNotification, 'mobiletext' | 'customdata' | 'displayfullhtml'> {
  mobiletext?: string;
  fullmessage: string;
  smallmessage: string;
  fullmessagehtml: string;
  /** JSON */
  customdata?: string;
}

export interface AddonNotificationsProcessor extends CoreNotificationProcessor {
  /** It has settings of its own. */
  hassettings?: boolean;
}

/** Which notifications reach the user, and in which ways. */
export interface AddonNotificationsPreferences {
  processors: AddonNotificationsProcessor[];
  components: CoreNotificationComponent[];
  /** The user wants no notifications at all. */
  disableall: boolean;
}

const ROOT = 'AddonNotifications:';

/** Notifications of a site to its user. Operations without a site work on the current one. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsProvider {
  static readonly LIST_LIMIT = 20;
  /** The user has read something: the numbers elsewhere fall. */
  static readonly READ_CHANGED_EVENT = 'addon_notifications_read_changed';
  /** The site was asked for their number: there may be others than before. */
  static readonly COUNTED_EVENT = 'addon_notifications_counted';

  /** Those that were read here, until their site knows it. */
  private readonly read = new Map<string, { id: number; siteId: string }>();

  /** From a place in the list on, the newest first. */
  async getNotifications(
    offset = 0,
    options: CoreReadOptions = {},
  ): Promise<CoreListPage<AddonNotificationsNotification> & { unreadCount: number }> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const limit = AddonNotificationsProvider.LIST_LIMIT;
    const { notifications, unreadcount } = await site.read<{ notifications: WSNotification[]; unreadcount: number }>(
      'message_popup_get_popup_notifications',
      { useridto: site.getUserId(), newestfirst: 1, limit: limit + 1, offset },
      fresh(`list:${offset}`, options),
    );
    const shown = notifications.slice(0, limit);
    const withoutName = shown.filter(({ useridfrom, userfromfullname }) => useridfrom > 0 && !userfromfullname);
    const people = await CoreUser.instance.findUsers(
      withoutName.map(({ useridfrom }) => useridfrom),
      undefined,
      options,
    );
    return {
      items: shown.map((notification) => {
        const person = people.get(notification.useridfrom);
        return {
          ...readNotification(notification),
          userfromfullname: notification.userfromfullname ?? person?.fullname,
          profileimageurlfrom: notification.profileimageurlfrom ?? person?.profileimageurl,
        };
      }),
      canLoadMore: notifications.length > limit,
      unreadCount: unreadcount,
    };
  }

  async getUnreadNotificationsCount(siteId?: string, options: CoreReadOptions = {}): Promise<number> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.read<number>(
      'message_popup_get_unread_popup_notification_count',
      { useridto: site.getUserId() },
      { ...fresh('unread', options), typeExpected: 'number' },
    );
  }

  /** What the site can't hear of now, it hears of with `sendRead`. */
  async markNotificationRead(id: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    this.read.set(`${site.getId()} ${id}`, { id, siteId: site.getId() });
    await this.sendRead(site.getId());
    CoreEvents.trigger(AddonNotificationsProvider.READ_CHANGED_EVENT, {}, site.getId());
  }

  /** Tells the site of notifications that were read here while it couldn't be reached. */
  async sendRead(siteId: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    for (const [key, { id }] of [...this.read].filter(([, one]) => one.siteId === siteId)) {
      const data = { notificationid: id, timeread: Math.floor(Date.now() / 1000) };
      const marking = site.write('core_message_mark_notification_read', data, {
        responseExpected: false,
        changesNothing: true,
      });
      // One that is gone needs no mark.
      await marking.catch((error: unknown) => {
        if (!isWebServiceError(error)) {
          throw error;
        }
      });
      this.read.delete(key);
    }
  }

  async markAllNotificationsAsRead(siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const options = { typeExpected: 'boolean', changesNothing: true } as const;
    await makeSure(
      site.write('core_message_mark_all_notifications_as_read', { useridto: site.getUserId() }, options),
      async () =>
        !(await this.getUnreadNotificationsCount(site.getId(), { readingStrategy: ReadingStrategy.OnlyNetwork })),
    );
    CoreEvents.trigger(AddonNotificationsProvider.READ_CHANGED_EVENT, {}, site.getId());
  }

  // Preferences

  /** Whether the current site lets the app read and change them. */
  isNotificationPreferencesEnabled(): boolean {
    return CoreSites.instance.wsAvailableInCurrentSite('core_message_get_user_notification_preferences');
  }

  async getNotificationPreferences(options: CoreReadOptions = {}): Promise<AddonNotificationsPreferences> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const { preferences } = await site.read<{ preferences: AddonNotificationsPreferences }>(
      'core_message_get_user_notification_preferences',
      { userid: site.getUserId() },
      { cacheKey: `${ROOT}preferences`, ...getReadingStrategyPreSets(options.readingStrategy) },
    );
    return preferences;
  }

  async enableAll(enable: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const data = { userid: site.getUserId(), emailstop: enable ? 0 : 1 };
    await site.write('core_user_update_user_preferences', data, { responseExpected: false });
  }
}

export class AddonNotifications extends makeSingleton(AddonNotificationsProvider) {}

function readNotification(notification: WSNotification): AddonNotificationsNotification {
  const { fullmessage, smallmessage, fullmessagehtml, mobiletext, customdata, ...read } = notification;
  const data = CoreTextUtils.instance.parseJSON<unknown>(customdata ?? '', undefined);
  const more = typeof data === 'object' && data !== null ? (data as Record<string, unknown>) : undefined;
  const text = mobiletext ?? (read.component === 'mod_forum' ? smallmessage : fullmessage);
  return {
    ...read,
    ...AddonNotificationsHelper.instance.formatText({ ...read, mobiletext: text, fullmessagehtml }),
    courseid: read.courseid ?? (Number(more?.['courseid']) || undefined),
    customdata: more,
  };
}

/** They come at any time: an old answer only counts when the site can't be asked. */
function fresh(
  key: string,
  { readingStrategy = ReadingStrategy.PreferNetwork }: CoreReadOptions,
): CoreSiteRequestPreSets {
  return { cacheKey: ROOT + key, ...getReadingStrategyPreSets(readingStrategy) };
}
