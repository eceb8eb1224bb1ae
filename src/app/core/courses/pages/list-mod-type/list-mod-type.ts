/*
 * Lists the activities of one type in a course, grouped by section. The contents object loads all
 * sections of the course, and the sections signal derives from them the ones to show, on copies,
 * so that the loaded data keeps its full lists. Loading begins in ngOnInit and is repeated when an
 * activity of this course reports a change. Completion set on this page is passed on to the course
 * service.
 */
import { Component, OnInit, computed, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { idParam } from '@/singletons/params';
import { CoreCourseModuleComponent } from '../../components/module/module';
import type { CoreCourseCompletionChangedData } from '../../services/completion';
import { nameOfType } from '../../services/contents';
import { CoreCourse, CoreCourseModuleViewedData } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import type { CoreCourseModuleRecord } from '../../services/records';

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
  /**
   * The inputs are read inside the function, when it is called. A required input has no value yet
   * while the fields are initialised, and Angular throws if it is read then.
   */
  protected readonly contents = new CoreScreenData(
    (options) => CoreCourseHelper.instance.getSectionsToShow(this.courseId(), options),
    'core.course.couldnotloadsections',
  );
  /** Those in which there is one. */
  protected readonly sections = computed(() =>
    this.contents
      .data()
      ?.map((section) => ({ ...section, modules: section.modules.filter((module) => this.isListed(module)) }))
      .filter(({ modules }) => modules.length),
  );

  /**
   * Changes in other courses are passed over: the comparison is false and the reload after it
   * isn't reached.
   */
  constructor() {
    // Going back from an activity, the user sees that it is done.
    listenToSite<CoreCourseModuleViewedData>(
      CoreEvents.MODULE_CHANGED,
      ({ courseId }) => courseId === this.courseId() && void this.contents.reload(),
    );
  }

  ngOnInit(): void {
    // The earliest hook in which courseId is set.
    void this.contents.open();
  }

  /** The page of the course lies below this one, and shows the same boxes. */
  protected completionChanged({ cmId }: CoreCourseCompletionChangedData): void {
    // Nothing here waits for the outcome, and a failure stays silent.
    void ignoreErrors(CoreCourse.instance.moduleMayBeDone(this.courseId(), cmId));
  }

  private isListed({ modname, visibleoncoursepage }: CoreCourseModuleRecord): boolean {
    // Only an explicit 0 hides a module. Where the site leaves the field out, it is undefined and
    // the module is listed.
    return modname === this.modName() && visibleoncoursepage !== 0;
  }
}
