/*
 * Shows one calendar page with two views, a month and a list of upcoming events, and switches
 * between them. The inputs choose the first view, the course filter and an event to open on top.
 * Opening, reloading and switching go through `viewed()`, which picks the data of the view on
 * screen, so the hidden view is not loaded along with it. A change reloads the visible view and
 * sets a flag; the next switch between two views that have been opened before uses that flag to
 * reload the other one.
 */
import { AfterViewInit, Component, OnInit, computed, input, linkedSignal, signal, viewChild } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFabDirective } from '@/directives/fab';
import { nounInSentence } from '@/services/lang/nouns';
import type { CoreScreenData } from '@/services/sites/screen-data';
import { CoreNavigator } from '@/singletons/companions';
import { numberParam, switchParam } from '@/singletons/params';
import { AddonCalendarActionsComponent } from '../../components/actions/actions';
import { AddonCalendarCalendarComponent } from '../../components/calendar/calendar';
import { AddonCalendarScreen } from '../../components/screen';
import { AddonCalendarUpcomingEventsComponent } from '../../components/upcoming-events/upcoming-events';
import type { CalendarDate } from '../../services/event-time';
import { newFilter } from '../../services/event-types';

/** The calendar: a month, or what comes next. */
@Component({
  selector: 'page-addon-calendar-index',
  imports: [
    AddonCalendarActionsComponent,
    AddonCalendarCalendarComponent,
    AddonCalendarUpcomingEventsComponent,
    CoreContextMenuItemComponent,
    CoreFabDirective,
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
  templateUrl: './index.html',
})
export class AddonCalendarIndexPage implements AfterViewInit, OnInit {
  /** The event that opens with the page. */
  readonly eventId = input(undefined, { transform: numberParam });
  readonly year = input(undefined, { transform: numberParam });
  readonly month = input(undefined, { transform: numberParam });
  readonly upcoming = input(undefined, { transform: switchParam });
  readonly courseId = input(undefined, { transform: numberParam });

  /**
   * Follows the `upcoming` input until `toggleDisplay` writes to it; a later change of the input
   * would set it again.
   */
  protected readonly showCalendar = linkedSignal(() => !this.upcoming());
  /** Once it has been shown, the list keeps its state. */
  protected readonly loadUpcoming = linkedSignal<boolean, boolean>({
    // The earlier value is carried along, so this never goes back to false. Starting with the
    // month it is false, the first switch makes it true, and switching back keeps it true through
    // `before.value`.
    source: () => !this.showCalendar(),
    computation: (isShown, before) => isShown || !!before?.value,
  });
  protected readonly loaded = signal(false);
  protected readonly title = computed(() =>
    this.showCalendar() ? 'addon.calendar.calendarevents' : 'addon.calendar.upcomingevents',
  );
  protected readonly screen = new AddonCalendarScreen(() => this.reload());
  protected readonly nounInSentence = nounInSentence;

  /**
   * Required, so reading it before the view exists throws. The first read of data therefore waits
   * for `ngAfterViewInit`.
   */
  protected readonly calendar = viewChild.required(AddonCalendarCalendarComponent);
  private readonly list = viewChild(AddonCalendarUpcomingEventsComponent);
  /** The view that isn't shown still has what was there before a change. */
  private isHiddenOutdated = false;

  ngOnInit(): void {
    const courseId = this.courseId();
    // Inputs are set by now, but nothing has been opened yet, so the first read already finds the
    // course in the filter. Without a course, or with 0, the filter stays as it was.
    if (courseId) {
      this.screen.filter.set(newFilter(courseId));
    }
    void this.openEvent();
    void this.screen.load();
  }

  ngAfterViewInit(): void {
    void this.open();
  }

  protected async refresh({ target }: RefresherCustomEvent): Promise<void> {
    await this.screen.refresh(() => void target.complete());
  }

  protected async toggleDisplay(): Promise<void> {
    // Must be worked out before the switch, because `loadUpcoming` turns true with it. The second
    // half covers a page that started with the list, where the month has not been loaded yet.
    const isFirst = !this.loadUpcoming() || !this.calendar().shown.isLoaded();
    this.showCalendar.update((isShown) => !isShown);
    if (isFirst) {
      // The list is made with the next drawing.
      setTimeout(() => void this.viewed()?.open());
    } else if (this.isHiddenOutdated) {
      // Cleared before the wait, so that a change arriving during the reload can set it again.
      this.isHiddenOutdated = false;
      await this.viewed()?.reload();
    }
  }

  protected gotoEvent(eventId: number): void {
    void CoreNavigator.instance.push('AddonCalendarEventPage', { id: eventId });
  }

  protected gotoDay({ day, month, year }: CalendarDate): void {
    // The filter's fields travel as page parameters beside the date, so the day page receives the
    // same choice.
    void CoreNavigator.instance.push('AddonCalendarDayPage', { day, month, year, ...this.screen.filter() });
  }

  protected openEdit(): void {
    void CoreNavigator.instance.push('AddonCalendarEditEventPage', { courseId: this.screen.filter().courseId });
  }

  private async open(): Promise<void> {
    // Only this first opening hands over `send`; views opened later by a switch do without it.
    await this.viewed()?.open(() => this.screen.send());
    this.loaded.set(true);
  }

  private async reload(): Promise<void> {
    this.isHiddenOutdated = true;
    await this.viewed()?.reload();
  }

  private viewed(): CoreScreenData<unknown> | undefined {
    return this.showCalendar() ? this.calendar().shown : this.list()?.upcoming;
  }

  private async openEvent(): Promise<void> {
    const eventId = this.eventId();
    if (eventId) {
      // The event page is pushed only after navigation has settled, since this starts while the
      // page itself is still being set up.
      await CoreNavigator.instance.settled();
      this.gotoEvent(eventId);
    }
  }
}
