import { Component, OnInit, computed, signal, viewChild } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreFabDirective } from '@/directives/fab';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreListPage, CoreScreenList } from '@/services/sites/screen-list';
import { CoreTimeUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { AddonCalendarActionsComponent } from '../../components/actions/actions';
import { AddonCalendarEventListComponent } from '../../components/event-list/event-list';
import { AddonCalendarScreen } from '../../components/screen';
import { AddonCalendar, AddonCalendarProvider } from '../../services/calendar';
import { AddonCalendarHelper } from '../../services/calendar-helper';
import { AddonCalendarOffline } from '../../services/calendar-offline';
import type { AddonCalendarEvent } from '../../services/calendar-records';
import { byTime, dateOf, isSameDay, startOfDay } from '../../services/event-time';
import { openEditPage, openEventPage } from '../../services/open-event';

/** So many steps without an event are looked through before the list ends: the next term may be far off. */
const EMPTY_STEPS = 5;
const STEP = CoreConstants.SECONDS_DAY * AddonCalendarProvider.DAYS_INTERVAL;

/** A step of the list; one can lie far behind the one before, when nothing takes place in between. */
interface Step extends CoreListPage<AddonCalendarEvent> {
  items: readonly AddonCalendarEvent[];
  /** Why only those are there that the site doesn't have yet. */
  failure?: unknown;
}

/** All events from today on, one after the other, and one of them beside. */
@Component({
  selector: 'page-addon-calendar-list',
  imports: [
    AddonCalendarActionsComponent,
    AddonCalendarEventListComponent,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNoticeComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    IonContent,
    IonFab,
    IonFabButton,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './list.html',
})
export class AddonCalendarListPage implements OnInit {
  protected readonly events = new CoreScreenList<Step>(
    (page, options) => this.readStep(page, options),
    'addon.calendar.errorloadevents',
    // Several dates of one that only the device has are one event.
    ({ id, timestart }) => (id < 0 ? `${id};${timestart}` : id),
  );
  protected readonly screen = new AddonCalendarScreen(() => this.reload());
  /** Where each day begins is found out anew: the first event of one may be hidden. */
  protected readonly filteredEvents = computed(() =>
    AddonCalendarHelper.instance.getFilteredEvents(
      [...this.events.items()].sort(byTime),
      this.screen.filter(),
      this.screen.categories(),
    ),
  );
  protected readonly failure = computed(() => {
    const data = this.events.data();
    return data ? data.failure : this.events.failure();
  });
  protected readonly selectedId = computed(() => {
    const open = this.panes().openPage();
    return open?.name === 'AddonCalendarEventPage' ? Number(open.params['id']) : undefined;
  });

  private readonly panes = viewChild.required(CoreSplitViewComponent);
  /** The first step begins with this day. */
  private readonly initialTime = signal(startOfDay(dateOf(Date.now() / 1000)));
  /** The steps that each page has looked through. */
  private steps: number[] = [];

  ngOnInit(): void {
    void this.screen.load();
    void this.events.open(() => this.screen.send());
  }

  protected async refresh({ target }: RefresherCustomEvent): Promise<void> {
    await this.screen.refresh(() => void target.complete());
  }

  protected gotoEvent({ id }: AddonCalendarEvent): void {
    openEventPage(id, this.screen.filter().courseId, this.panes());
  }

  protected openEdit(): void {
    openEditPage({ courseId: this.screen.filter().courseId }, this.panes());
  }

  protected readonly formatTime = ({ timestart, timeduration }: AddonCalendarEvent): string => {
    const format = (seconds: number, name: string): string => CoreTimeUtils.instance.userDate(seconds * 1000, name);
    const start = format(timestart, 'core.strftimetime');
    if (!timeduration) {
      return start;
    }
    const end = timestart + timeduration;
    const endsSameDay = isSameDay(dateOf(timestart), dateOf(end));
    return `${start} - ${format(end, endsSameDay ? 'core.strftimetime' : 'core.strftimedatetimeshort')}`;
  };

  private reload(): Promise<void> {
    this.initialTime.set(startOfDay(dateOf(Date.now() / 1000)));
    return this.events.reload();
  }

  private async readStep(page: number, options: CoreReadOptions): Promise<Step> {
    const first = page ? (this.steps[page - 1] ?? page) : 0;
    for (let step = first; ; step++) {
      const from = this.initialTime() + step * STEP;
      const to = from + STEP - 1;
      const readOnline = (): Promise<AddonCalendarEvent[]> =>
        AddonCalendar.instance.getEventsBetween(from, to, options);
      // What was entered for an earlier day and isn't sent yet must not be overlooked.
      const { events: items, failure } = await AddonCalendarOffline.instance.complete(
        readOnline,
        step ? from : -Infinity,
        to + 1,
        options,
      );
      const isEnd = !items.length && step - first >= EMPTY_STEPS;
      if (items.length || isEnd) {
        this.steps[page] = step + 1;
        return { items, failure, canLoadMore: !isEnd && !failure };
      }
    }
  }
}
