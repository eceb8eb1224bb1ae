/*
 * Shows a course with its dates, progress and download state, and carries out what its menu
 * returns. Most of what is drawn is computed from the `course` input and from the download data
 * that `CoreCoursesHelper` gives for its id. A menu choice goes from `showCourseOptionsMenu` to
 * `run`, which branches off downloads and sends the rest to `carryOut` under a spinner. After the
 * site accepts a change, the course record is changed in place, so the lists that share it see the
 * new value.
 */
import { Component, computed, input, linkedSignal, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { openPopover } from '@/singletons/popover';
import { CoreCourseHelper } from '../../services/course-helper';
import { isCourseHidden } from '../../services/course-records';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesHelper } from '../../services/courses-helper';
import type { CoreCourseRecord } from '../../services/records';
import type { CoreCourseAction } from '../course-options-menu/course-options-menu';
import { describeCourseDates } from './course-dates';

/** Card of one of the user's own courses. What stands between its tags follows below. */
@Component({
  selector: 'core-courses-course-progress',
  imports: [
    CoreExternalContentDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CorePlainNamePipe,
    CoreProgressBarComponent,
    IonIcon,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './course-progress.html',
  styleUrl: './course-progress.css',
})
export class CoreCoursesCourseProgressComponent {
  readonly course = input.required<CoreCourseRecord>();
  /** Whether to show the progress too. */
  readonly showAll = input<unknown>(false);
  readonly showDownload = input(false);

  protected readonly site = CoreSites.instance.getCurrentSite();
  protected readonly downloadCourseEnabled = !this.site?.isFeatureDisabled('NoDelegate_CoreCourseDownload');
  /**
   * The menu depends on the site offering this web service; without a current site it is off.
   */
  protected readonly courseOptionMenuEnabled = !!this.site?.wsAvailable('core_course_set_favourite_courses');

  private readonly status = computed(() => CoreCoursesHelper.instance.getCourseStatus(this.course().id));
  protected readonly prefetchCourseData = computed(() =>
    CoreCoursesHelper.instance.getCourseDownload(this.course().id),
  );
  /** An action of the menu is under way. */
  protected readonly showSpinner = signal(false);
  /**
   * The icon name doubles as the sign of a running download, and `prefetchCourse` relies on it to
   * avoid starting a second one.
   */
  protected readonly isDownloading = computed(
    () => this.downloadCourseEnabled && this.prefetchCourseData().prefetchCourseIcon === 'spinner',
  );

  /**
   * A linked signal rather than a computed one, because `carryOut` sets it after changing the
   * record.
   */
  protected readonly isFavourite = linkedSignal(() => !!this.course().isfavourite);
  protected readonly isHidden = computed(() => isCourseHidden(this.course()));
  /**
   * True for displayname 'BIO Biology', shortname 'BIO' and fullname 'Biology'; false when
   * displayname equals fullname.
   */
  protected readonly showsShortName = computed(() => {
    const { displayname, shortname, fullname } = this.course();
    return !!displayname && !!shortname && fullname !== displayname;
  });
  protected readonly progress = computed(() => {
    const { progress, completionusertracked } = this.course();
    // 0 is a progress to show; a negative or missing one isn't. Tracking has to be explicitly
    // false to hide it, as a record without that field still shows its progress.
    const isShown = this.showAll() && typeof progress === 'number' && progress >= 0 && completionusertracked !== false;
    return isShown ? progress : undefined;
  });
  protected readonly dates = computed(() => (this.showAll() ? describeCourseDates(this.course()) : undefined));
  /** Empty when there is none, or when it can't be loaded: the card then has its colour. */
  protected readonly picture = linkedSignal(() => this.course().courseImage ?? '');

  constructor() {
    void CoreCoursesHelper.instance.loadCourseStatuses();
  }

  protected openCourse(course: CoreCourseRecord): void {
    void CoreCourseHelper.instance.openCourse(course);
  }

  /**
   * The event is absent when the call comes from the menu. Errors end here in a message, so
   * callers needn't catch them.
   */
  protected async prefetchCourse(event?: Event): Promise<void> {
    event?.preventDefault();
    event?.stopPropagation();
    if (this.isDownloading()) {
      return;
    }
    try {
      await CoreCourseHelper.instance.downloadCourse(this.course().id);
    } catch (error) {
      await CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.errordownloadingcourse', true);
    }
  }

  /**
   * Stopping the event keeps the tap from also acting on what surrounds the button. The code of
   * the menu is loaded when it is first opened.
   */
  protected async showCourseOptionsMenu(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    const action = await openPopover<CoreCourseAction>(
      async () => (await import('../course-options-menu/course-options-menu')).CoreCoursesCourseOptionsMenuComponent,
      { course: this.course(), courseStatus: this.status(), prefetch: this.prefetchCourseData() },
      event,
    );
    // Without a chosen action there is nothing to do.
    if (action) {
      await this.run(action);
    }
  }

  private async run(action: CoreCourseAction): Promise<void> {
    if (action === 'download') {
      // Its progress shows by itself, and the menu can be used meanwhile.
      await this.prefetchCourse();
      return;
    }
    // Covers the confirmation as well as the work itself; `finally` takes the spinner away after a
    // failure too.
    this.showSpinner.set(true);
    try {
      await this.carryOut(action);
    } catch (error) {
      const message = action === 'delete' ? 'core.errordeletefile' : 'core.courses.errorchangecourse';
      await CoreDomUtils.instance.showErrorModalDefault(error, message, true);
    } finally {
      this.showSpinner.set(false);
    }
  }

  private async carryOut(action: Exclude<CoreCourseAction, 'download'>): Promise<void> {
    // Kept for the whole action: the input may hold another record after an await, but the change
    // belongs to the one the request was for.
    const course = this.course();
    switch (action) {
      case 'delete':
        // If this rejects, the files stay and the rejection reaches the catch in `run`.
        await CoreDomUtils.instance.showDeleteConfirm('core.course.confirmdeletestoreddata');
        await CoreCourseHelper.instance.deleteCourseFiles(course.id);
        break;
      case 'hide':
      case 'show':
        await CoreCourses.instance.setHidden(course.id, action === 'hide');
        course.hidden = action === 'hide';
        break;
      case 'favourite':
      case 'unfavourite':
        // The record changes after this call succeeds, so a refused request leaves it as it was.
        await CoreCourses.instance.setFavourite(course.id, action === 'favourite');
        course.isfavourite = action === 'favourite';
        // The record is still the same object, so signals that read it don't notice the change;
        // this one has to be told.
        this.isFavourite.set(course.isfavourite);
        break;
    }
  }
}
