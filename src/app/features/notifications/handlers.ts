import { entryWithBadge } from '@/core/mainmenu/services/entry-with-badge';
import type { CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import type { CoreSettingsHandler } from '@/core/settings/services/settings-delegate';
import { CoreSites } from '@/singletons/companions';

// There from the start of every session. What they do arrives when it is first asked for.

export const notificationsMenu: CoreMainMenuHandler = {
  name: 'AddonNotifications',
  priority: 700,
  isEnabled: () => CoreSites.instance.wsAvailableInCurrentSite('message_popup_get_popup_notifications'),
  getDisplayData: entryWithBadge(
    () => ({
      icon: 'notifications',
      title: 'addon.notifications.notifications',
      page: 'notifications',
      class: 'addon-notifications-handler',
    }),
    async () => (await import('./services/unread')).AddonNotificationsUnread.instance,
  ),
};

/** Among the preferences of the site; where it has none, the device may still have the sound. */
export const notificationsSettings: CoreSettingsHandler = {
  name: 'AddonNotifications',
  priority: 500,
  isEnabled: async () =>
    CoreSites.instance.wsAvailableInCurrentSite('core_message_get_user_notification_preferences') ||
    (await import('@/services/local-notifications')).CoreLocalNotifications.instance.canDisableSound(),
  getDisplayData: () => ({
    icon: 'notifications',
    title: 'addon.notifications.notifications',
    page: 'AddonNotificationsSettingsPage',
    class: 'addon-notifications-settings-handler',
  }),
};
