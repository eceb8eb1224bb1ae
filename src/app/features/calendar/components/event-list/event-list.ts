/*
 * Turns the events it is given into rows and groups these for the template. The parent passes the
 * events together with the function that writes their times; one computed value joins both with a
 * mark for what is over, and puts the rows under their days. Nothing is fetched or changed here:
 * an output hands the clicked event to the parent, which decides what follows.
 */
import { Component, computed, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import type { AddonCalendarEvent } from '../../services/calendar-records';
import { dateOf, isPast, startOfDay } from '../../services/event-time';

/** Events in rows, each with its time and with what waits to be sent. */
@Component({
  selector: 'addon-calendar-event-list',
  imports: [
    CoreFaIconDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreModuleIconComponent,
    CoreNotSentComponent,
    CorePlainNamePipe,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
  ],
  templateUrl: './event-list.html',
  styleUrls: ['../types.css', './event-list.css'],
})
export class AddonCalendarEventListComponent {
  readonly events = input.required<readonly AddonCalendarEvent[]>();
  /** Writes when an event takes place. */
  readonly formatTime = input.required<(event: AddonCalendarEvent) => string>();
  /** A heading stands over the events of each day. */
  readonly showDates = input(false);
  readonly selectedId = input<number>();
  readonly eventClicked = output<AddonCalendarEvent>();

  /** Of the names, in the headings of the page. */
  readonly headingLevel = input(3);

  protected readonly days = computed(() => {
    // In seconds, as the times of events are, and taken once so that the rows are judged by the
    // same moment.
    const now = Date.now() / 1000;
    const rows = this.events().map((event) => ({
      event,
      time: this.formatTime()(event),
      isPast: isPast(event, now),
    }));
    // Groups keep the order in which their first event comes, so the order of the input decides
    // that of the days. Without dates the key is 0 for every row: three events give one group with
    // start 0. No events give no group.
    const days = Map.groupBy(rows, ({ event }) => (this.showDates() ? startOfDay(dateOf(event.timestart)) : 0));
    return Array.from(days, ([start, ofDay]) => ({ start, rows: ofDay }));
  });
}
