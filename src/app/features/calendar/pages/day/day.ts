/*
 * Shows one day of the calendar and moves from day to day without leaving the page. The date
 * signal leads: it starts from the page's parameters, and moving sets it, clears the old data and
 * reads again. Two helpers share the work: CoreScreenData holds the answer for the day, while
 * AddonCalendarScreen holds the filter, the rights and what waits, and calls for a new read when
 * something in the calendar changes. The list is computed from both, so a new filter takes effect
 * on events already read.
 */
import { Component, OnInit, computed, input, linkedSignal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFabDirective } from '@/directives/fab';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreNavigator, CoreTimeUtils } from '@/singletons/companions';
import { numberParam, switchParam } from '@/singletons/params';
import { AddonCalendarActionsComponent } from '../../components/actions/actions';
import { AddonCalendarEventListComponent } from '../../components/event-list/event-list';
import { AddonCalendarPeriodComponent } from '../../components/period/period';
import { AddonCalendarScreen } from '../../components/screen';
import { AddonCalendar } from '../../services/calendar';
import { AddonCalendarHelper } from '../../services/calendar-helper';
import { AddonCalendarCompleteEvents, AddonCalendarOffline } from '../../services/calendar-offline';
import type { AddonCalendarEvent } from '../../services/calendar-records';
import { CalendarDate, addDays, dateOf, formatEventTime, isSameDay, startOfDay } from '../../services/event-time';

/**
 * What one read of a day yields. Its hasOffline speaks of this day alone, while the field of the
 * same name in AddonCalendarScreen speaks of the whole calendar.
 */
interface Day extends AddonCalendarCompleteEvents {
  timeFormat: string;
  hasOffline: boolean;
}

/**
 * Turns a missing switch into true, so a link that says nothing of the types shows them all.
 */
const isShown = (value: unknown): boolean => switchParam(value) ?? true;

/** The events of a day, with the ways to the days around it. */
@Component({
  selector: 'page-addon-calendar-day',
  imports: [
    AddonCalendarActionsComponent,
    AddonCalendarEventListComponent,
    AddonCalendarPeriodComponent,
    CoreContextMenuItemComponent,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNoticeComponent,
    CorePageHeaderComponent,
    IonContent,
    IonFab,
    IonFabButton,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './day.html',
})
export class AddonCalendarDayPage implements OnInit {
  // The day, today where it is missing.
  readonly year = input(undefined, { transform: numberParam });
  readonly month = input(undefined, { transform: numberParam });
  readonly day = input(undefined, { transform: numberParam });

  // The filter of the page from which it was opened.
  readonly filtered = input(undefined, { transform: switchParam });
  readonly courseId = input(undefined, { transform: numberParam });
  readonly categoryId = input(undefined, { transform: numberParam });
  readonly course = input(true, { transform: isShown });
  readonly group = input(true, { transform: isShown });
  readonly site = input(true, { transform: isShown });
  readonly user = input(true, { transform: isShown });
  readonly category = input(true, { transform: isShown });

  /**
   * Follows the parameters but can also be set, which goTo relies on. Parameters that change later
   * replace the day to which the user has moved.
   */
  protected readonly date = linkedSignal<CalendarDate>(() => {
    const today = dateOf(Date.now() / 1000);
    // Each part falls back on its own: with nothing but day 5 given, it is the 5th of the current
    // month.
    const [year, month, day] = [this.year() ?? today.year, this.month() ?? today.month, this.day() ?? today.day];
    // A link may name the 31st of a month that has only 30 days.
    return addDays({ year, month, day }, 0);
  });
  protected readonly isCurrentDay = computed(() => isSameDay(this.date(), dateOf(Date.now() / 1000)));
  /**
   * startOfDay counts in seconds and userDate takes milliseconds.
   */
  protected readonly periodName = computed(() =>
    CoreTimeUtils.instance.userDate(startOfDay(this.date()) * 1000, 'core.strftimedaydate'),
  );
  protected readonly shown = new CoreScreenData((options) => this.read(options), 'addon.calendar.errorloadevents');
  /**
   * Made as a field because its constructor calls inject. The reload is wrapped in a function and
   * runs later, when the screen asks for it.
   */
  protected readonly screen = new AddonCalendarScreen(() => this.shown.reload());
  protected readonly filteredEvents = computed(() =>
    AddonCalendarHelper.instance.getFilteredEvents(
      this.shown.data()?.events ?? [],
      this.screen.filter(),
      this.screen.categories(),
    ),
  );
  /**
   * Once there is data, the failure that came with it counts, even if that is none; before that,
   * the failure of the reading itself.
   */
  protected readonly failure = computed(() => {
    const data = this.shown.data();
    return data ? data.failure : this.shown.failure();
  });
  /**
   * Gives the shown day along with the event, which the list of upcoming events does not. It reads
   * signals, so the times are written anew when the day or the format changes.
   */
  protected readonly formatTime = (event: AddonCalendarEvent): string =>
    formatEventTime(event, this.shown.data()?.timeFormat ?? 'core.strftimetime', this.date());

  ngOnInit(): void {
    // Has to come before load, which takes the course from the filter to ask for the rights and to
    // find a missing category. Set directly, as setFilter would ask for the rights a second time
    // when a course is given.
    this.screen.filter.set({
      filtered: !!this.filtered(),
      courseId: this.courseId() ?? null,
      categoryId: this.categoryId() ?? null,
      course: this.course(),
      group: this.group(),
      site: this.site(),
      user: this.user(),
      category: this.category(),
    });
    void this.screen.load();
    // Sending needs the network and swallows its failures, so being offline doesn't keep the day
    // from opening.
    void this.shown.open(() => this.screen.send());
  }

  protected async refresh({ target }: RefresherCustomEvent): Promise<void> {
    // The refresher is told to close after both reads have settled, whether they worked or not.
    await this.screen.refresh(() => void target.complete());
  }

  protected loadPrevious(): void {
    this.goTo(addDays(this.date(), -1));
  }

  protected loadNext(): void {
    this.goTo(addDays(this.date(), 1));
  }

  protected goToCurrentDay(): void {
    this.goTo(dateOf(Date.now() / 1000));
  }

  protected gotoEvent({ id }: AddonCalendarEvent): void {
    void CoreNavigator.instance.push('AddonCalendarEventPage', { id });
  }

  /** A new event begins on this day, at the present time of day. */
  protected openEdit(): void {
    const now = new Date();
    const { year, month, day } = this.date();
    // Date counts months from 0, so 5 March at 14:30 is built from month 2, day 5, 14 and 30.
    const moment = new Date(year, month - 1, day, now.getHours(), now.getMinutes(), now.getSeconds());
    const { courseId } = this.screen.filter();
    // The timestamp is in milliseconds, unlike the times of events.
    void CoreNavigator.instance.push('AddonCalendarEditEventPage', { timestamp: moment.getTime(), courseId });
  }

  /**
   * The date must be set first, because read takes it from the signal as it starts. Unlike the
   * first opening, this one sends nothing beforehand.
   */
  private goTo(date: CalendarDate): void {
    this.date.set(date);
    this.shown.clear();
    void this.shown.open();
  }

  private async read(options: CoreReadOptions): Promise<Day> {
    // Kept for the whole read, so that the request and the range belong to the same day even if
    // the user moves on meanwhile.
    const date = this.date();
    // How many events the site gave, noted by readDay on the way and compared after the wait. If
    // the site gives 4 and 3 remain after joining, one has left this day. Should another have been
    // added on the device, the count is 4 again, and its offline mark tells instead. After a
    // failed request it stays 0, and the marks alone decide.
    let online = 0;
    const readDay = async (): Promise<AddonCalendarEvent[]> => {
      const found = await AddonCalendar.instance.getDayEvents(date, options);
      online = found.length;
      return found;
    };
    // The end is the start of the next day rather than 86400 seconds later, since a day on which
    // the clocks change has 23 or 25 hours.
    const [{ events, failure }, timeFormat] = await Promise.all([
      AddonCalendarOffline.instance.complete(readDay, startOfDay(date), startOfDay(addDays(date, 1)), options),
      AddonCalendar.instance.getTimeFormat(options),
    ]);
    // An event that was moved to another day has left a gap here.
    const hasOffline = events.length < online || events.some(({ offline, deleted }) => offline || deleted);
    return { events, failure, timeFormat, hasOffline };
  }
}
