import { Component, computed, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMoreRowsComponent } from '@/components/more-rows/more-rows';
import { CoreSites } from '@/singletons/companions';
import { courseMatches } from '../../services/course-records';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesHelper } from '../../services/courses-helper';
import { CoreCoursesPrefetch } from '../../services/courses-prefetch';
import { CoreCoursesCourseFilterComponent } from '../course-filter';
import { CoreCoursesCourseProgressComponent } from '../course-progress/course-progress';

/** From how many courses on the header of the page offers something for all of them. */
const MIN_COURSES_TO_DOWNLOAD = 2;
const MIN_COURSES_TO_FILTER = 6;

/** The user's courses as a grid of cards. What can be done with all of them is offered by the page around it. */
@Component({
  selector: 'core-courses-my-courses',
  imports: [
    CoreCoursesCourseFilterComponent,
    CoreCoursesCourseProgressComponent,
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreMoreRowsComponent,
    TranslatePipe,
  ],
  templateUrl: './my-courses.html',
  styleUrl: './my-courses.css',
})
export class CoreCoursesMyCoursesComponent {
  readonly courses = CoreCoursesHelper.instance.courses;
  protected readonly failure = computed(() => (this.courses() ? undefined : CoreCoursesHelper.instance.failure()));
  readonly coursesLoaded = computed(() => !!this.courses() || !!this.failure());

  protected readonly filter = signal('');
  protected readonly showFilter = signal(false);
  protected readonly filteredCourses = computed(() =>
    (this.courses() ?? []).filter((course) => courseMatches(course, this.filter())),
  );
  /** A long list is drawn bit by bit. */
  protected readonly drawn = signal(20);

  readonly searchEnabled = signal(false);
  readonly downloadAllCoursesEnabled = !CoreSites.instance
    .getCurrentSite()
    ?.isFeatureDisabled('NoDelegate_CoreCoursesDownload');
  readonly canDownloadAll = computed(
    () => this.downloadAllCoursesEnabled && (this.courses()?.length ?? 0) >= MIN_COURSES_TO_DOWNLOAD,
  );
  readonly canFilter = computed(() => (this.courses()?.length ?? 0) >= MIN_COURSES_TO_FILTER);

  private readonly prefetch = new CoreCoursesPrefetch();
  readonly prefetchCoursesData = computed(() => this.prefetch.getData());

  private readonly searchbar = viewChild(CoreCoursesCourseFilterComponent);

  constructor() {
    void CoreCoursesHelper.instance.load();
    void CoreCourses.instance.isSearchEnabled().then((enabled) => this.searchEnabled.set(enabled));
  }

  prefetchCourses(): Promise<void> {
    return this.prefetch.prefetchCourses(this.courses() ?? []);
  }

  async refreshCourses(refresher?: HTMLIonRefresherElement): Promise<void> {
    await CoreCoursesHelper.instance.refresh();
    await refresher?.complete();
  }

  /** Closed, it no longer holds anything back. */
  switchFilter(): void {
    this.filter.set('');
    this.showFilter.update((isOpen) => !isOpen);
    if (this.showFilter()) {
      // It is made by then, and the menu gone that had the focus.
      setTimeout(() => this.searchbar()?.focus(), 300);
    }
  }
}
