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
import { readKnownFirst } from '@/services/sites/known-first';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { BlockChoices, storeChoices } from '../choices';
import { FILTERS } from '../my-overview/filters';
import { AddonBlockTimelineEventsComponent } from './events/events';
import { FORWARD_RANGES, TimelineCourse, TimelinePage, getRange } from './records';
import { AddonBlockTimeline } from './timeline-service';

type TimelineSort = 'sortbydates' | 'sortbycourses';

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

  protected readonly sort = linkedSignal(() => this.choices()['sort'] as TimelineSort);
  protected readonly filter = linkedSignal(() => this.choices()['filter']);
  private readonly range = computed(() => getRange(this.filter()));
  protected readonly dataFrom = computed(() => this.range().from);
  protected readonly dataTo = computed(() => this.range().to);

  protected readonly timeline = signal<TimelinePage & { loaded: boolean }>({ ...NOTHING, loaded: false });
  /** Why there is nothing to show. */
  protected readonly failure = signal<unknown>(undefined);
  protected readonly timelineCourses = signal<{ courses: TimelineCourse[]; loaded: boolean }>({
    courses: [],
    loaded: false,
  });
  /** Its cards are made when they are first wanted, and stay from then on. */
  protected readonly courseListWanted = linkedSignal<boolean, boolean>({
    source: () => this.sort() === 'sortbycourses',
    computation: (isWanted, previous) => isWanted || !!previous?.value,
  });

  private readonly coursesInProgress = computed(() => {
    const now = Date.now() / 1000;
    return CoreCoursesHelper.instance.courses()?.filter((course) => FILTERS['inprogress'].rule(course, now));
  });

  constructor() {
    void CoreCoursesHelper.instance.load();
    void this.loadTimeline();
    effect(() => {
      const courses = this.coursesInProgress();
      if (courses || CoreCoursesHelper.instance.failure()) {
        untracked(() => void this.loadCourses());
      }
    });
  }

  async refresh(): Promise<void> {
    await ignoreErrors(AddonBlockTimeline.instance.invalidateEvents());
    await Promise.all([this.loadTimeline(), this.loadCourses()]);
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
    const more = await this.loadMore(() => AddonBlockTimeline.instance.getEvents(events.at(-1)?.id));
    this.timeline.update((timeline) => ({ ...timeline, ...addTo(timeline, more) }));
  }

  protected async loadMoreCourse({ id, events }: TimelineCourse): Promise<void> {
    const last = events.at(-1)?.id ?? 0;
    const more = await this.loadMore(() => AddonBlockTimeline.instance.getEventsOfCourse(id, last));
    this.timelineCourses.update(({ courses, ...rest }) => ({
      ...rest,
      courses: courses.map((course) => (course.id === id ? { ...course, ...addTo(course, more) } : course)),
    }));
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

  private async loadTimeline(): Promise<void> {
    try {
      await readKnownFirst(
        (options) => AddonBlockTimeline.instance.getEvents(undefined, options),
        (page) => this.timeline.set({ ...page, loaded: true }),
      );
      this.failure.set(undefined);
    } catch (error) {
      this.failure.set(error);
      this.timeline.update((timeline) => ({ ...timeline, loaded: true }));
    }
  }

  /** Courses in which there is something to do come first. */
  private async loadCourses(): Promise<void> {
    const inProgress = this.coursesInProgress();
    const ids = inProgress?.map(({ id }) => id) ?? [];
    const show = (pages: ReadonlyMap<number, TimelinePage>): void => {
      if (inProgress !== this.coursesInProgress()) {
        return; // The courses have changed since.
      }
      const courses = (inProgress ?? []).map((course) => ({ ...course, ...(pages.get(course.id) ?? NOTHING) }));
      const [busy, quiet] = [true, false].map((wanted) => courses.filter(({ events }) => !!events.length === wanted));
      this.timelineCourses.set({ courses: [...busy, ...quiet], loaded: true });
    };
    try {
      await readKnownFirst((options) => AddonBlockTimeline.instance.getEventsOfCourses(ids, options), show);
    } catch {
      // The list by days says why there are no events.
      show(new Map());
    }
  }
}

function addTo({ events, canLoadMore }: TimelinePage, more?: TimelinePage): TimelinePage {
  return more
    ? { events: [...events, ...more.events], canLoadMore: more.canLoadMore }
    : { events: [...events], canLoadMore };
}
