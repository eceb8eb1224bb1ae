import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { CoreCourseFormatComponent } from '../../components/format/format';
import type { CoreRefreshControl } from '../../frame/resource-frame';
import type { CoreCourseCompletionChangedData } from '../../services/completion';
import { CoreCourseCompletionSync, CoreCourseCompletionSyncProvider } from '../../services/completion-sync';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourses } from '../../services/courses';
import { CoreCourseModulePrefetch } from '../../services/module-prefetch-delegate';
import { CoreCourseOptions, CoreCourseOptionsHandlerToDisplay } from '../../services/options-delegate';
import type { CoreCourseRecord, CoreCourseSectionRecord } from '../../services/records';

/** Nobody waits longer than this for news of a course that the device knows. */
const PATIENCE_MS = 150;

/** A course: its contents, and the tabs that features add. */
@Component({
  selector: 'page-core-course-section',
  imports: [
    CoreCourseFormatComponent,
    CoreDynamicComponent,
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreTabComponent,
    CoreTabsComponent,
    IonButton,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './section.html',
})
export class CoreCourseSectionPage implements OnInit {
  readonly courseId = input.required({ transform: idParam });
  /** The section to show first: its id, or its place in the course. */
  readonly sectionId = input(undefined, { transform: numberParam });
  readonly sectionNumber = input(undefined, { transform: numberParam });

  protected readonly course = signal(CoreNavigator.instance.getRecords<{ course: CoreCourseRecord }>().course);
  protected readonly title = computed(() => this.course()?.displayname || this.course()?.fullname);
  protected readonly sections = signal<readonly CoreCourseSectionRecord[] | undefined>(undefined);
  protected readonly initialSectionId = computed(() => {
    const place = this.sectionNumber();
    const sections = place === undefined ? [] : this.sections();
    return this.sectionId() ?? sections?.find(({ section }) => section === place)?.id;
  });
  protected readonly courseHandlers = signal<readonly CoreCourseOptionsHandlerToDisplay[]>([]);
  protected readonly downloadEnabled = signal(false);
  /** Why there is nothing to show. */
  protected readonly failure = signal('');

  constructor() {
    const observer = CoreEvents.onMultiple<{ courseId: number }>(
      [CoreEvents.COMPLETION_MODULE_VIEWED, CoreCourseCompletionSyncProvider.AUTO_SYNCED],
      ({ courseId }) => courseId === this.courseId() && void ignoreErrors(this.update()),
      CoreSites.instance.getCurrentSiteId(),
    );
    inject(DestroyRef).onDestroy(() => observer.off());
  }

  ngOnInit(): void {
    void this.load();
    void ignoreErrors(CoreCourse.instance.logCourseView(this.courseId()));
    void ignoreErrors(this.synchronize());
  }

  protected async load(): Promise<void> {
    this.failure.set('');
    const update = this.update().catch((error: unknown) => {
      if (!this.sections()) {
        const unknown: string = Translate.instance.instant('core.course.couldnotloadsections');
        const message = CoreDomUtils.instance.getErrorMessage(error);
        this.failure.set(message ? CoreTextUtils.instance.cleanTags(message, true) : unknown);
      }
    });
    const late = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS, true));
    if (await Promise.race([update, late])) {
      await this.showKnown();
    }
    await update;
  }

  protected refresh(event: Event): void {
    void this.doRefresh(event.target as HTMLIonRefresherElement);
  }

  /** Reads everything again. */
  async doRefresh(refresher?: CoreRefreshControl): Promise<void> {
    const courseId = this.courseId();
    await Promise.all([
      ignoreErrors(CoreCourse.instance.invalidateSections(courseId)),
      ignoreErrors(CoreCourses.instance.invalidateCourse(courseId)),
      ignoreErrors(CoreCourseModulePrefetch.instance.invalidateCourseUpdates(courseId)),
    ]);
    try {
      await this.update();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.couldnotloadsections', true);
    }
    refresher?.complete();
  }

  protected async completionChanged({ completion }: CoreCourseCompletionChangedData): Promise<void> {
    if (!completion.offline) {
      await ignoreErrors(CoreCourses.instance.invalidateUserCourses());
      // Only where other modules wait for it: the user may be ticking one box after the other.
      await ignoreErrors(completion.valueused ? this.update() : this.updateCourse());
    }
  }

  /** Sends what was marked as done without a network. */
  private async synchronize(): Promise<void> {
    const result = await CoreCourseCompletionSync.instance.syncIfNeeded(this.courseId());
    if (result?.warnings.length) {
      void CoreDomUtils.instance.showErrorModal(result.warnings[0]);
    }
    if (result?.updated) {
      await this.update();
    }
  }

  private async update(): Promise<void> {
    const [sections, downloadEnabled] = await Promise.all([
      CoreCourseHelper.instance.getSectionsToShow(this.courseId()),
      CoreCourses.instance.isDownloadCourseEnabled(),
      this.updateCourse(),
    ]);
    this.downloadEnabled.set(downloadEnabled);
    this.sections.set(sections);
    this.failure.set('');
  }

  private async updateCourse(): Promise<void> {
    const course = await CoreCourses.instance.getCourse(this.courseId());
    this.course.set(course);
    this.courseHandlers.set(await CoreCourseOptions.instance.getCourseTabs(course));
  }

  /** What the device has, of any age. News replace it when they come. */
  private async showKnown(): Promise<void> {
    const options = { readingStrategy: ReadingStrategy.OnlyCache };
    const [sections, course] = await Promise.all([
      ignoreErrors(CoreCourseHelper.instance.getSectionsToShow(this.courseId(), options)),
      this.course() ?? ignoreErrors(CoreCourses.instance.getCourse(this.courseId(), options)),
    ]);
    if (sections && course && !this.sections()) {
      this.course.set(course);
      this.sections.set(sections);
    }
  }
}
