import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { readKnownFirst } from '@/services/sites/known-first';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { idParam } from '@/singletons/params';
import { CoreCourseModuleComponent } from '../../components/module/module';
import { nameOfType } from '../../services/contents';
import { CoreCourse, CoreCourseModuleViewedData } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import type { CoreCourseModuleRecord, CoreCourseSectionRecord } from '../../services/records';

/** All forums of a course, or all quizzes ... */
@Component({
  selector: 'page-core-course-list-mod-type',
  imports: [
    CoreCourseModuleComponent,
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './list-mod-type.html',
})
export class CoreCourseListModTypePage implements OnInit {
  readonly title = input('');
  readonly courseId = input.required({ transform: idParam });
  readonly modName = input.required<string>();

  /** An address alone names only the type. */
  protected readonly shownTitle = computed(() => this.title() || nameOfType(this.modName()));
  protected readonly loaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly sections = signal<readonly CoreCourseSectionRecord[]>([]);
  protected readonly modules = computed(() => this.sections().flatMap(({ modules }) => modules));

  constructor() {
    // Going back from an activity, the user sees that it is done.
    const observer = CoreEvents.on<CoreCourseModuleViewedData>(
      CoreEvents.COMPLETION_MODULE_VIEWED,
      ({ courseId }) => courseId === this.courseId() && void this.fetchData(),
      CoreSites.instance.getCurrentSiteId(),
    );
    inject(DestroyRef).onDestroy(() => observer.off());
  }

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.loaded.set(false);
    await this.fetchData();
    this.loaded.set(true);
  }

  protected async refreshData(event: Event): Promise<void> {
    await ignoreErrors(CoreCourse.instance.invalidateSections(this.courseId()));
    await this.fetchData();
    void (event.target as HTMLIonRefresherElement).complete();
  }

  private async fetchData(): Promise<void> {
    try {
      await readKnownFirst(
        (options) => CoreCourseHelper.instance.getSectionsToShow(this.courseId(), options),
        (sections) => this.show(sections),
      );
      this.failure.set(undefined);
    } catch (error) {
      if (this.modules().length) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.couldnotloadsections', true);
      } else {
        this.failure.set(error);
      }
    }
  }

  private show(sections: readonly CoreCourseSectionRecord[]): void {
    const isOfType = ({ modname, visibleoncoursepage }: CoreCourseModuleRecord): boolean =>
      modname === this.modName() && visibleoncoursepage !== 0;
    this.sections.set(
      sections
        .map((section) => ({ ...section, modules: section.modules.filter(isOfType) }))
        .filter(({ modules }) => modules.length),
    );
    this.loaded.set(true);
  }
}
