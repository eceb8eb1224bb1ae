import { Component, OnInit, computed, input, signal, viewChild, viewChildren } from '@angular/core';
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
import { onReturnToPage } from '@/services/page-returns';
import { readKnownFirst } from '@/services/sites/known-first';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreRefreshControl, expireAnswers } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { CoreCourseFormatComponent } from '../../components/format/format';
import type { CoreCourseCompletionChangedData } from '../../services/completion';
import { CoreCourseCompletionSync, CoreCourseCompletionSyncProvider } from '../../services/completion-sync';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourses } from '../../services/courses';
import { CoreCoursesHelper } from '../../services/courses-helper';
import { CoreCourseOptions, CoreCourseOptionsHandlerToDisplay } from '../../services/options-delegate';
import type { CoreCourseRecord, CoreCourseSectionRecord } from '../../services/records';

interface CourseContents {
  course: CoreCourseRecord;
  sections: readonly CoreCourseSectionRecord[];
  downloadEnabled: boolean;
}

/** Who comes back from an activity within these milliseconds finds the course as it was: it is long to read. */
const SOON = 60_000;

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
  protected readonly courseHandlers = signal<readonly CoreCourseOptionsHandlerToDisplay[] | undefined>(undefined);
  protected readonly downloadEnabled = signal(false);
  /** Why there is nothing to show. */
  protected readonly failure = signal('');
  /** The site doesn't let the user in: trying again won't help. */
  protected readonly isRefused = signal(false);

  /** Counts what has changed: answers that are on their way may lack it. */
  private changes = 0;
  private shownAt = 0;

  private readonly formatComponent = viewChild(CoreCourseFormatComponent);
  private readonly tabComponents = viewChildren(CoreDynamicComponent);

  constructor() {
    listenToSite<{ courseId: number }>(
      [CoreEvents.MODULE_CHANGED, CoreCourseCompletionSyncProvider.AUTO_SYNCED],
      ({ courseId }) => courseId === this.courseId() && void ignoreErrors(this.update()),
    );
    onReturnToPage(() => {
      if (this.failure()) {
        // What was in the way may be gone: the user has joined the course meanwhile, or the network is back.
        this.open();
      } else if (this.sections() && Date.now() - this.shownAt > SOON) {
        void ignoreErrors(this.update());
      }
    });
    // Some rows may be those of a plugin that the site was slow to tell of.
    listenToSite(CoreEvents.SITE_PLUGINS_LOADED, () => this.sections() && void ignoreErrors(this.update()));
    // The names of what is in a course come in one language.
    listenToSite(CoreEvents.LANGUAGE_CHANGED, () => void ignoreErrors(this.update()));
  }

  ngOnInit(): void {
    this.open();
  }

  protected async load(): Promise<void> {
    this.failure.set('');
    try {
      await readKnownFirst(
        (options) => this.read(options),
        (contents) => this.show(contents),
      );
    } catch (error) {
      this.isRefused.set(isWebServiceError(error));
      // Its name can be known all the same.
      void ignoreErrors(this.updateProgress());
      this.failure.set(CoreDomUtils.instance.getReason(error, 'core.course.couldnotloadsections'));
    }
  }

  /** It tells how to get into the course. */
  protected openPreview(): void {
    void CoreNavigator.instance.push('CoreCoursesCoursePreviewPage', { courseId: this.courseId() });
  }

  protected refresh(event: Event): void {
    void this.doRefresh(event.target as HTMLIonRefresherElement);
  }

  /** A tab that is a page of its own. */
  protected openPage({ data }: CoreCourseOptionsHandlerToDisplay): void {
    if ('page' in data) {
      // Without a step to the side: it looks like the other tabs.
      void CoreNavigator.instance.push(data.page, { ...data.pageParams, course: this.course() }, { animated: false });
    }
  }

  /** Reads everything again. */
  async doRefresh(refresher?: CoreRefreshControl): Promise<void> {
    await expireAnswers();
    try {
      const tabs = this.tabComponents().map(({ instance }) => instance as { doRefresh?(): Promise<void> } | undefined);
      await Promise.all([this.update(), this.formatComponent()?.refresh(), ...tabs.map((tab) => tab?.doRefresh?.())]);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.couldnotloadsections', true);
    }
    refresher?.complete();
  }

  protected async completionChanged({ cmId, completion }: CoreCourseCompletionChangedData): Promise<void> {
    this.changes++;
    // An older answer may have come in this moment, and not be drawn yet.
    const module = this.sections()
      ?.flatMap(({ modules }) => modules)
      .find(({ id }) => id === cmId);
    if (module) {
      module.completiondata = completion;
    }
    if (!completion.offline) {
      // Only where other modules wait for it: the user may be ticking one box after the other.
      await ignoreErrors(completion.valueused ? this.update() : this.updateProgress());
    }
  }

  private open(): void {
    void this.load();
    void ignoreErrors(this.logView());
    void ignoreErrors(this.synchronize());
  }

  private async logView(): Promise<void> {
    await CoreCourse.instance.logCourseView(this.courseId());
    CoreCoursesHelper.instance.outdate();
  }

  /** Sends what was marked as done without a network. */
  private async synchronize(): Promise<void> {
    // What was sent shows by the event that follows.
    const result = await CoreCourseCompletionSync.instance.syncIfNeeded(this.courseId());
    if (result?.warnings.length) {
      void CoreDomUtils.instance.showErrorModal(result.warnings[0]);
    }
  }

  private async updateProgress(): Promise<void> {
    this.course.set(await CoreCourses.instance.getCourse(this.courseId()));
  }

  private async update(): Promise<void> {
    this.changes++;
    this.show(await this.read());
  }

  private async read(options: CoreReadOptions = {}): Promise<CourseContents> {
    const { changes } = this;
    const [course, sections, downloadEnabled] = await Promise.all([
      CoreCourses.instance.getCourse(this.courseId(), options),
      CoreCourseHelper.instance.getSectionsToShow(this.courseId(), options),
      CoreCourses.instance.isDownloadCourseEnabled(),
    ]);
    return changes === this.changes ? { course, sections, downloadEnabled } : this.read(options);
  }

  private show({ course, sections, downloadEnabled }: CourseContents): void {
    this.shownAt = Date.now();
    this.course.set(course);
    this.downloadEnabled.set(downloadEnabled);
    this.sections.set(sections);
    this.failure.set('');
    void this.loadTabs(course);
  }

  private async loadTabs(course: CoreCourseRecord): Promise<void> {
    this.courseHandlers.set(await CoreCourseOptions.instance.getCourseTabs(course));
  }
}
