/*
 * Shows the user's events in two lists, one by date and one by course, and stores the chosen sort
 * and filter. Each list has its own CoreScreenData: open reads it anew, and show takes pages that
 * were joined here. The courses come from CoreCoursesHelper and meet their event pages by id in a
 * computed. The filter isn't sent to the site; it yields a from and a to for the template. The
 * read by courses needs the courses first, so an effect starts it once they are there or have
 * failed.
 */
import { Component, computed, effect, input, linkedSignal, signal, untracked } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreBlockTitleComponent } from '@/core/block/components/block-title';
import type { CoreBlockContent } from '@/core/block/services/block-delegate';
import { CoreCoursesCourseProgressComponent } from '@/core/courses/components/course-progress/course-progress';
import { CoreCoursesHelper } from '@/core/courses/services/courses-helper';
import { onReturnToPage } from '@/services/page-returns';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreDomUtils } from '@/singletons/companions';
import { BlockChoices, storeChoices } from '../choices';
import { FILTERS } from '../my-overview/filters';
import { AddonBlockTimelineEventsComponent } from './events/events';
import { FORWARD_RANGES, TimelineCourse, TimelinePage, getRange } from './records';
import { AddonBlockTimeline } from './timeline-service';

type TimelineSort = 'sortbydates' | 'sortbycourses';

/**
 * Used where no page is known. It is shared, so it must not be changed in place; addTo copies the
 * events instead.
 */
const NOTHING: TimelinePage = { events: [], canLoadMore: false };

/** What the user has to do, by days or by courses. */
@Component({
  selector: 'addon-block-timeline',
  imports: [
    AddonBlockTimelineEventsComponent,
    CoreBlockTitleComponent,
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreCoursesCourseProgressComponent,
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    IonCard,
    TranslatePipe,
  ],
  templateUrl: './timeline.html',
  styleUrls: ['../block.css', './timeline.css'],
})
export class AddonBlockTimelineComponent implements CoreBlockContent {
  readonly choices = input.required<BlockChoices>();

  protected readonly sorts = [
    { key: 'sortbydates', priority: 900 },
    { key: 'sortbycourses', priority: 800 },
  ] as const;
  protected readonly forwardRanges = FORWARD_RANGES;

  /**
   * Follows the choices input, but a switch by the user holds until that input changes.
   */
  protected readonly sort = linkedSignal(() => this.choices()['sort'] as TimelineSort);
  protected readonly filter = linkedSignal(() => this.choices()['filter']);
  /** What is overdue, and what is still to come, by the time of the last look. */
  private readonly now = signal(new Date());
  /**
   * With "overdue" only the end is set, with a forward range both sides, with "all" neither.
   */
  private readonly range = computed(() => getRange(this.filter(), this.now()));
  protected readonly dataFrom = computed(() => this.range().from);
  protected readonly dataTo = computed(() => this.range().to);

  private readonly byDates = new CoreScreenData(
    (options) => this.readTimeline(options),
    'addon.block_timeline.errorloadevents',
  );
  protected readonly timeline = computed(() => ({
    ...(this.byDates.data() ?? NOTHING),
    loaded: this.byDates.isLoaded(),
  }));
  /** Why there is nothing to show. */
  protected readonly failure = computed(() => (this.byDates.data() ? undefined : this.byDates.failure()));

  /** By their courses. The list by days says why there are none. */
  private readonly byCourses = new CoreScreenData(
    (options) => this.readCourses(options),
    'addon.block_timeline.errorloadevents',
  );
  /** Courses in which there is something to do come first. */
  protected readonly timelineCourses = computed<{ courses: TimelineCourse[]; loaded: boolean }>(() => {
    // Empty until there is data, as a Map made from undefined is; the courses then get NOTHING.
    const pages = new Map(this.byCourses.data());
    const courses = (this.coursesInProgress() ?? []).map((course) => ({
      ...course,
      ...(pages.get(course.id) ?? NOTHING),
    }));
    // Each half keeps the order of the courses: with 0 events in A, 2 in B and 1 in C, the result
    // is B, C, A.
    const [busy, quiet] = [true, false].map((wanted) => courses.filter(({ events }) => !!events.length === wanted));
    return { courses: [...busy, ...quiet], loaded: this.byCourses.isLoaded() };
  });
  /** Its cards are made when they are first wanted, and stay from then on. */
  protected readonly courseListWanted = linkedSignal<boolean, boolean>({
    source: () => this.sort() === 'sortbycourses',
    // The previous value is carried on, so once true it stays true when the user goes back to the
    // dates.
    computation: (isWanted, previous) => isWanted || !!previous?.value,
  });

  /**
   * Undefined while the courses aren't known, which the effect below tells apart from an empty
   * list.
   */
  private readonly coursesInProgress = computed(() => {
    const now = Date.now() / 1000;
    return CoreCoursesHelper.instance.courses()?.filter((course) => FILTERS['inprogress'].rule(course, now));
  });

  constructor() {
    void CoreCoursesHelper.instance.load();
    void this.byDates.open();
    // This moves the clock without a reload: an event due at 14:00 is still to come at 13:00 and
    // overdue on a return at 15:00.
    onReturnToPage(() => this.now.set(new Date()));
    effect(() => {
      const courses = this.coursesInProgress();
      if (courses || CoreCoursesHelper.instance.failure()) {
        // readCourses reads signals, among them the data that it is about to replace; untracked
        // keeps them from becoming dependencies of this effect. If the courses failed and none are
        // known, there are no ids, and the service gives an empty map without asking the site.
        untracked(() => void this.byCourses.open());
      }
    });
  }

  async refresh(): Promise<void> {
    this.now.set(new Date());
    await Promise.all([this.byDates.open(), this.byCourses.open()]);
  }

  protected switchSort(sort: TimelineSort): void {
    this.sort.set(sort);
    this.remember();
  }

  protected switchFilter(filter: string): void {
    this.filter.set(filter);
    this.remember();
  }

  protected async loadMoreTimeline(): Promise<void> {
    const { events } = this.timeline();
    // The last loaded event marks the place to go on from, even if the filter hides it. Without
    // events the first page is asked for.
    const more = await this.loadMore(() => AddonBlockTimeline.instance.getEvents(events.at(-1)?.id));
    // Also done after a failure: addTo then makes a new array of the same events, which lets the
    // list end its spinner.
    this.byDates.show(addTo(this.timeline(), more));
  }

  protected async loadMoreCourse({ id, events }: TimelineCourse): Promise<void> {
    const last = events.at(-1)?.id ?? 0;
    const more = await this.loadMore(() => AddonBlockTimeline.instance.getEventsOfCourse(id, last));
    const pages = this.byCourses.data() ?? [];
    // The pages were taken after the wait, so what other courses loaded meanwhile is kept.
    this.byCourses.show(pages.map(([course, page]) => [course, course === id ? addTo(page, more) : page]));
  }

  /** Undefined after a failure, of which the user was told. */
  private async loadMore(read: () => Promise<TimelinePage>): Promise<TimelinePage | undefined> {
    try {
      return await read();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.block_timeline.errorloadevents', true);
      return undefined;
    }
  }

  private remember(): void {
    void storeChoices('timeline', { filter: this.filter(), sort: this.sort() });
  }

  private async readTimeline(options: CoreReadOptions): Promise<TimelinePage> {
    const first = await AddonBlockTimeline.instance.getEvents(undefined, options);
    return asMany(this.timeline().events.length, first, (last) => AddonBlockTimeline.instance.getEvents(last, options));
  }

  private async readCourses(options: CoreReadOptions): Promise<[number, TimelinePage][]> {
    const shown = new Map(this.byCourses.data());
    const ids = this.coursesInProgress()?.map(({ id }) => id) ?? [];
    const pages = await AddonBlockTimeline.instance.getEventsOfCourses(ids, options);
    // Courses are read side by side, the further pages of one course in turn. One failed page
    // rejects the whole read.
    return Promise.all(
      Array.from(pages, async ([id, first]): Promise<[number, TimelinePage]> => {
        const read = (last: number) => AddonBlockTimeline.instance.getEventsOfCourse(id, last, options);
        return [id, await asMany(shown.get(id)?.events.length ?? 0, first, read)];
      }),
    );
  }
}

/** Reads on until there are as many events as were shown: the user keeps the place. */
async function asMany(
  count: number,
  first: TimelinePage,
  readAfter: (last: number) => Promise<TimelinePage>,
): Promise<TimelinePage> {
  let page = first;
  // With 45 events shown and pages of 20, two more full pages are read, which makes 60. The
  // service sets canLoadMore only for a full page, so there is a last event to go on from, and an
  // empty page ends the loop.
  while (page.canLoadMore && page.events.length < count) {
    page = addTo(page, await readAfter(page.events[page.events.length - 1].id));
  }
  return page;
}

/**
 * The newer page knows whether the list goes on. Without one the old canLoadMore stays, so the
 * user can try again.
 */
function addTo({ events, canLoadMore }: TimelinePage, more?: TimelinePage): TimelinePage {
  return more
    ? { events: [...events, ...more.events], canLoadMore: more.canLoadMore }
    : { events: [...events], canLoadMore };
}
