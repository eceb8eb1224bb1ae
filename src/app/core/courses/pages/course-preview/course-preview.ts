/*
 * Shows one course and offers the ways into it: opening, downloading, self-enrolment, payment, or
 * whatever the site offers in a browser. First load, pull to refresh and later checks all end in
 * loadData, which fills the course and enrolment signals; the flags for the template are computed
 * from these two. Ways that lead out of the client only leave a list of delays in checksOnReturn,
 * and userIsBack works through it when the user returns. Self-enrolment stays inside the client,
 * repeats while the site objects to the key, and then reloads. Once pageDestroyed is set, loading
 * and checking stop and showError stays silent.
 */
import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonList } from '@ionic/angular/ion-list';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { expireAnswers } from '@/services/sites/screen-data';
import { ignoreErrors, wait } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { idParam, switchParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourseEnrolmentState, CoreCourses, CoreSelfEnrolKeyError } from '../../services/courses';
import { CoreCoursesHelper } from '../../services/courses-helper';
import type { CoreCourseRecord } from '../../services/records';

/** When to ask whether a payment has arrived: sites hear of it a little after the user. Milliseconds. */
const PAYMENT_CHECKS = [0, 3000, 10_000, 30_000];

/** What a course is about, and the ways into it. */
@Component({
  selector: 'page-core-courses-course-preview',
  imports: [
    CoreExternalContentDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    IonAvatar,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    IonSpinner,
    IonList,
    IonCard,
    TranslatePipe,
  ],
  templateUrl: './course-preview.html',
  styleUrl: './course-preview.css',
  host: { '(window:focus)': 'userIsBack()' },
})
export class CoreCoursesCoursePreviewPage implements OnInit {
  readonly courseId = input.required({ transform: idParam });
  /** Shows the course only; nothing leads into it. */
  readonly avoidOpenCourse = input(false, { transform: (value: unknown) => switchParam(value) ?? false });

  /**
   * Begins with the record handed over by the page before, if there is one, so there is something
   * to show before the site answers. A failed request later leaves this value in place.
   */
  protected readonly course = signal(CoreNavigator.instance.getRecords<{ course: CoreCourseRecord }>().course);
  protected readonly dataLoaded = signal(false);
  protected readonly downloadCourseEnabled = signal(false);
  protected readonly prefetchCourseData = computed(() => CoreCoursesHelper.instance.getCourseDownload(this.courseId()));
  /**
   * Fields without a value don't count: a course whose only fields are empty has none to show.
   */
  protected readonly hasCustomFields = computed(() => !!this.course()?.customfields?.some(({ value }) => value));
  /** A picture that can't be loaded leaves no hole. */
  protected readonly pictureFailed = signal(false);
  protected readonly pictureLoaded = signal(false);

  /** Unknown while the site can't tell: then nobody is told that they can't enrol. */
  private readonly enrolment = signal<CoreCourseEnrolmentState | undefined>(undefined);
  /**
   * Holds an error only while the course or the enrolment is missing altogether. If older data can
   * still be shown, the error appears as a message instead and this stays undefined.
   */
  protected readonly failure = signal<unknown>(undefined);
  protected readonly isEnrolled = computed(() => !!this.enrolment()?.isEnrolled);
  protected readonly canAccessCourse = computed(() => !!this.enrolment()?.canAccessCourse);
  /**
   * The empty list also stands for an enrolment state that isn't known yet, so it alone doesn't
   * mean that self-enrolment is impossible.
   */
  protected readonly selfEnrolInstances = computed(() => this.enrolment()?.selfEnrolInstances ?? []);
  protected readonly paypalEnabled = computed(() => !!this.enrolment()?.paypalEnabled);
  protected readonly canOpen = computed(() => this.canAccessCourse() && !this.avoidOpenCourse());
  /** In which course its teachers are looked at. */
  protected readonly courseOfProfiles = computed(() => (this.isEnrolled() ? this.courseId() : undefined));

  private readonly site = CoreSites.instance.getCurrentSite();
  protected readonly courseUrl = computed(() => `${this.site?.getURL()}/course/view.php?id=${this.courseId()}`);

  private pageDestroyed = false;
  /** When to ask whether the user has joined, once they are back from the page of the site where they can do so. */
  private checksOnReturn: readonly number[] = [];

  constructor() {
    // Closing the in-app browser and focusing the window can both report the same return.
    // Whichever comes first takes the checks, and the second finds an empty list and does nothing.
    const observer = CoreEvents.on(CoreEvents.IAB_EXIT, () => void this.userIsBack());
    inject(DestroyRef).onDestroy(() => {
      this.pageDestroyed = true;
      observer.off();
    });
  }

  ngOnInit(): void {
    void CoreCoursesHelper.instance.loadCourseStatuses();
    void this.load();
  }

  protected async load(): Promise<void> {
    // Only a load from the start takes the content away. refreshData goes through reload instead,
    // so the page stays readable during a pull.
    this.dataLoaded.set(false);
    await this.loadData();
    this.dataLoaded.set(true);
  }

  protected async refreshData(refresher: HTMLIonRefresherElement): Promise<void> {
    await this.reload();
    void refresher.complete();
  }

  protected openCourse(): void {
    const course = this.course();
    if (course && this.canOpen()) {
      void CoreCourseHelper.instance.openCourse(course);
    }
  }

  protected async prefetchCourse(): Promise<void> {
    try {
      await CoreCourseHelper.instance.downloadCourse(this.courseId());
    } catch (error) {
      this.showError(error, 'core.course.errordownloadingcourse');
    }
  }

  protected async selfEnrolClicked(instanceId: number): Promise<void> {
    try {
      // If this promise rejects, the catch below takes over and no enrolment is attempted.
      await CoreDomUtils.instance.showConfirm(Translate.instance.instant('core.courses.confirmselfenrol'));
      if ((await this.selfEnrol(instanceId)) && !this.pageDestroyed) {
        await this.showWhileWaiting(() => this.reload());
      }
    } catch (error) {
      this.showError(error, 'core.courses.errorselfenrol');
    }
  }

  protected async paypalEnrol(): Promise<void> {
    const url = `${this.site?.getURL()}/enrol/index.php?id=${this.courseId()}`;
    try {
      await this.site?.openInAppWithAutoLogin(url);
      // Set only once the page of the site has been opened: if that fails, there is no return to
      // wait for.
      this.checksOnReturn = PAYMENT_CHECKS;
    } catch (error) {
      this.showError(error, 'core.courses.errorselfenrol');
    }
  }

  /** In a browser people can join in ways that the client doesn't know. */
  protected browserOpened(): void {
    this.checksOnReturn = [0];
  }

  protected async userIsBack(): Promise<void> {
    // Taken and emptied before the first await, so that a second call in the meantime doesn't run
    // the same checks again.
    const checks = this.checksOnReturn;
    this.checksOnReturn = [];
    // Each delay begins when the check before it has ended. With PAYMENT_CHECKS the waits add up
    // to 0 + 3 + 10 + 30 = 43 seconds, plus the time of the reloads.
    for (const delay of checks) {
      await wait(delay);
      // A new list in checksOnReturn means that the user has gone out again; the round that
      // follows that return replaces this one. Looked at after the wait, as all three can change
      // during it.
      if (this.pageDestroyed || this.checksOnReturn.length || this.isEnrolled()) {
        return;
      }
      await this.reload();
      // The enrolment is fresh from the reload here. Once it says yes, the next turn of the loop
      // returns without asking the site again.
      if (this.isEnrolled()) {
        await CoreCourses.instance.courseJoined(this.courseId());
      }
    }
  }

  /** Enrols the user, and asks for the key until it is right. False when the user gives up. */
  private async selfEnrol(instanceId: number): Promise<boolean> {
    let password: string | undefined = '';
    while (password !== undefined) {
      try {
        // The closure below needs a constant: password is assigned again in the loop, so
        // TypeScript wouldn't take it for a string inside the function.
        const key = password;
        await this.showWhileWaiting(() => CoreCourses.instance.selfEnrol(this.courseId(), instanceId, key));
        return true;
      } catch (error) {
        // Only an objection to the key leads to another round. After any other error the site is
        // asked whether the user got in anyway, and if not, the error goes to selfEnrolClicked.
        if (!(error instanceof CoreSelfEnrolKeyError)) {
          if (await this.showWhileWaiting(() => this.hasJoined())) {
            return true;
          }
          throw error;
        }
        if (password) {
          const alert = await CoreDomUtils.instance.showErrorModal(error);
          await alert?.onDidDismiss();
        }
      }
      // undefined is what ends the loop, so a page that is gone doesn't open a dialog over the one
      // that followed it.
      password = this.pageDestroyed ? undefined : await this.askForKey();
    }
    return false;
  }

  /** The site may have let the user in though its answer was lost, now or the last time. */
  private async hasJoined(): Promise<boolean> {
    // An answer stored before the attempt would say nothing about its outcome.
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork };
    // A failure here counts as not joined, so that selfEnrol throws its own error and not this
    // one.
    const state = await ignoreErrors(CoreCourses.instance.getEnrolmentState(this.courseId(), options));
    if (state?.isEnrolled) {
      await CoreCourses.instance.courseJoined(this.courseId());
    }
    return !!state?.isEnrolled;
  }

  private async askForKey(): Promise<string | undefined> {
    const { CoreCoursesSelfEnrolPasswordPage } = await import('../self-enrol-password/self-enrol-password');
    const label: string = Translate.instance.instant('core.courses.selfenrolment');
    return openModal<string>(CoreCoursesSelfEnrolPasswordPage, {}, label);
  }

  private async showWhileWaiting<T>(work: () => Promise<T>): Promise<T> {
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      // The await matters: without it, finally would dismiss the loading message as soon as the
      // work had begun. Results and errors both pass through unchanged.
      return await work();
    } finally {
      void loading.dismiss();
    }
  }

  private async reload(): Promise<void> {
    // Has to come before loadData, which would otherwise be free to use the answers from before
    // the change.
    await expireAnswers();
    await this.loadData();
  }

  private async loadData(): Promise<void> {
    const courseId = this.courseId();
    // Older sites describe a course only in the list that the user comes from.
    const isDescribed = this.site?.wsAvailable('core_course_get_courses_by_field') || !this.course();
    // Settled one by one, so that a failed request doesn't cost the answers of the others. The
    // record that stands in for a request on older sites counts as fulfilled at once.
    const [course, enrolment, canDownload] = await Promise.allSettled([
      isDescribed ? CoreCourses.instance.getCourse(courseId) : this.course(),
      CoreCourses.instance.getEnrolmentState(courseId),
      CoreCourses.instance.isDownloadCourseEnabled(),
    ]);
    if (this.pageDestroyed) {
      return;
    }
    if (course.status === 'fulfilled') {
      this.course.set(course.value);
    }
    if (enrolment.status === 'fulfilled') {
      this.enrolment.set(enrolment.value);
    }
    // Unlike the course and the enrolment, this falls back to false when it can't be read, and its
    // error is shown nowhere.
    this.downloadCourseEnabled.set(canDownload.status === 'fulfilled' && canDownload.value);

    const failed = [course, enrolment].find((result) => result.status === 'rejected');
    // If the enrolment can't be read on the first visit, its reason becomes the failure even
    // though the course is known. If the same happens on a refresh, both signals still hold their
    // old values: failure is undefined and the user gets a message over the content.
    this.failure.set(this.enrolment() && this.course() ? undefined : failed?.reason);
    if (failed && !this.failure()) {
      this.showError(failed.reason, 'core.courses.errorloadcourses');
    }
  }

  private showError(error: unknown, defaultMessage: string): void {
    if (!this.pageDestroyed) {
      void CoreDomUtils.instance.showErrorModalDefault(error, defaultMessage, true);
    }
  }
}
