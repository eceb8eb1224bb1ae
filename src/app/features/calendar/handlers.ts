import type { CoreContentLinksHandler } from '@/core/content-links/services/delegate';
import type { CoreMainMenuHandler } from '@/core/mainmenu/services/mainmenu-delegate';
import type { CoreSettingsHandler } from '@/core/settings/services/settings-delegate';
import type { CoreCronJobHandler } from '@/services/cron';
import type { CoreLocalNotificationsProvider } from '@/services/local-notifications';
import { outboxJob } from '@/services/sync/job';
import { CoreSites } from '@/singletons/companions';

// There from the start of every session. What they do arrives when it is first asked for.

const NAME = 'AddonCalendar';

/** One answer for all that leads to the calendar: a site may have switched it off in the app. */
const hasCalendar = async (siteId?: string): Promise<boolean> => {
  const site = await CoreSites.instance.getSite(siteId);
  return (
    site.wsAvailable('core_calendar_get_calendar_events') && !site.isFeatureDisabled(`CoreMainMenuDelegate_${NAME}`)
  );
};

/** Older sites can't be asked for a month. */
const hasMonths = (): boolean => CoreSites.instance.wsAvailableInCurrentSite('core_calendar_get_calendar_monthly_view');

const listening = new WeakSet<CoreLocalNotificationsProvider>();

/** The notifications of the device. A tap on one of ours may have opened the app, so whoever needs them listens. */
export async function notifications(): Promise<CoreLocalNotificationsProvider> {
  const { instance } = (await import('@/services/local-notifications')).CoreLocalNotifications;
  if (!listening.has(instance)) {
    listening.add(instance);
    instance.registerClick(NAME, async ({ eventId, siteId }) => {
      const { CoreLoginHelper } = await import('@/core/login/services/helper');
      await CoreLoginHelper.instance.redirect('AddonCalendarEventPage', { id: eventId }, siteId);
    });
  }
  return instance;
}

export const calendarEntry: CoreMainMenuHandler = {
  name: NAME,
  priority: 900,
  isEnabled: () => hasCalendar(),
  getDisplayData: () => ({
    icon: 'calendar',
    title: 'addon.calendar.calendar',
    page: hasMonths() ? 'calendar' : 'calendar-list',
    class: 'addon-calendar-handler',
  }),
};

/** How long before an event its usual reminder comes. */
export const calendarSettings: CoreSettingsHandler = {
  name: NAME,
  priority: 400,
  isEnabled: async () => (await hasCalendar()) && (await notifications()).isAvailable(),
  getDisplayData: () => ({
    title: 'addon.calendar.calendarsettings',
    page: 'AddonCalendarSettingsPage',
    icon: 'calendar',
    class: 'addon-calendar-settings-handler',
  }),
};

/** Addresses of the site's calendar: a month, a day, what comes next, or one event. */
export const calendarLinks: CoreContentLinksHandler = {
  name: NAME,
  handles: (url) => /\/calendar\/(view|event)\.php/.test(url),
  isEnabled: (siteId) => hasCalendar(siteId),
  getActions: (_siteIds, url, params) => [
    {
      action: async (siteId, pages) => {
        const { openCalendarLink } = await import('./services/calendar-links');
        await openCalendarLink(url, params, pages, siteId);
      },
    },
  ],
};

/** Sends what was changed without a network. */
export const calendarSync = outboxJob(
  NAME,
  async () => (await import('./services/calendar-sync')).AddonCalendarSync.instance,
);

/** A teacher may have moved a deadline since the user last looked: the reminders follow. */
export const reminderJob: CoreCronJobHandler = {
  name: 'AddonCalendarReminders',
  isSync: () => false,
  execute: async (siteId) => {
    if ((await notifications()).isAvailable()) {
      const { updateReminders } = await import('./services/reminder-job');
      const siteIds = siteId ? [siteId] : await CoreSites.instance.getLoggedInSitesIds();
      const areWanted = await Promise.all(siteIds.map((id) => hasCalendar(id)));
      await updateReminders(siteIds.filter((_, place) => areWanted[place]));
    }
  },
};
