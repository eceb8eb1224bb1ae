import { Component, OnInit, computed, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { idParam } from '@/singletons/params';
import { CoreCourseModuleComponent } from '../../components/module/module';
import { nameOfType } from '../../services/contents';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import type { CoreCourseSectionRecord } from '../../services/records';

/** All forums of a course, or all quizzes ... */
@Component({
  selector: 'page-core-course-list-mod-type',
  imports: [
    CoreCourseModuleComponent,
    CoreEmptyBoxComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonButton,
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
  protected readonly failed = signal(false);
  protected readonly sections = signal<readonly CoreCourseSectionRecord[]>([]);
  protected readonly modules = computed(() => this.sections().flatMap(({ modules }) => modules));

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
      const sections = await CoreCourseHelper.instance.getSectionsToShow(this.courseId());
      this.sections.set(
        sections
          .map((section) => ({
            ...section,
            modules: section.modules.filter(
              ({ modname, visibleoncoursepage }) => modname === this.modName() && visibleoncoursepage !== 0,
            ),
          }))
          .filter(({ modules }) => modules.length),
      );
      this.failed.set(false);
    } catch (error) {
      this.failed.set(!this.modules().length);
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.couldnotloadsections', true);
    }
  }
}
