import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { allPromises, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { AddonCalendar } from './calendar';
import { AddonCalendarReminders } from './calendar-reminders';
import { dateOf } from './event-time';

/** Reads what comes for each account; reminders follow every reading. */
export async function updateReminders(siteIds: readonly string[]): Promise<void> {
  await allPromises(
    siteIds.map(async (siteId) => {
      // A browser would ask out of the blue whether it may remind.
      if (!CoreApp.instance.isMobile() && !(await AddonCalendarReminders.instance.isUsed(siteId))) {
        return;
      }
      const options = { siteId, readingStrategy: ReadingStrategy.PreferNetwork };
      const coming = AddonCalendar.instance.hasMonths(await CoreSites.instance.getSite(siteId))
        ? AddonCalendar.instance.getMonth(dateOf(Date.now() / 1000), options)
        : Promise.all([0, 1].map((place) => AddonCalendar.instance.getWindow(place, options)));
      await ignoreErrors<unknown>(coming);
      // Those that are next now, after others have been shown.
      await AddonCalendarReminders.instance.plan(siteId);
    }),
  );
}
