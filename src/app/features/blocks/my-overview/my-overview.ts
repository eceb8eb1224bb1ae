/*
 * Shows the user's courses as cards, narrowed by a filter and a text, and remembers the chosen
 * filter and order. The helper's courses pass through a chain of computed signals: listedCourses
 * sorts and filters them, filteredCourses applies the text, and shownCourses cuts the result to
 * what is drawn. Filters from FILTERS are rules that are evaluated here, while custom ones need
 * course ids from the site, which an effect fetches into customIds. Another effect replaces a
 * selection that is no longer available.
 */
import { Component, computed, effect, input, linkedSignal, signal, untracked, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMoreRowsComponent } from '@/components/more-rows/more-rows';
import { CoreBlockTitleComponent } from '@/core/block/components/block-title';
import type { CoreBlockContent, CoreCourseBlock } from '@/core/block/services/block-delegate';
import { CoreCoursesCourseFilterComponent } from '@/core/courses/components/course-filter';
import { CoreCoursesCourseProgressComponent } from '@/core/courses/components/course-progress/course-progress';
import { CoreCoursesDownloadCoursesComponent } from '@/core/courses/components/download-courses';
import { CoreCoursesHelper } from '@/core/courses/services/courses-helper';
import { CoreCoursesPrefetch } from '@/core/courses/services/courses-prefetch';
import { courseMatches } from '@/core/courses/services/course-records';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { matchesMedia } from '@/singletons/media';
import { BlockChoices, storeChoices } from '../choices';
import { getCoursesByCustomField } from './custom-filter';
import { CourseSort, FILTERS, readSettings, sortCourses } from './filters';

/** With fewer courses nobody needs to search. */
const MIN_COURSES_TO_FILTER = 6;

/** On phones the list begins closed: what is due stands below it, and people should see that at once. */
const FIRST_COURSES = 3;

/** The user's courses, as a grid of cards with filters. */
@Component({
  selector: 'addon-block-myoverview',
  imports: [
    CoreBlockTitleComponent,
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreCoursesCourseFilterComponent,
    CoreCoursesCourseProgressComponent,
    CoreCoursesDownloadCoursesComponent,
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreMoreRowsComponent,
    IonButton,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './my-overview.html',
  styleUrls: ['../block.css', './my-overview.css'],
})
export class AddonBlockMyOverviewComponent implements CoreBlockContent {
  readonly block = input.required<CoreCourseBlock>();
  readonly downloadEnabled = input(false);
  readonly choices = input.required<BlockChoices>();

  private readonly site = CoreSites.instance.getCurrentSite();
  protected readonly downloadCourseEnabled = !this.site?.isFeatureDisabled('NoDelegate_CoreCourseDownload');
  protected readonly downloadCoursesEnabled = !this.site?.isFeatureDisabled('NoDelegate_CoreCoursesDownload');

  private readonly courses = CoreCoursesHelper.instance.courses;
  protected readonly failure = computed(() => (this.courses() ? undefined : CoreCoursesHelper.instance.failure()));
  /**
   * An empty list of courses counts as loaded too, since an empty array is truthy.
   */
  protected readonly loaded = computed(() => !!this.courses() || !!this.failure());

  /**
   * Starts with the remembered choice and can be set by the user. It falls back to the input if
   * choices changes.
   */
  protected readonly selectedFilter = linkedSignal(() => this.choices()['filter']);
  protected readonly sort = linkedSignal(() => this.choices()['sort'] as CourseSort);
  /** Whether the text filter is open, and what is in it. */
  protected readonly showFilter = signal(false);
  protected readonly filterText = signal('');

  private readonly settings = computed(() => readSettings(this.block()));
  protected readonly filters = computed(() => {
    const courses = this.courses() ?? [];
    const { hidden, customFilter } = this.settings();
    // Date.now gives milliseconds, while the course dates are compared in seconds.
    const now = Date.now() / 1000;
    // The key carries the position in customFilter, which loadCustomFilter reads back from it:
    // custom-1 is the second one. The name comes from the site as it is, so there is no label to
    // translate.
    const custom = hidden.has('custom')
      ? []
      : customFilter.map(({ name }, index) => ({ key: `custom-${index}`, label: '', name, disabled: false }));
    return Object.entries(FILTERS).flatMap(([key, { label, rule, disables }]) => {
      // Only filters marked with disables are greyed out when they would leave no course; the
      // others can be chosen even then.
      const disabled = !!disables && !courses.some((course) => rule(course, now));
      const own = hidden.has(key) ? [] : [{ key, label, name: '', disabled }];
      // The custom filters follow here even if the site has switched off "past" itself.
      return key === 'past' ? [...own, ...custom] : own;
    });
  });
  protected readonly showSelectorFilter = computed(() => !!this.courses()?.length && this.filters().length > 1);
  protected readonly showSortFilter = computed(() => (this.courses()?.length ?? 0) > 1);
  protected readonly showSortByShortName = computed(
    () => !!this.courses()?.some(({ shortname, fullname }) => shortname && shortname !== fullname),
  );

  /** The courses of the custom filter that is chosen. */
  private readonly customIds = signal<ReadonlySet<number> | undefined>(undefined);
  /** The list that is chosen, before the text narrows it. */
  private readonly listedCourses = computed(() => {
    const courses = sortCourses(this.courses() ?? [], this.sort());
    const ids = this.customIds();
    const now = Date.now() / 1000;
    const rule = FILTERS[this.selectedFilter()]?.rule;
    // The rules in FILTERS decide about hidden courses themselves, but the ids of a custom filter
    // say nothing of that, so hidden courses are taken out here. Until the ids have arrived the
    // list is empty.
    return courses.filter((course) => (rule ? rule(course, now) : !course.hidden && ids?.has(course.id)));
  });
  protected readonly filteredCourses = computed(() =>
    this.listedCourses().filter((course) => !this.showFilter() || courseMatches(course, this.filterText())),
  );
  /** A long list is drawn bit by bit. */
  protected readonly drawn = signal(20);
  private readonly isNarrow = matchesMedia('(width < 576px)');
  /** One more would take as much room as the button that shows it. */
  protected readonly canClose = computed(
    () => this.isNarrow() && !this.showFilter() && this.filteredCourses().length > FIRST_COURSES + 1,
  );
  protected readonly isOpen = signal(false);
  /**
   * On a narrow screen with no text filter open, 4 courses are all shown, while 5 are cut to 3
   * until the list is opened. After that the limit is drawn, as on wide screens.
   */
  protected readonly shownCourses = computed(() =>
    this.filteredCourses().slice(0, this.canClose() && !this.isOpen() ? FIRST_COURSES : this.drawn()),
  );

  private readonly prefetch = new CoreCoursesPrefetch();
  protected readonly prefetchCoursesData = computed(() => this.prefetch.getData(this.selectedFilter()));

  private readonly searchbar = viewChild(CoreCoursesCourseFilterComponent);

  constructor() {
    void CoreCoursesHelper.instance.load();
    // A filter that the site has taken away, or whose last course is gone, would show nothing for ever.
    effect(() => {
      const filters = this.filters();
      // Waiting for loaded matters: without courses, filters such as "past" are all disabled, and
      // a remembered choice would be thrown away before the courses arrive.
      if (this.loaded() && !filters.some(({ key, disabled }) => key === this.selectedFilter() && !disabled)) {
        // Sets the signal without calling remember, so this replacement does not overwrite the
        // choice stored on the device.
        this.selectedFilter.set(filters.find(({ key }) => key === 'all')?.key ?? filters[0]?.key ?? 'all');
      }
    });
    effect(() => {
      const filter = this.selectedFilter();
      if (this.loaded() && !FILTERS[filter]) {
        // loadCustomFilter reads the settings before its first await. Untracked, that read does
        // not become a dependency, so this effect depends only on the filter and the loaded state.
        untracked(() => void this.loadCustomFilter(filter));
      }
    });
  }

  async refresh(): Promise<void> {
    // For a filter from FILTERS, new courses are enough, as its rule runs again on them. The ids
    // of a custom filter have to be read again as well.
    await Promise.all([
      CoreCoursesHelper.instance.refresh(),
      FILTERS[this.selectedFilter()] ? undefined : this.loadCustomFilter(this.selectedFilter()),
    ]);
  }

  /**
   * Includes matching courses that are not drawn yet. The filter is passed along as in
   * prefetchCoursesData, which asks for the data of the same filter.
   */
  protected prefetchCourses(): Promise<void> {
    return this.prefetch.prefetchCourses(this.filteredCourses(), this.selectedFilter());
  }

  protected showFilterSwitchButton(): boolean {
    return (this.courses()?.length ?? 0) >= MIN_COURSES_TO_FILTER;
  }

  protected switchFilter(): void {
    // Cleared on opening as well as on closing, so the search never begins with an old text.
    this.filterText.set('');
    this.showFilter.update((isOpen) => !isOpen);
  }

  /** The focus was in the menu until now. */
  protected switchFilterClosed(): void {
    if (this.showFilter()) {
      this.searchbar()?.focus();
    }
  }

  protected switchSort(sort: CourseSort): void {
    this.sort.set(sort);
    this.remember();
  }

  protected selectedChanged(filter: string): void {
    this.selectedFilter.set(filter);
    this.remember();
  }

  /**
   * Both values are written each time, because storeChoices replaces all that was stored for the
   * block. The name must equal the lower-case one under which the handler reads the choices.
   */
  private remember(): void {
    void storeChoices('myoverview', { filter: this.selectedFilter(), sort: this.sort() });
  }

  private async loadCustomFilter(key: string): Promise<void> {
    const { customField, customFilter } = this.settings();
    // "custom-1" becomes index 1. A key that is not of this form gives NaN and finds no filter,
    // which ends the load below with an empty list.
    const filter = customFilter[Number(key.replace('custom-', ''))];
    // Cleared before the request, so that the courses of the previous custom filter are not listed
    // under the new one.
    this.customIds.set(undefined);
    if (!filter) {
      return;
    }
    try {
      const ids = await getCoursesByCustomField(customField, filter.value);
      // The user may have chosen another filter during the request. A late answer for the old one
      // is dropped rather than put in place of the newer ids.
      if (key === this.selectedFilter()) {
        this.customIds.set(new Set(ids));
      }
    } catch (error) {
      // customIds stays undefined after a failure, so the list remains empty until the filter is
      // loaded again.
      await CoreDomUtils.instance.showErrorModalDefault(error, 'core.courses.errorloadcourses', true);
    }
  }
}
