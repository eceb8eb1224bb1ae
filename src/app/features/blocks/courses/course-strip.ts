/*
 * Draws a strip of course cards for blocks that supply a name, a card class and a function that
 * selects the courses. The constructor asks the courses helper to load, and the cards, the failure
 * and the loaded state are all derived from that helper. The blocks around the strip therefore
 * refresh the helper and need not call the strip. Downloads go through a prefetch object that
 * belongs to this one strip.
 */
import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreBlockTitleComponent } from '@/core/block/components/block-title';
import { CoreCoursesCourseProgressComponent } from '@/core/courses/components/course-progress/course-progress';
import { CoreCoursesDownloadCoursesComponent } from '@/core/courses/components/download-courses';
import { CoreCoursesHelperProvider } from '@/core/courses/services/courses-helper';
import { CoreCoursesPrefetch } from '@/core/courses/services/courses-prefetch';
import type { CoreCourseRecord } from '@/core/courses/services/records';
import { CoreSites } from '@/singletons/companions';

/** What blocks with some of the user's courses have in common: cards side by side, and a button to download them all. */
@Component({
  selector: 'addon-block-course-strip',
  imports: [
    CoreBlockTitleComponent,
    CoreCoursesCourseProgressComponent,
    CoreCoursesDownloadCoursesComponent,
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    TranslatePipe,
  ],
  templateUrl: './course-strip.html',
  styleUrl: '../block.css',
})
export class AddonBlockCourseStripComponent {
  readonly name = input.required<string>();
  readonly cardClass = input.required<string>();
  /** Chooses and sorts the courses to show. */
  readonly select = input.required<(courses: readonly CoreCourseRecord[]) => CoreCourseRecord[]>();
  readonly downloadEnabled = input(false);

  protected readonly own = inject(CoreCoursesHelperProvider);
  private readonly site = CoreSites.instance.getCurrentSite();
  /**
   * Read once, when the strip is made. Without a current site the optional call gives undefined,
   * so the feature counts as enabled.
   */
  protected readonly downloadCourseEnabled = !this.site?.isFeatureDisabled('NoDelegate_CoreCourseDownload');
  protected readonly downloadCoursesEnabled = !this.site?.isFeatureDisabled('NoDelegate_CoreCoursesDownload');

  /**
   * The selecting function gets an empty list while nothing is loaded, so it need not handle
   * undefined.
   */
  protected readonly courses = computed(() => this.select()(this.own.courses() ?? []));
  /**
   * A failure matters only while there are no courses; if a later read fails, the cards stay. An
   * empty array is truthy, so a user without courses is not taken for a failure.
   */
  protected readonly failure = computed(() => (this.own.courses() ? undefined : this.own.failure()));
  protected readonly loaded = computed(() => !!this.own.courses() || !!this.failure());

  private readonly prefetch = new CoreCoursesPrefetch();
  protected readonly prefetchCoursesData = computed(() => this.prefetch.getData());

  constructor() {
    void this.own.load();
  }

  /**
   * Takes the courses that select leaves at this moment, not all courses of the user.
   */
  protected prefetchCourses(): Promise<void> {
    return this.prefetch.prefetchCourses(this.courses());
  }
}
