/*
 * Registers the calendar with the app when Angular creates the module. Its pages become lazily
 * loaded children of the main menu's routes, and its handlers go to the delegates for the menu,
 * the settings, links and repeated jobs. One table of paths feeds both the router and the
 * navigator, so a page opened by its name and one opened by its address can't drift apart. The
 * notifications handler waits until the first screen is shown.
 */
import { NgModule, inject } from '@angular/core';
import { splitViewRoute } from '@/components/split-view/routes';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { CoreMainMenuRoutingModule } from '@/core/mainmenu/mainmenu-routing.module';
import { CoreMainMenuDelegate } from '@/core/mainmenu/services/mainmenu-delegate';
import { CoreSettingsDelegate } from '@/core/settings/services/settings-delegate';
import { CoreCronDelegate } from '@/services/cron';
import { CoreInitDelegate } from '@/services/init';
import { CoreNavigatorProvider } from '@/services/navigator';
import { registerSiteSchema } from '@/services/sites/schemas';
import { calendarEntry, calendarLinks, calendarSettings, calendarSync, notifications, reminderJob } from './handlers';
import { REMINDERS_SCHEMA } from './services/reminders-table';

/**
 * The keys are the names that callers push, as the actions component does with
 * AddonCalendarSettingsPage, so a renamed key must change there too. The matcher below repeats
 * 'calendar-event' as text and has to follow that path.
 */
const PAGES = {
  AddonCalendarIndexPage: 'calendar',
  AddonCalendarListPage: 'calendar-list',
  AddonCalendarDayPage: 'calendar-day',
  AddonCalendarEventPage: 'calendar-event/:id',
  AddonCalendarEditEventPage: 'calendar-edit',
  AddonCalendarSettingsPage: 'calendar-settings',
};

/** What is due, and when to begin. */
@NgModule({
  imports: [
    CoreMainMenuRoutingModule.forChild([
      {
        path: PAGES.AddonCalendarIndexPage,
        loadComponent: () => import('./pages/index/index').then((m) => m.AddonCalendarIndexPage),
      },
      splitViewRoute({
        path: PAGES.AddonCalendarListPage,
        loadComponent: () => import('./pages/list/list').then((m) => m.AddonCalendarListPage),
      }),
      {
        path: PAGES.AddonCalendarDayPage,
        loadComponent: () => import('./pages/day/day').then((m) => m.AddonCalendarDayPage),
      },
      {
        // One that only the device has is still being written, whoever leads to it.
        matcher: ([page, id]) =>
          page?.path === 'calendar-event' && id?.path.startsWith('-')
            ? { consumed: [page, id], posParams: { id } }
            : null,
        // For id -5 this gives calendar-edit;eventId=-5. The entry must stand before the route
        // with :id, which would match -5 as well, since the router takes the first match.
        redirectTo: ({ params }) => `${PAGES.AddonCalendarEditEventPage};eventId=${params['id']}`,
      },
      {
        path: PAGES.AddonCalendarEventPage,
        loadComponent: () => import('./pages/event/event').then((m) => m.AddonCalendarEventPage),
      },
      {
        path: PAGES.AddonCalendarEditEventPage,
        loadComponent: () => import('./pages/edit-event/edit-event').then((m) => m.AddonCalendarEditEventPage),
      },
      {
        path: PAGES.AddonCalendarSettingsPage,
        loadComponent: () => import('./pages/settings/settings').then((m) => m.AddonCalendarSettingsPage),
      },
    ]),
  ],
})
export class AddonCalendarModule {
  constructor() {
    registerSiteSchema(REMINDERS_SCHEMA);
    inject(CoreNavigatorProvider).registerPages(PAGES);
    inject(CoreMainMenuDelegate).registerHandler(calendarEntry);
    inject(CoreSettingsDelegate).registerHandler(calendarSettings);
    inject(CoreContentLinksDelegate).registerHandler(calendarLinks);
    inject(CoreCronDelegate).register(calendarSync);
    inject(CoreCronDelegate).register(reminderJob);
    // Not awaited, so the constructor ends at once.
    void inject(CoreInitDelegate).firstScreenShown.then(notifications);
  }
}
