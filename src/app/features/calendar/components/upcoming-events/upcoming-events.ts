/*
 * Reads the events from now on, joins them with what waits on the device, and shows those that
 * pass the filter. One read yields events, failure and time format together; the filter is applied
 * afterwards in a computed value, so a change of filter or categories needs no new read. Events
 * that could be had stay in view above a failure, and the empty box appears when there is neither.
 */
import { Component, computed, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { AddonCalendar } from '../../services/calendar';
import { AddonCalendarCategories, AddonCalendarHelper } from '../../services/calendar-helper';
import { AddonCalendarCompleteEvents, AddonCalendarOffline } from '../../services/calendar-offline';
import type { AddonCalendarEvent, AddonCalendarFilter } from '../../services/calendar-records';
import { formatEventTime, isPast } from '../../services/event-time';
import { AddonCalendarEventListComponent } from '../event-list/event-list';

interface Upcoming extends AddonCalendarCompleteEvents {
  timeFormat: string;
}

/** The events that come next. */
@Component({
  selector: 'addon-calendar-upcoming-events',
  imports: [
    AddonCalendarEventListComponent,
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    TranslatePipe,
  ],
  template: `
    <core-loading [hideUntil]="upcoming.isLoaded()">
      @if (filteredEvents().length) {
        <addon-calendar-event-list
          [events]="filteredEvents()"
          [formatTime]="formatTime"
          [headingLevel]="2"
          (eventClicked)="onEventClicked.emit($event.id)"
        />
      }
      @if (failure(); as error) {
        <core-load-failure
          defaultMessage="addon.calendar.errorloadevents"
          [error]="error"
          (tryAgain)="upcoming.tryAgain()"
        />
      } @else if (!filteredEvents().length) {
        <core-empty-box icon="calendar" [inline]="true" [message]="'addon.calendar.noevents' | translate" />
      }
    </core-loading>
  `,
})
export class AddonCalendarUpcomingEventsComponent {
  readonly filter = input.required<AddonCalendarFilter>();
  readonly categories = input.required<AddonCalendarCategories>();
  readonly onEventClicked = output<number>();

  readonly upcoming = new CoreScreenData((options) => this.read(options), 'addon.calendar.errorloadevents');
  protected readonly filteredEvents = computed(() =>
    AddonCalendarHelper.instance.getFilteredEvents(
      this.upcoming.data()?.events ?? [],
      this.filter(),
      this.categories(),
    ),
  );
  /**
   * Data can bring a failure of its own along with events. That one counts as soon as there is
   * data; the failure of the reading itself speaks when there is none.
   */
  protected readonly failure = computed(() => {
    const data = this.upcoming.data();
    return data ? data.failure : this.upcoming.failure();
  });
  /**
   * An arrow function, so that "this" holds when the list calls it. The list does so inside a
   * computed value, which therefore runs again when new data brings another format.
   */
  protected readonly formatTime = (event: AddonCalendarEvent): string =>
    formatEventTime(event, this.upcoming.data()?.timeFormat ?? 'core.strftimetime');

  /**
   * What is over has to go before the repeated ids do: otherwise the date kept for an event could
   * be a past one, and the event would vanish with it.
   */
  private async read(options: CoreReadOptions): Promise<Upcoming> {
    // One moment in seconds, both for the start of the range and for the test of what is over. The
    // range has no end.
    const now = Date.now() / 1000;
    const readUpcoming = (): Promise<AddonCalendarEvent[]> => AddonCalendar.instance.getUpcomingEvents(options);
    const [{ events, failure }, timeFormat] = await Promise.all([
      AddonCalendarOffline.instance.complete(readUpcoming, now, Infinity, options),
      AddonCalendar.instance.getTimeFormat(options),
    ]);
    // A stored answer may be of yesterday.
    const coming = events.filter((event) => !isPast(event, now));
    // Of one that only the device has, and that comes again each week, the next date is enough.
    const next = coming.filter(({ id }, place) => coming.findIndex((event) => event.id === id) === place);
    // Of the ids 5, 8, 8, 7 the second 8 stands at place 2 while findIndex gives 1, so it is
    // dropped. The first one stays, which is the next date as long as the list runs in order of
    // time.
    return { events: next, failure, timeFormat };
  }
}
