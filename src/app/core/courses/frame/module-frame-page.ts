/*
 * Hosts the screen of an activity: it gathers the module and the course, passes them with the
 * other parameters to the screen's inputs, and takes the title and the refresh from the screen
 * once it exists. The module can come along as a record of the navigation; if it or the course is
 * missing, both are completed from the module's number. A failed search is kept as a signal, and a
 * new search clears it.
 */
import { Component, OnInit, Type, computed, inject, input, signal, viewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreNavigator } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { idParam } from '@/singletons/params';
import { CoreCourse } from '../services/course';
import type { CoreCourseModuleRecord } from '../services/records';
import { CoreCourseModuleFailureComponent } from './module-failure';
import type { CoreCourseModuleScreen } from './resource-frame';
import { tellVisits } from './visits';

/**
 * The page of every activity: the title, pull-to-refresh, and the screen of the type inside. Opened with the number of
 * the module alone, as from a link, it finds out the rest. All further parameters reach the screen's inputs.
 */
@Component({
  selector: 'page-core-course-module-frame',
  imports: [
    CoreCourseModuleFailureComponent,
    CoreDynamicComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './module-frame-page.html',
})
export class CoreCourseModuleFramePage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  /** The screen of the type. */
  readonly component = input.required<Type<CoreCourseModuleScreen>>();

  private readonly records = CoreNavigator.instance.getRecords<{ module: CoreCourseModuleRecord }>();
  private readonly params = inject(ActivatedRoute).snapshot.params;

  /**
   * Starts with what the navigation brought along, which can be nothing; findModule fills the gap.
   */
  protected readonly module = signal<CoreCourseModuleRecord | undefined>(this.records.module);
  protected readonly courseId = signal(idParam(this.params['courseId']));
  protected readonly failure = signal<unknown>(undefined);
  /**
   * Later entries win: the course id found by the page replaces the text from the route, and the
   * current module replaces the one in the records.
   */
  protected readonly inputs = computed(() => ({
    ...this.params,
    ...this.records,
    module: this.module(),
    courseId: this.courseId(),
  }));

  private readonly host = viewChild(CoreDynamicComponent);
  protected readonly screen = computed(() => this.host()?.instance as CoreCourseModuleScreen | undefined);
  /**
   * An empty text counts as no title, so the choice moves on from the screen to the module's name,
   * and to the notice only after a failure. While still searching, the title stays empty.
   */
  protected readonly title = computed(
    () =>
      this.screen()?.title?.() ||
      this.module()?.name ||
      (this.failure() ? Translate.instance.instant('core.notavailable') : ''),
  );

  constructor() {
    tellVisits(this.screen);
  }

  ngOnInit(): void {
    // With both at hand nothing is requested, and the screen can be shown from the record alone.
    if (!this.module() || !this.courseId()) {
      void this.findModule();
    }
  }

  protected refresh(event: Event): void {
    // The event comes from the refresher, which is handed to the screen as the control to complete
    // when it is done.
    void this.screen()?.doRefresh?.(event.target as HTMLIonRefresherElement);
  }

  protected async findModule(): Promise<void> {
    this.failure.set(undefined);
    try {
      // The place of the module is looked up only if the course is unknown, as when a link holds
      // just the module's number.
      const courseId = this.courseId() || (await CoreCourse.instance.getModulePlace(this.cmId())).courseId;
      // Set before the module is read, so if that read fails the course is still known, and the
      // next attempt skips the first lookup.
      this.courseId.set(courseId);
      this.module.set(await CoreCourse.instance.getModule(this.cmId(), courseId));
    } catch (error) {
      this.failure.set(error);
    }
  }
}
