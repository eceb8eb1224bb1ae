/*
 * Shows one month as a grid of weeks and lets the user walk through it by keys or from month to
 * month. The chosen month drives everything: read fetches its events, filters are applied, and
 * weeks turns the result into cells with their texts already written. Each answer carries its
 * month, so a late one for a month the user has left is not shown. In this class only goTo opens
 * the data, so the first loading has to be started from outside it.
 */
import {
  Component,
  DestroyRef,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { plainName } from '@/pipes/plain-name';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonCalendar } from '../../services/calendar';
import { AddonCalendarCategories, AddonCalendarHelper } from '../../services/calendar-helper';
import { AddonCalendarCompleteEvents, AddonCalendarOffline } from '../../services/calendar-offline';
import type { AddonCalendarEvent, AddonCalendarFilter } from '../../services/calendar-records';
import { CalendarDate, addDays, addMonths, dateOf, isPast, isSameDay, startOfDay } from '../../services/event-time';
import { MonthDay, buildWeeks, firstWeekdayHere, getWeekdays } from '../../services/month-grid';
import { AddonCalendarPeriodComponent } from '../period/period';

interface Shown extends AddonCalendarCompleteEvents {
  /** Of which month it is: the user may be in another one when the answer comes. */
  month: CalendarDate;
  /**
   * Undefined when the month could not be read; the grid then keeps the first weekday it had.
   */
  firstWeekday?: number;
  weekend?: number[];
  timeFormat: string;
}

/** An event as its day names it. */
interface EventLine {
  event: AddonCalendarEvent;
  name: string;
  time: string;
  isPast: boolean;
}

/** From this size of the window on, days name their events. */
const WIDE = '(min-width: 768px)';
const SHOWN_EVENTS = 3;
/**
 * In milliseconds, as setInterval wants it.
 */
const MINUTE = 60_000;

/** A month as a table, one row for each week. The days are there at once; their events follow. */
@Component({
  selector: 'addon-calendar-calendar',
  imports: [
    AddonCalendarPeriodComponent,
    CoreLoadFailureComponent,
    CoreModuleIconComponent,
    IonIcon,
    IonProgressBar,
    TranslatePipe,
  ],
  templateUrl: './calendar.html',
  styleUrls: ['../types.css', './calendar.css'],
  host: { '(keydown)': 'move($event)' },
})
export class AddonCalendarCalendarComponent {
  readonly initialYear = input<number>();
  readonly initialMonth = input<number>();
  readonly filter = input.required<AddonCalendarFilter>();
  readonly categories = input<AddonCalendarCategories>(new Map());
  readonly onEventClicked = output<number>();
  readonly onDayClicked = output<CalendarDate>();

  /**
   * In seconds, like the times of events. The clock in the constructor renews it each minute, and
   * with it the cells and what counts as past.
   */
  protected readonly now = signal(Date.now() / 1000);
  /** Its first day. */
  readonly month = linkedSignal(() => {
    const today = dateOf(Date.now() / 1000);
    const [year, month] = [this.initialYear() ?? today.year, this.initialMonth() ?? today.month];
    // Adding no months brings the date to the first of its month, the form that goTo compares.
    return addMonths({ year, month }, 0);
  });
  readonly shown = new CoreScreenData((options) => this.read(options), 'addon.calendar.errorloadevents');

  protected readonly isWide = signal(matchMedia(WIDE).matches);
  protected readonly periodName = computed(() =>
    CoreTimeUtils.instance.userDate(startOfDay(this.month()) * 1000, 'core.strftimemonthyear'),
  );
  /** Weeks begin as they did in the month before, until the site has answered. */
  private readonly firstWeekday = linkedSignal<number | undefined, number>({
    source: () => this.shown.data()?.firstWeekday,
    // Changing the month clears the data, so given is undefined for a while. Keeping the value
    // before stops the columns from jumping between two loadings.
    computation: (given, before) => given ?? before?.value ?? firstWeekdayHere(),
  });
  private readonly weekend = linkedSignal<number[] | undefined, number[] | undefined>({
    source: () => this.shown.data()?.weekend,
    // Unlike the first weekday it has no default, so it stays undefined until the site has told it
    // once.
    computation: (given, before) => given ?? before?.value,
  });
  protected readonly weekDays = computed(() => getWeekdays(this.firstWeekday()));
  /**
   * If the answer for March comes while April is open, this is false and the cells of April stay
   * empty.
   */
  protected readonly isKnown = computed(() => {
    const data = this.shown.data();
    return !!data && isSameDay(data.month, this.month());
  });
  /**
   * Data can arrive with a failure of its own, for example when a part is missing. Without data
   * for this month the failure of the whole loading counts.
   */
  protected readonly failure = computed(() => (this.isKnown() ? this.shown.data()?.failure : this.shown.failure()));
  private readonly filteredEvents = computed(() =>
    AddonCalendarHelper.instance.getFilteredEvents(
      this.isKnown() ? (this.shown.data()?.events ?? []) : [],
      this.filter(),
      this.categories(),
    ),
  );
  /** All that the cells say is written once, not each time that something on the screen changes. */
  protected readonly weeks = computed(() =>
    buildWeeks(this.month(), this.filteredEvents(), this.firstWeekday(), this.weekend(), this.now()).map((week) => ({
      ...week,
      days: week.days.map((day) => ({
        ...day,
        label: this.describe(day),
        lines: this.isWide() ? this.writeLines(day) : [],
      })),
    })),
  );
  /**
   * March is past from the first second of 1 April on.
   */
  protected readonly isPastMonth = computed(() => startOfDay(addMonths(this.month(), 1)) <= this.now());

  /** The day that the keys move from: one of the month is always there for them. */
  protected readonly current = linkedSignal<CalendarDate, CalendarDate>({
    source: () => this.month(),
    computation: (month, before) => {
      const inMonth = (date: CalendarDate): boolean => date.year === month.year && date.month === month.month;
      const today = dateOf(Date.now() / 1000);
      // Keeps the day if it lies in the new month, else takes today, else the first of the month.
      // So the grid has a day to focus wherever the user goes.
      return before && inMonth(before.value) ? before.value : inMonth(today) ? today : month;
    },
  });

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  constructor() {
    const destroyRef = inject(DestroyRef);
    const wide = matchMedia(WIDE);
    const changed = (): void => this.isWide.set(wide.matches);
    wide.addEventListener('change', changed);
    // At midnight another day is today.
    const clock = setInterval(() => this.now.set(Date.now() / 1000), MINUTE);
    // The same query object and function have to be given here as above, or the listener would
    // stay after the component is gone.
    destroyRef.onDestroy(() => {
      wide.removeEventListener('change', changed);
      clearInterval(clock);
    });
  }

  loadNext(): void {
    this.goTo(addMonths(this.month(), 1));
  }

  loadPrevious(): void {
    this.goTo(addMonths(this.month(), -1));
  }

  goToCurrentMonth(): void {
    const today = dateOf(Date.now() / 1000);
    // Reduced to the first of the month, because goTo compares whole dates and the 15th would look
    // like a new month.
    this.goTo(addMonths(today, 0));
    // Needed also when this month is already open, since goTo does nothing then.
    this.current.set(today);
  }

  protected dayClicked(date: CalendarDate): void {
    this.current.set(date);
    this.onDayClicked.emit(date);
  }

  protected eventClicked(event: AddonCalendarEvent): void {
    this.onEventClicked.emit(event.id);
  }

  protected isCurrent({ date }: MonthDay): boolean {
    return isSameDay(date, this.current());
  }

  /** Four events fit; of more the last line tells how many. */
  private writeLines({ date, filteredEvents }: MonthDay): EventLine[] {
    // Four events take four lines. With five, three are named and two are left for the last line:
    // a line that says "one more" would take the room of the event itself.
    const count = filteredEvents.length === SHOWN_EVENTS + 1 ? SHOWN_EVENTS + 1 : SHOWN_EVENTS;
    const timeFormat = this.shown.data()?.timeFormat ?? 'core.strftimetime';
    return filteredEvents.slice(0, count).map((event) => ({
      event,
      name: plainName(event.name),
      // On its later days the hour of the beginning would mislead.
      time: isSameDay(dateOf(event.timestart), date)
        ? CoreTimeUtils.instance.userDate(event.timestart * 1000, timeFormat)
        : '',
      isPast: isPast(event, this.now()),
    }));
  }

  /** What those hear who don't see the colours and lines. */
  private describe({ date, istoday, filteredEvents }: MonthDay): string {
    const words = [CoreTimeUtils.instance.userDate(startOfDay(date) * 1000, 'core.strftimedaydate')];
    if (istoday) {
      words.push(Translate.instance.instant('addon.calendar.today'));
    }
    // With a failure and no events, or before the answer, just the date is said. To say that there
    // are none would be a guess.
    if (this.isKnown() && (filteredEvents.length || !this.failure())) {
      const names = filteredEvents.slice(0, SHOWN_EVENTS + 1).map(({ name }) => plainName(name));
      // Of six events four are read out and two counted, one name more than the three lines of the
      // cell.
      const more = filteredEvents.length - names.length;
      words.push(
        ...(names.length ? names : [Translate.instance.instant('addon.calendar.noevents')]),
        ...(more > 0 ? [Translate.instance.instant('core.nummore', { $a: more })] : []),
      );
    }
    return words.join('; ');
  }

  /** By days and weeks, to the ends of the week, and by months. */
  protected move(event: KeyboardEvent): void {
    const date = this.current();
    const isRtl = getComputedStyle(this.element).direction === 'rtl';
    // The place of the focused day in its week, 0 to 6. From column 2, Home goes back two days and
    // End goes on four.
    const column = this.element.querySelector<HTMLElement>('.day[tabindex="0"]')?.closest('td')?.cellIndex ?? 0;
    const byMonths = (count: number): CalendarDate => {
      const month = addMonths(date, count);
      const last = addDays(addMonths(month, 1), -1).day;
      // From 31 March one month on is 30 April: addMonths gives the first, and the day is cut to
      // the last that exists.
      return { ...month, day: Math.min(date.day, last) };
    };
    const steps: Record<string, () => CalendarDate> = {
      // In a right-to-left layout the next day stands on the left, so the two arrows change
      // places.
      ArrowLeft: () => addDays(date, isRtl ? 1 : -1),
      ArrowRight: () => addDays(date, isRtl ? -1 : 1),
      ArrowUp: () => addDays(date, -7),
      ArrowDown: () => addDays(date, 7),
      Home: () => addDays(date, -column),
      End: () => addDays(date, 6 - column),
      PageUp: () => byMonths(-1),
      PageDown: () => byMonths(1),
    };
    const isInGrid = event.target instanceof Element && !!event.target.closest('td');
    // With Ctrl, Alt or Meta the keys are left to the browser, such as Alt and the left arrow for
    // going back.
    const step = event.ctrlKey || event.altKey || event.metaKey ? undefined : steps[event.key];
    if (!isInGrid || !step) {
      return;
    }
    // The arrows and page keys would scroll the page otherwise.
    event.preventDefault();
    const next = step();
    if (next.year !== date.year || next.month !== date.month) {
      this.goTo(addMonths(next, 0));
    }
    this.current.set(next);
    // The cell to focus gets its tabindex with the next rendering, and in another month it does
    // not exist before. The injector is passed because a key handler runs outside an injection
    // context.
    afterNextRender(() => this.element.querySelector<HTMLElement>('.day[tabindex="0"]')?.focus(), {
      injector: this.injector,
    });
  }

  private goTo(month: CalendarDate): void {
    if (!isSameDay(month, this.month())) {
      this.month.set(month);
      // The old month's data must go before the new one is read, so that its failure or events
      // don't linger.
      this.shown.clear();
      void this.shown.open();
    }
  }

  private async read(options: CoreReadOptions): Promise<Shown> {
    // Taken once before the first wait. The user may go on meanwhile, and events, range and the
    // month in the result must still belong together.
    const month = this.month();
    // complete wants a function that gives events alone, so the week settings leave readMonth
    // through this variable. If the read fails they stay empty.
    let weeks: Pick<Shown, 'firstWeekday' | 'weekend'> = {};
    const readMonth = async (): Promise<AddonCalendarEvent[]> => {
      const { events, ...rest } = await AddonCalendar.instance.getMonth(month, options);
      weeks = rest;
      return events;
    };
    // The end is the first second of the next month, worked out from dates and not from days of 24
    // hours, which would be an hour off when the clocks change.
    const [from, to] = [startOfDay(month), startOfDay(addMonths(month, 1))];
    const [events, timeFormat] = await Promise.all([
      AddonCalendarOffline.instance.complete(readMonth, from, to, options),
      AddonCalendar.instance.getTimeFormat(options),
    ]);
    return { ...events, ...weeks, month, timeFormat };
  }
}
