import { Injectable } from '@angular/core';
import type { CoreSiteRequestPreSets } from '@/classes/site';
import {
  CoreNotificationComponent,
  CoreNotificationPreference,
  CoreNotificationProcessor,
  CoreNotificationState,
  processorsInUse,
} from '@/core/settings/services/notification-processors';
import { CoreUser } from '@/features/user';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import type { CoreListPage } from '@/services/sites/screen-list';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { makeSingleton } from '@/singletons/singleton';
import { formatText } from './notification-text';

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
  /** There are more unread ones than before: lists read again. */
  static readonly UNREAD_CHANGED_EVENT = 'addon_notifications_unread_changed';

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

  async getUnreadNotificationsCount(siteId?: string): Promise<number> {
    const site = await CoreSites.instance.getSite(siteId);
    return site.read<number>(
      'message_popup_get_unread_popup_notification_count',
      { useridto: site.getUserId() },
      { ...fresh('unread', {}), typeExpected: 'number' },
    );
  }

  async markNotificationRead(id: number, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const data = { notificationid: id, timeread: Math.floor(Date.now() / 1000) };
    await site.write('core_message_mark_notification_read', data, { responseExpected: false, changesNothing: true });
    CoreEvents.trigger(AddonNotificationsProvider.READ_CHANGED_EVENT, {}, site.getId());
  }

  async markAllNotificationsAsRead(siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    await site.write(
      'core_message_mark_all_notifications_as_read',
      { useridto: site.getUserId() },
      { typeExpected: 'boolean', changesNothing: true },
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

  async invalidateNotificationPreferences(siteId?: string): Promise<void> {
    await (await CoreSites.instance.getSite(siteId)).invalidateWsCacheForKey(`${ROOT}preferences`);
  }

  async enableAll(enable: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const data = { userid: site.getUserId(), emailstop: enable ? 0 : 1 };
    await site.write('core_user_update_user_preferences', data, { responseExpected: false });
  }

  /** Through which processors a kind of notification reaches the user in a state. */
  async saveProcessors(
    notification: CoreNotificationPreference,
    state: CoreNotificationState,
    siteId?: string,
  ): Promise<void> {
    await CoreUser.instance.setUserPreferences(processorsInUse(notification, [state]), siteId);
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
    ...formatText({ ...read, mobiletext: text, fullmessagehtml }),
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
