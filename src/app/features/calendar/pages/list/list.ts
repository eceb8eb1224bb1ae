import { Component, OnInit, computed, viewChild } from '@angular/core';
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
import { nounInSentence } from '@/services/lang/nouns';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreTimeUtils } from '@/singletons/companions';
import { AddonCalendarActionsComponent } from '../../components/actions/actions';
import { AddonCalendarEventListComponent } from '../../components/event-list/event-list';
import { AddonCalendarScreen } from '../../components/screen';
import { AddonCalendar, startOfWindow } from '../../services/calendar';
import { AddonCalendarHelper } from '../../services/calendar-helper';
import { AddonCalendarCompleteEvents, AddonCalendarOffline } from '../../services/calendar-offline';
import type { AddonCalendarEvent } from '../../services/calendar-records';
import { byTime, dateOf, isSameDay, startOfDay, takesPlace } from '../../services/event-time';

/** What is read at first: the end of one window and all of the next. */
const FIRST_WINDOWS = 2;
/** So many windows without an event are looked through before the list ends: the next term may be far off. */
const EMPTY_WINDOWS = 5;

interface Shown extends AddonCalendarCompleteEvents {
  /** How many windows have been read. */
  windows: number;
  canLoadMore: boolean;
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
  protected readonly events = new CoreScreenData(
    (options, { windows }: Pick<Shown, 'windows'>) => this.read(windows, options),
    'addon.calendar.errorloadevents',
    () => ({ windows: FIRST_WINDOWS }),
  );
  protected readonly screen = new AddonCalendarScreen(() => this.events.reload());
  protected readonly nounInSentence = nounInSentence;
  /** Where each day begins is found out anew: the first event of one may be hidden. */
  protected readonly filteredEvents = computed(() =>
    AddonCalendarHelper.instance.getFilteredEvents(
      this.events.data()?.events ?? [],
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

  ngOnInit(): void {
    void this.screen.load();
    void this.events.open(() => this.screen.send());
  }

  protected async refresh({ target }: RefresherCustomEvent): Promise<void> {
    await this.screen.refresh(() => void target.complete());
  }

  protected gotoEvent({ id }: AddonCalendarEvent): void {
    void this.panes().push('AddonCalendarEventPage', { id });
  }

  protected openEdit(): void {
    void this.panes().push('AddonCalendarEditEventPage', { courseId: this.screen.filter().courseId });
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

  protected async loadMore(done: () => void): Promise<void> {
    await this.events.choose({ windows: (this.events.data()?.windows ?? 0) + 1 });
    done();
  }

  /** Everything down to where the user has come, so that a change leaves them there. */
  private async read(wanted: number, options: CoreReadOptions): Promise<Shown> {
    const today = startOfDay(dateOf(Date.now() / 1000));
    let windows: readonly AddonCalendarEvent[][] = [];
    let missing: unknown;
    const readOnline = async (): Promise<AddonCalendarEvent[]> => {
      ({ windows, missing } = await readWindows(wanted, options));
      const found = new Map(windows.flat().map((event) => [event.id, event]));
      return [...found.values()].filter((event) => takesPlace(event, today, Infinity));
    };
    // What was entered for an earlier day and isn't sent yet must not be overlooked.
    const { events, failure = missing } = await AddonCalendarOffline.instance.complete(
      readOnline,
      -Infinity,
      Infinity,
      options,
    );
    const canLoadMore = !failure && !isEnd(windows);
    const end = canLoadMore ? startOfWindow(windows.length) : Infinity;
    return {
      events: events.filter(({ timestart }) => timestart < end).sort(byTime),
      failure,
      windows: windows.length,
      canLoadMore,
    };
  }
}

function isEnd(windows: readonly AddonCalendarEvent[][]): boolean {
  return windows.length >= EMPTY_WINDOWS && !windows.slice(-EMPTY_WINDOWS).some(({ length }) => length);
}

/** So many windows, and on to the next event. `missing` says why there are fewer: only without the first one it fails. */
async function readWindows(wanted: number, options: CoreReadOptions) {
  const read = (place: number) => AddonCalendar.instance.getWindow(place, options);
  const windows = [await read(0)];
  let missing: unknown;
  try {
    // One after the other they are given, side by side they are read.
    const others = Array.from({ length: wanted - 1 }, (_, place) => read(place + 1));
    void Promise.allSettled(others);
    for (const other of others) {
      windows.push(await other);
    }
    while (!windows.at(-1)?.length && !isEnd(windows)) {
      windows.push(await read(windows.length));
    }
  } catch (error) {
    missing = error;
  }
  return { windows, missing };
}
